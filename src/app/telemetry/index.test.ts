import { BaseTransport, initializeFaro, type TransportItem } from '@grafana/faro-web-sdk';
import { beforeEach, expect, test, vi } from 'vitest';
import { nextTick, reactive } from 'vue';
import { createTelemetry, type TelemetryClient } from '.';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
});

interface Sent {
  name?: string;
  attributes?: Record<string, string>;
  type?: string;
  context?: Record<string, string>;
  value?: string;
  user?: string;
  view?: string;
}

/** The real SDK, over a transport that keeps what it is given. */
function setUp({ choice = null as string | null | Error } = {}) {
  const sent: Sent[] = [];
  class Collector extends BaseTransport {
    readonly name = 'collector';
    readonly version = '1';
    override isBatched = () => true;
    send(items: TransportItem[]): void {
      sent.push(
        ...items.map(({ payload, meta }) => {
          const { name, attributes, type, context, value } = payload as Sent;
          return JSON.parse(
            JSON.stringify({ name, attributes, type, context, value, user: meta.user?.id, view: meta.view?.name }),
          );
        }),
      );
    }
  }
  const stored = new Map<string, string | null>();
  const store = reactive({
    appConfigStore: {
      config: null as { on: boolean } | null,
      isEnabled: () => store.appConfigStore.config?.on ?? false,
    },
    authStore: { user: null as { sub?: string } | null },
  });

  let ready: (() => void) | undefined;
  const page = new EventTarget() as Window;
  const telemetry = createTelemetry({
    page,
    preferences: {
      async get({ key }) {
        if (choice instanceof Error) throw choice;
        return { value: stored.get(key) ?? choice };
      },
      set: async ({ key, value }) => void stored.set(key, value),
    },
    startClient: async (beforeSend) => {
      await new Promise<void>((resolve) => {
        ready = resolve;
      });
      return initializeFaro({
        app: { name: 'test' },
        isolate: true,
        preventGlobalExposure: true,
        transports: [new Collector()],
        instrumentations: [],
        metas: [],
        beforeSend,
        batching: { enabled: true, sendTimeout: 1000, itemLimit: 50 },
      }) as TelemetryClient;
    },
  });
  return {
    ...telemetry,
    page,
    sent,
    stored,
    store,
    names: () => sent.map(({ name }) => name),
    async load() {
      ready?.();
      await telemetry.telemetryStarted();
    },
    pass: (ms = 1000) => vi.advanceTimersByTimeAsync(ms),
  };
}

test('what happens before the SDK and the configuration are there leaves later, in order, with its user and view', async () => {
  const telemetry = setUp();
  telemetry.pushTelemetryEvent('too early');
  void telemetry.initTelemetry();
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.setTelemetryView('/cameras/1234567/');
  telemetry.pushTelemetryEvent('first', { url: '/a?code=1&x=2' });
  telemetry.store.authStore.user = { sub: 'ann' };
  telemetry.setTelemetryUser('ann');
  await telemetry.load();
  telemetry.pushTelemetryEvent('second');
  await telemetry.pass(5000);
  expect(telemetry.sent).toEqual([]);

  telemetry.store.appConfigStore.config = { on: true };
  telemetry.pushTelemetryMeasurement('stream', { kbps: 1.5 }, { relay: true, room: null });
  await telemetry.pass();
  expect(telemetry.sent).toEqual([
    { name: 'first', attributes: { url: '/a?code=[REDACTED]&x=2' }, view: '/cameras/:id/' },
    { name: 'user_identified', user: 'ann', view: '/cameras/:id/' },
    { name: 'second', user: 'ann', view: '/cameras/:id/' },
    { type: 'stream', context: { relay: 'true', room: '' }, user: 'ann', view: '/cameras/:id/' },
  ]);

  telemetry.store.authStore.user = null;
  telemetry.pushTelemetryEvent('third');
  await telemetry.pass();
  expect(telemetry.sent.at(-1)).toEqual({ name: 'third', view: '/cameras/:id/' });
});

