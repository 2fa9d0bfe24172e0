import { beforeEach, expect, test, vi } from 'vitest';
import type { SessionItem } from './streamSession';
import { StreamSessionTracker } from './streamSessionTracker';

const KEY = 'stream_sessions_open';
const DAY = 24 * 60 * 60 * 1000;

beforeEach(() => void vi.useFakeTimers({ now: 100 * DAY }));

function fixture(stored?: string) {
  const entries = new Map<string, string>(stored === undefined ? [] : [[KEY, stored]]);
  const sent: SessionItem[] = [];
  const state = { consent: true, arrive: () => {} };
  const tracker = new StreamSessionTracker({
    send: (type, values, context) => {
      expect(type).toBe('stream_session');
      sent.push({ values, context });
    },
    delivered: () => new Promise((resolve) => (state.arrive = resolve)),
    hasConsent: () => state.consent,
    storage: () => ({
      getItem: (key) => entries.get(key) ?? null,
      setItem: (key, value) => void entries.set(key, value),
      removeItem: (key) => void entries.delete(key),
    }),
    network: () => 'wifi',
  });
  const reasons = () => sent.map(({ context }) => context.end_reason);
  return { tracker, sent, reasons, state, entries, stored: () => Object.values(JSON.parse(entries.get(KEY) ?? '{}')) };
}

test('a killed window reports its streams at the next start, as they were at the last checkpoint', () => {
  const { tracker, entries, sent } = fixture();
  const session = tracker.open('parent:1', { role: 'parent', cameraKind: 'ip_relay' });
  expect(tracker.open('parent:1', { role: 'parent' })).toBe(session);
  vi.advanceTimersByTime(20_000);
  expect(sent).toEqual([]);

  const next = fixture(entries.get(KEY));
  expect(next.tracker.recoverKilled()).toBe(1);
  expect(next.sent).toMatchObject([
    {
      values: { duration_s: 15 },
      context: { camera_kind: 'ip_relay', network: 'wifi', end_reason: 'killed', stream_session_id: session.id },
    },
  ]);
  expect([next.entries.size, next.tracker.recoverKilled()]).toEqual([0, 0]);
});

test.each([
  ['what is too old', { at: 92 * DAY, values: {}, context: {} }],
  ['what has no time', { values: {}, context: {} }],
  ['what has no values', { at: 100 * DAY, context: {} }],
  ['nothing', null],
])('the recovery drops %s', (_title, checkpoint) => {
  const { tracker, sent, entries } = fixture(JSON.stringify({ a: checkpoint }));
  expect(tracker.recoverKilled()).toBe(0);
  expect([sent, entries.size]).toEqual([[], 0]);
});

test.each(['[1]', 'null', '7', 'no JSON'])('a store that holds %s reads as empty', (content) => {
  const { tracker, stored } = fixture(content);
  expect(tracker.recoverKilled()).toBe(0);
  tracker.open('camera:1', { role: 'camera' });
  expect(stored()).toHaveLength(1);
});

test('without consent nothing is sent or kept', () => {
  const { tracker, sent, state, entries } = fixture();
  tracker.open('camera:1', { role: 'camera' });
  state.consent = false;
  vi.advanceTimersByTime(15_000);
  expect(entries.size).toBe(0);
  expect([tracker.end('camera:1'), tracker.end('camera:1'), sent]).toEqual([true, false, []]);
  expect(vi.getTimerCount()).toBe(0);
});

test('a storage that fails and a telemetry that throws disturb no stream', () => {
  const tracker = new StreamSessionTracker({
    hasConsent: () => true,
    send: () => {
      throw new Error('closed');
    },
    storage: () => {
      throw new Error('denied');
    },
  });
  vi.spyOn(console, 'debug').mockReturnValueOnce();
  expect(tracker.recoverKilled()).toBe(0);
  tracker.open('camera:1', { role: 'camera' });
  expect(tracker.end('camera:1')).toBe(true);
});

test('streams end with their own kind', () => {
  const { tracker, reasons, stored } = fixture();
  for (const key of ['camera:1', 'camera:2', 'parent:1']) tracker.open(key, { role: 'camera' });
  tracker.endAll('signed_out', 'camera:');
  expect([reasons(), stored().length, tracker.get('parent:1') !== undefined]).toEqual([
    ['signed_out', 'signed_out'],
    1,
    true,
  ]);
});

test('the end of the page and the quit end every stream once; a download or a hidden page ends none', async () => {
  const { tracker, reasons, stored, state } = fixture();
  const page = Object.assign(new EventTarget(), { document: Object.assign(new EventTarget(), { hidden: true }) });
  const calls: string[] = [];
  let quit = () => {};
  const detach = tracker.attach(page, {
    onEndSessions: (listener) => {
      quit = () => listener(undefined);
      return () => void calls.push('detached');
    },
    sessionsEnded: async () => calls.push('answered') > 0 || true,
  });
  tracker.onAppExit(() => {
    throw new Error('a broken hook');
  });
  const removeHook = tracker.onAppExit(() => calls.push(`hook after ${reasons()}`));
  vi.spyOn(console, 'warn').mockReturnValue();

  tracker.open('parent:1', { role: 'parent' });
  vi.advanceTimersByTime(2_000);
  page.dispatchEvent(new Event('beforeunload'));
  expect(stored()).toMatchObject([{ values: { duration_s: 2 } }]);
  vi.advanceTimersByTime(2_000);
  page.document.dispatchEvent(new Event('visibilitychange'));
  expect(stored()).toMatchObject([{ values: { duration_s: 4 } }]);
  expect(reasons()).toEqual([]);

  quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(calls).toEqual(['hook after app_exit']);
  state.arrive();
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.splice(1)).toEqual(['answered']);
  quit(); // nothing is on its way
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.splice(1)).toEqual(['hook after app_exit', 'answered']);
  removeHook();

  let end = () => {};
  const removeSlowHook = tracker.onAppExit(() => new Promise<void>((resolve) => (end = resolve)));
  quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.splice(1)).toEqual([]);
  end();
  await vi.advanceTimersByTimeAsync(0);
  expect(calls.splice(1)).toEqual(['answered']);
  removeSlowHook();
  page.dispatchEvent(new Event('pagehide'));
  expect([reasons(), stored()]).toEqual([['app_exit'], []]);

  detach();
  tracker.open('parent:1', { role: 'parent' });
  page.dispatchEvent(new Event('pagehide'));
  expect([reasons(), calls.at(-1)]).toEqual([['app_exit'], 'detached']);
});
