// What the window can do without for now waits for one of these moments.

/** Settles when `listen` reports, or after a while: a window that starts hidden may show nothing. */
function waitFor(listen: (finish: () => void) => () => void, longestWaitMs: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(finish, longestWaitMs);
    const stop = listen(finish);
    function finish(): void {
      clearTimeout(timer);
      stop();
      resolve();
    }
  });
}

/** The splash shows. */
export const afterFirstPaint = (longestWaitMs: number): Promise<void> =>
  waitFor((finish) => {
    const observer = new PerformanceObserver((list) => {
      if (list.getEntriesByName('first-contentful-paint').length > 0) finish();
    });
    observer.observe({ type: 'paint', buffered: true });
    return () => observer.disconnect();
  }, longestWaitMs);

/** A page has taken the splash's place. */
export const afterFirstPage = (longestWaitMs = 5000): Promise<void> =>
  waitFor((finish) => {
    const paintFirst = () => requestIdleCallback(finish);
    document.addEventListener('page:afterin', paintFirst, { once: true });
    return () => document.removeEventListener('page:afterin', paintFirst);
  }, longestWaitMs);
