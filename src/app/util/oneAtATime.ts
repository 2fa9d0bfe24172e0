/** The function does nothing while its last call still runs: a second press must not send twice. */
export function oneAtATime<Args extends unknown[]>(work: (...args: Args) => Promise<void>) {
  let isRunning = false;
  return async (...args: Args): Promise<void> => {
    if (isRunning) return;
    isRunning = true;
    try {
      await work(...args);
    } finally {
      isRunning = false;
    }
  };
}
