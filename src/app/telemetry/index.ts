import type { Faro } from '@grafana/faro-web-sdk';
import { watch } from 'vue';
import { TELEMETRY_COLLECTOR_URL } from '../config';
import { preferences } from '../platform/preferences';
import { afterFirstPage } from '../startMoments';
import { isRecent } from '../util/timers';
import { createTelemetryGate, type GateOptions } from './gate';
import { describeElement, maskPath } from './masking';

export { describeElement, isKnownUiText, maskIdentifiers, maskPath } from './masking';
export { redactTelemetry } from './redact';

const THROTTLE_MS = 60_000;
const MAX_EARLY = 500;

export type TelemetryClient = Pick<Faro, 'api' | 'transports'>;
export type TelemetryAttributes = Record<string, unknown>;

export interface ThrottleOptions {
  key?: string;
  intervalMs?: number;
  now?: number;
}

export interface TelemetryInputs {
  appConfigStore: { config: unknown; isEnabled(flag: string): boolean };
  authStore: { user: { sub?: string } | null };
}

export interface TelemetryOptions {
  preferences?: GateOptions['preferences'];
  startClient?: (beforeSend: ReturnType<typeof createTelemetryGate>['telemetryGate']) => Promise<TelemetryClient>;
  page?: Pick<Window, 'addEventListener' | 'removeEventListener'>;
}

const loadClient: NonNullable<TelemetryOptions['startClient']> = async (beforeSend) => {
  await afterFirstPage();
  const { startSdk } = await import('./sdk');
  return startSdk(beforeSend);
};

/** The SDK would swallow an item that equals the one before it, such as the second of two users signing in. */
const ownItem = () => ({ skipDedupe: true, timestampOverwriteMs: Date.now() });

const asTexts = (values: TelemetryAttributes): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [key, String(value ?? '')]));