test.each([
  ['the user said no', 'false', { on: true }],
  ['the choice cannot be read', new Error('locked'), { on: true }],
  ['the configuration lacks the switch', 'true', { on: false }],
  ['there is no configuration', 'true', null],
])('nothing leaves when %s', async (_, choice, config) => {
  const telemetry = setUp({ choice });
  void telemetry.initTelemetry();
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.pushTelemetryEvent('before');
  await telemetry.load();
  telemetry.store.appConfigStore.config = config;
  telemetry.pushTelemetryEvent('after');
  await telemetry.pass(5000);
  expect(telemetry.sent).toEqual([]);
});

test('a no drops what waits at once, also before the SDK is there, and a yes opens the way again', async () => {
  const telemetry = setUp();
  void telemetry.initTelemetry();
  telemetry.pushTelemetryEvent('waits for the SDK');
  await telemetry.setTelemetryConsent(false);
  telemetry.pushTelemetryEvent('unwanted');
  await telemetry.setTelemetryConsent(true);
  await telemetry.load();
  telemetry.pushTelemetryEvent('waits for the configuration');
  await telemetry.pass();

  await telemetry.setTelemetryConsent(false);
  expect([telemetry.hasTelemetryConsent(), telemetry.stored.get('telemetry_consent')]).toEqual([false, 'false']);
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.store.appConfigStore.config = { on: true };
  telemetry.pushTelemetryEvent('unwanted, too');
  await telemetry.pass();
  await telemetry.setTelemetryConsent(true);
  telemetry.pushTelemetryEvent('wanted');
  await telemetry.pass();
  expect(telemetry.names()).toEqual(['wanted']);
});

test('only the newest 500 items wait for the configuration', async () => {
  const telemetry = setUp();
  void telemetry.initTelemetry();
  await telemetry.load();
  for (let number = 0; number < 510; number += 1) telemetry.pushTelemetryEvent(`event ${number}`);
  await telemetry.pass();
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.store.appConfigStore.config = { on: true };
  await telemetry.pass();
  expect([telemetry.sent.length, telemetry.names()[0], telemetry.names().at(-1)]).toEqual([
    500,
    'event 10',
    'event 509',
  ]);
});

test('a throttled event leaves once in its interval, and counts those that did not', async () => {
  const telemetry = setUp();
  void telemetry.initTelemetry();
  await telemetry.load();
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.store.appConfigStore.config = { on: true };
  const push = (now: number) => telemetry.pushThrottledEvent('lost', { code: 4, reason: undefined }, { now });
  expect([0, 60_000, 60_001, 119_999, 120_000].map(push)).toEqual([true, true, false, false, true]);
  expect(telemetry.pushThrottledEvent('lost', {}, { key: 'other', now: 60_000 })).toBe(true);
  await telemetry.pass();
  expect(telemetry.sent.map(({ attributes }) => attributes)).toEqual([
    { code: '4', reason: '', suppressed: '0' },
    { code: '4', reason: '', suppressed: '0' },
    { code: '4', reason: '', suppressed: '2' },
    { suppressed: '0' },
  ]);
});

test('an error before the SDK is there is reported once', async () => {
  const telemetry = setUp();
  void telemetry.initTelemetry();
  telemetry.page.dispatchEvent(Object.assign(new Event('error'), { error: new TypeError('early') }));
  telemetry.page.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'for ann@mail.example' }));
  await telemetry.load();
  telemetry.page.dispatchEvent(Object.assign(new Event('error'), { error: new Error('for the SDK') }));
  telemetry.watchTelemetryInputs(telemetry.store);
  telemetry.store.appConfigStore.config = { on: true };
  await telemetry.pass();
  expect(telemetry.sent).toEqual([
    { type: 'TypeError', value: 'early' },
    { type: 'Error', value: 'for [email]' },
  ]);
});

test('without an SDK nothing fails, and the choice still works', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const telemetry = createTelemetry({
    preferences: { get: async () => ({ value: null }), set: async () => {} },
    startClient: () => Promise.reject(new Error('no SDK')),
  });
  expect(await telemetry.initTelemetry()).toBeNull();
  expect(error).toHaveBeenCalledOnce();
  telemetry.setTelemetryUser('ann');
  telemetry.setTelemetryView('monitor');
  telemetry.pushTelemetryMeasurement('stream', {});
  expect(telemetry.pushThrottledEvent('lost')).toBe(true);
  await nextTick();
  await telemetry.setTelemetryConsent(false);
  expect([telemetry.getTelemetryClient(), telemetry.hasTelemetryConsent()]).toEqual([null, false]);
});
