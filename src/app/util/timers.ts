export type Timer = ReturnType<typeof setTimeout>;

/** The clockwork of long-lived objects, so that tests can wind it themselves. */
export interface Timers {
  setTimeout(action: () => void, ms: number): Timer;
  clearTimeout(timer: Timer | undefined): void;
  setInterval(action: () => void, ms: number): Timer;
  clearInterval(timer: Timer | undefined): void;
}

export const systemTimers: Timers = {
  setTimeout: (action, ms) => setTimeout(action, ms),
  clearTimeout: (timer) => clearTimeout(timer),
  setInterval: (action, ms) => setInterval(action, ms),
  clearInterval: (timer) => clearInterval(timer),
};