export function createTelemetry(options: TelemetryOptions = {}) {
  const { startClient = loadClient, page = globalThis.window } = options;
  let client: TelemetryClient | null = null;
  let start: Promise<TelemetryClient | null> | undefined;
  let isLoading = false;
  let identifiedUser: string | null = null;
  const throttled = new Map<string, { sentAt: number; suppressed: number }>();

  // What the SDK is asked for while it loads, in this order, so that each item gets the user and the view of its time.
  let early: { isItem: boolean; call: (client: TelemetryClient) => void }[] = [];

  const gate = createTelemetryGate({
    preferences: options.preferences ?? preferences,
    onClosed: () => {
      early = early.filter(({ isItem }) => !isItem);
    },
  });

  const isStarted = (): boolean => client !== null || isLoading;

  function ask(isItem: boolean, call: (client: TelemetryClient) => void): void {
    if (client) call(client);
    else if (isLoading && !(isItem && gate.state() === 'closed'))
      early = [...early, { isItem, call }].slice(-MAX_EARLY);
  }

  function pushError(event: ErrorEvent | PromiseRejectionEvent): void {
    const cause: unknown = 'reason' in event ? event.reason : (event.error ?? event.message);
    const details = ownItem();
    ask(true, ({ api }) => api.pushError(cause instanceof Error ? cause : new Error(String(cause)), details));
  }

  async function startWith(): Promise<TelemetryClient | null> {
    isLoading = true;
    // The SDK watches for errors itself as soon as it runs.
    page?.addEventListener('error', pushError);
    page?.addEventListener('unhandledrejection', pushError);
    try {
      const started = await startClient(gate.telemetryGate);
      gate.attach(started.transports);
      client = started;
      for (const { call } of early) call(started);
      console.debug('Telemetry started');
    } catch (error) {
      console.error('Telemetry could not start:', error);
    }
    isLoading = false;
    early = [];
    page?.removeEventListener('error', pushError);
    page?.removeEventListener('unhandledrejection', pushError);
    return client;
  }

  function describeClick({ target }: Event): void {
    try {
      const description = describeElement(target as Element | null);
      if (description) pushTelemetryEvent('click', { ...description });
    } catch {
      // A click must never fail for the sake of its description.
    }
  }

  function initTelemetry(): Promise<TelemetryClient | null> {
    if (start) return start;
    start = startWith();
    void gate.readTelemetryConsent();
    page?.addEventListener('click', describeClick, { capture: true, passive: true });
    return start;
  }

  function pushTelemetryEvent(name: string, attributes: TelemetryAttributes = {}): void {
    const details = ownItem();
    ask(true, ({ api }) => api.pushEvent(name, attributes as Record<string, string>, undefined, details));
  }

  /** Tells whether the event was sent; the next one that is tells how many were not. */
  function pushThrottledEvent(
    name: string,
    attributes: TelemetryAttributes = {},
    { key = name, intervalMs = THROTTLE_MS, now = Date.now() }: ThrottleOptions = {},
  ): boolean {
    const last = throttled.get(key);
    if (last && isRecent(last.sentAt, intervalMs, now)) {
      last.suppressed += 1;
      return false;
    }
    throttled.set(key, { sentAt: now, suppressed: 0 });
    try {
      pushTelemetryEvent(name, asTexts({ ...attributes, suppressed: last?.suppressed ?? 0 }));
    } catch (error) {
      console.debug(`Could not send the event ${name}:`, error);
    }
    return true;
  }

  function pushTelemetryMeasurement(
    type: string,
    values: Record<string, number>,
    context: TelemetryAttributes = {},
  ): void {
    try {
      const details = { ...ownItem(), context: asTexts(context) };
      ask(true, ({ api }) => api.pushMeasurement({ type, values }, details));
    } catch (error) {
      console.debug(`Could not send the measurement ${type}:`, error);
    }
  }

  /** Settles when the collector has answered for all that was pushed so far, which waits for the SDK's next batch. */
  async function telemetryDelivered(): Promise<void> {
    if (!client || gate.state() !== 'open') return;
    const pushedAt = performance.now();
    await new Promise<void>((resolve) => {
      const observer = new PerformanceObserver((requests) => {
        const batches = requests.getEntriesByName(TELEMETRY_COLLECTOR_URL);
        if (!batches.some(({ startTime }) => startTime >= pushedAt)) return;
        observer.disconnect();
        resolve();
      });
      observer.observe({ type: 'resource' });
    });
  }

  function setTelemetryUser(sub: string | null | undefined): void {
    if (!isStarted() || !sub || sub === identifiedUser) return;
    identifiedUser = sub;
    ask(false, ({ api }) => api.setUser({ id: sub }));
    pushTelemetryEvent('user_identified');
  }

  function resetTelemetryUser(): void {
    if (!isStarted()) return;
    identifiedUser = null;
    ask(false, ({ api }) => api.resetUser());
  }

  return {
    initTelemetry,
    getTelemetryClient: (): TelemetryClient | null => client,
    /** The client as soon as it runs; null when it can't or was never asked to. */
    telemetryStarted: async (): Promise<TelemetryClient | null> => client ?? start ?? null,

    /** Follows the server's switch and the signed-in user. */
    watchTelemetryInputs({ appConfigStore, authStore }: TelemetryInputs): () => void {
      // Synchronous, so that a sign-out or a switch turned off counts for the very next item.
      const settings = { immediate: true, flush: 'sync' } as const;
      const stops = [
        watch(
          () => (appConfigStore.config ? appConfigStore.isEnabled('client-telemetry') : null),
          gate.setRemoteTelemetrySwitch,
          settings,
        ),
        watch(
          () => authStore.user?.sub ?? null,
          (sub) => (sub ? setTelemetryUser(sub) : resetTelemetryUser()),
          settings,
        ),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },

    hasTelemetryConsent: gate.hasTelemetryConsent,
    setTelemetryConsent: gate.setTelemetryConsent,
    isTelemetryAvailable: (): boolean => TELEMETRY_COLLECTOR_URL !== '',

    pushTelemetryEvent,
    pushThrottledEvent,
    pushTelemetryMeasurement,
    telemetryDelivered,
    setTelemetryUser,
    resetTelemetryUser,
    /** The page shown: its route's name or path. */
    setTelemetryView: (name: string): void => ask(false, ({ api }) => api.setView({ name: maskPath(name) })),
  };
}

export const {
  initTelemetry,
  getTelemetryClient,
  telemetryStarted,
  watchTelemetryInputs,
  hasTelemetryConsent,
  setTelemetryConsent,
  isTelemetryAvailable,
  pushTelemetryEvent,
  pushThrottledEvent,
  pushTelemetryMeasurement,
  telemetryDelivered,
  setTelemetryUser,
  resetTelemetryUser,
  setTelemetryView,
} = createTelemetry();
