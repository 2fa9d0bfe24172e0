// The relay service gets no such events itself, and would notice what they changed only minutes later.

/** Closing a lid moves several displays at once. */
const DEBOUNCE_MS = 1000;

const POWER_EVENTS = ['resume', 'unlock-screen', 'on-ac', 'on-battery'] as const;
/** A laptop's lid shows in them as well: its display leaves when it closes. */
const SCREEN_EVENTS = ['display-added', 'display-removed', 'display-metrics-changed'] as const;

export interface EventSource<Name extends string> {
  on(event: Name, listener: () => void): unknown;
  off(event: Name, listener: () => void): unknown;
}

export interface PowerEventOptions {
  powerMonitor: EventSource<(typeof POWER_EVENTS)[number]>;
  screen: EventSource<(typeof SCREEN_EVENTS)[number]>;
  /** Asks the relay service to look at its power conditions again. */
  check: () => unknown;
}

/** Answers a function that ends the watching. */
export function watchPowerEvents({ powerMonitor, screen, check }: PowerEventOptions): () => void {
  let timer: NodeJS.Timeout | undefined;
  const onEvent = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      // Without a relay service there is nothing to ask; it checks when it starts.
      void Promise.resolve()
        .then(check)
        .catch(() => {});
    }, DEBOUNCE_MS);
  };
  for (const event of POWER_EVENTS) powerMonitor.on(event, onEvent);
  for (const event of SCREEN_EVENTS) screen.on(event, onEvent);
  return () => {
    clearTimeout(timer);
    for (const event of POWER_EVENTS) powerMonitor.off(event, onEvent);
    for (const event of SCREEN_EVENTS) screen.off(event, onEvent);
  };
}
