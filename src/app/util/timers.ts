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

/** Whether it was less than that long ago. What seems to lie ahead dates from before the clock was set back. */
export const isRecent = (time: number, ms: number, now = Date.now()): boolean => now >= time && now - time < ms;
