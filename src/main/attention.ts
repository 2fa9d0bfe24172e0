// Tells whether somebody is at the computer. Nothing of it leaves the computer.

/** Without keyboard or mouse for so long, nobody is there. */
export const IDLE_LIMIT_SECONDS = 180;
const POLL_MS = 10_000;

type PowerEvent = 'lock-screen' | 'unlock-screen' | 'suspend' | 'resume';

export interface AttentionMonitor {
  on(event: PowerEvent, listener: () => void): unknown;
  off(event: PowerEvent, listener: () => void): unknown;
  getSystemIdleTime(): number;
}

export interface AttentionWindow {
  isDestroyed(): boolean;
  isVisible?(): boolean;
  isMinimized(): boolean;
}

export interface AttentionOptions {
  powerMonitor: AttentionMonitor;
  getWindow: () => AttentionWindow | null | undefined;
  /** Called with each change, and with the first state. */
  send: (attended: boolean) => void;
  pollMs?: number;
  idleLimit?: number;
  timers?: Pick<typeof globalThis, 'setInterval' | 'clearInterval'>;
}

export interface AttentionWatcher {
  attended(): boolean;
  /** Since the last use of keyboard or mouse. */
  idleSeconds(): number;
  /** Answers the state, and reports it when it has changed. */
  check(): boolean;
  stop(): void;
}

export function watchAttention({
  powerMonitor,
  getWindow,
  send,
  pollMs = POLL_MS,
  idleLimit = IDLE_LIMIT_SECONDS,
  timers = globalThis,
}: AttentionOptions): AttentionWatcher {
  let locked = false;
  let asleep = false;
  let reported: boolean | undefined;

  function idleSeconds(): number {
    try {
      return powerMonitor.getSystemIdleTime();
    } catch {
      return 0; // some systems can't tell
    }
  }

  function attended(): boolean {
    const window = getWindow();
    if (locked || asleep || !window || window.isDestroyed()) return false;
    return (window.isVisible?.() ?? true) && !window.isMinimized() && idleSeconds() < idleLimit;
  }

  function check(): boolean {
    const state = attended();
    if (state !== reported) {
      reported = state;
      send(state);
    }
    return state;
  }

  const noting = (change: () => void) => () => {
    change();
    check();
  };
  const handlers = {
    'lock-screen': noting(() => {
      locked = true;
    }),
    'unlock-screen': noting(() => {
      locked = false;
    }),
    suspend: noting(() => {
      asleep = true;
    }),
    resume: noting(() => {
      asleep = false;
    }),
  };
  const events = Object.keys(handlers) as PowerEvent[];
  for (const event of events) powerMonitor.on(event, handlers[event]);
  const poll = timers.setInterval(check, pollMs);
  poll.unref();

  return {
    attended,
    idleSeconds,
    check,
    stop() {
      timers.clearInterval(poll);
      for (const event of events) powerMonitor.off(event, handlers[event]);
    },
  };
}
