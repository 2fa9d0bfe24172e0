const LONGEST_WAIT_MS = 5000;

/** Resolves once the page has shown something, or after a while: a window that starts hidden paints nothing. */
export function afterFirstPaint(longestWaitMs = LONGEST_WAIT_MS): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(finish, longestWaitMs);
    const observer = new PerformanceObserver((list) => {
      if (list.getEntriesByName('first-contentful-paint').length > 0) finish();
    });
    function finish(): void {
      clearTimeout(timer);
      observer.disconnect();
      resolve();
    }
    observer.observe({ type: 'paint', buffered: true });
  });
}
