/*
 * Checks when the maintenance store shows an announcement, when it asks the service and how it
 * behaves in an outage. Requests go to a canned `answer` and are logged in `requests`, while fake
 * timers drive the phase changes, confirmations and retries. Saved values live in a map that
 * outlasts a change of Pinia within one test, which lets a restart be played through. The time of
 * the last check and the timers belong to the store's module, so a new Pinia doesn't reset them;
 * the setup moves the clock on and the teardown stops the timers.
 */
import { AxiosError, CanceledError } from 'axios';
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, answerRequests } from '../../../test/stand-ins/account-api';
import { type MaintenanceBannerRecord, maintenanceHttp, maintenancePhase, useMaintenanceStore } from './maintenance';

const HOUR = 3_600_000;
const saved = new Map<string, string>();
let start = Date.now();
let answer: Answer | undefined;
let requests: string[];

const at = (hours: number) => new Date(start + hours * HOUR).toISOString();
/**
 * Planned from hour 0 to hour 2 and active from hour 2 to hour 4, counted from `start`; `change`
 * overrides single fields.
 */
const banner = (change: object = {}): MaintenanceBannerRecord => ({
  severity: 'warning',
  announceAt: at(0),
  startsAt: at(2),
  endsAt: at(4),
  dismissible: true,
  ...change,
});

beforeEach(() => {
  // Without this day's step, the five-second limit could swallow the first check of the next test.
  start += 24 * HOUR; // past what the last test has checked
  vi.useFakeTimers({ now: start });
  saved.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => saved.get(key) ?? null,
    setItem: (key: string, value: string) => saved.set(key, value),
  });
  setActivePinia(createPinia());
  // The version is text here and a number elsewhere; the store has to read both as 3.
  answer = { data: { version: '3', banner: banner() } };
  requests = answerRequests(maintenanceHttp, () => answer);
});
afterEach(() => {
  useMaintenanceStore().stopTimers();
});

// The announcement's time and the start belong to the phase they open, while the end is already
// outside. An unreadable time becomes NaN, and comparisons with NaN are false: a missing or bad
// start means active, a bad end means no phase.
test.each([
  [-1, {}, null],
  [0, {}, 'planned'],
  [2, {}, 'active'],
  [4, {}, null],
  [0, { startsAt: undefined }, 'active'],
  [0, { startsAt: 'soon' }, 'active'],
  [0, { endsAt: 'soon' }, null],
])('%d hours after the announcement, with %j, the phase is %s', (hours, change, phase) =>
  expect(maintenancePhase(banner(change), start + hours * HOUR)).toBe(phase),
);

test('an announcement shows from phase to phase while the service confirms it', async () => {
  const store = useMaintenanceStore();
  expect(await store.check()).toBe(true);
  expect(store.slotBanner).toMatchObject({ key: '3:planned', phase: 'planned', dismissible: true });
  expect(store.slotBanner?.message).toEqual({});
  // Remembers the key `3:planned` only, so the active phase of the same version can show again.
  await store.dismiss();
  expect(store.slotBanner).toBeNull();

  // The timer is set for the boundary plus a margin of 250 ms. By then the confirmation, which
  // lasts 15 minutes, has run out: the phase has changed but the slot stays empty.
  await vi.advanceTimersByTimeAsync(2 * HOUR + 250);
  expect([store.current?.phase, store.slotBanner]).toEqual(['active', null]);
  // Naming the version already held confirms it without a request, which is why the test ends with
  // a single one.
  await store.noteVersion('3');
  expect(store.slotBanner?.key).toBe('3:active');
  await vi.advanceTimersByTimeAsync(899_999);
  expect(store.confirmed).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  expect(store.confirmed).toBe(false);
  // Now 4 hours and 15 minutes after the start, past the end of the work.
  await vi.advanceTimersByTimeAsync(2 * HOUR);
  expect(store.current).toBeNull();
  expect(requests).toHaveLength(1);
});

test.each([{ banner: { severity: 'loud' } }, { banner: null }, { banner: banner({ endsAt: 'soon' }) }])(
  'an answer with %j announces nothing',
  async (change) => {
    answer = { data: { version: 3, ...change } };
    const store = useMaintenanceStore();
    await store.check();
    // The version and the confirmation are kept although the banner is refused: the service did
    // answer, it just has nothing usable to announce.
    expect(store).toMatchObject({ version: 3, banner: null, confirmed: true, slotBanner: null });
  },
);

test('a critical announcement cannot be closed', async () => {
  answer = { data: { version: 3, banner: banner({ severity: 'critical' }) } };
  const store = useMaintenanceStore();
  await store.check();
  // Does nothing, because critical severity overrules the record's own `dismissible: true`.
  await store.dismiss();
  expect(store.slotBanner).toMatchObject({ dismissible: false });
});

test('checks come one at a time and not too often', async () => {
  const store = useMaintenanceStore();
  // The second call joins the request under way, even though it is forced.
  await Promise.all([store.check(), store.check({ force: true })]);
  await vi.advanceTimersByTimeAsync(4_999);
  expect(await store.check()).toBe(false);
  expect(await store.noteFailure(new AxiosError('Network Error'))).toBe(false);
  expect(requests).toHaveLength(1);
  // An unknown version overrides the five-second limit, as waiting would leave the old banner in
  // place.
  await store.noteVersion(4);
  expect(requests.at(-1)).toBe('GET /maintenance/banner?v=4');
  await vi.advanceTimersByTimeAsync(5_000);
  // A cancelled request says nothing about the service, so it sets off no check. The network error
  // after it does, since the five seconds are over.
  await store.noteFailure(new CanceledError());
  expect(requests).toHaveLength(2);
  await store.noteFailure(new AxiosError('Network Error'));
  expect(requests).toHaveLength(3);
  vi.setSystemTime(start - HOUR); // the clock was set back
  // The last check now lies in the future, which must not count as recent.
  await store.check();
  expect(requests).toHaveLength(4);
});

test('news that come while a check is under way are not lost', async () => {
  const store = useMaintenanceStore();
  const answers = [answer, { data: { version: 4, banner: null } }];
  requests = answerRequests(maintenanceHttp, () => answers.shift());
  // Both calls of `noteVersion` wait for the first answer, see version 3 and want 4. One of them
  // starts the second request and the other joins it.
  await Promise.all([store.check(), store.noteVersion(4), store.noteVersion(4)]);
  expect(store).toMatchObject({ version: 4, banner: null });
  expect(requests).toHaveLength(2);
});

test('an outage hides the announcement and is retried ever more slowly', async () => {
  const store = useMaintenanceStore();
  await store.check();
  answer = { status: 503 };
  await store.check({ force: true });
  expect(store).toMatchObject({ version: 3, confirmed: false, slotBanner: null });
  // The table has four delays, and its last one repeats for later outages. Each round proves that
  // nothing is sent a millisecond early.
  for (const delay of [15_000, 30_000, 60_000, 120_000, 120_000]) {
    const { length } = requests;
    await vi.advanceTimersByTimeAsync(delay - 1);
    expect(requests).toHaveLength(length);
    await vi.advanceTimersByTimeAsync(1);
    expect(requests).toHaveLength(length + 1);
  }
  // A 500 isn't among the outage statuses: it resets the count and cancels the pending retry, so
  // the hour below stays silent.
  answer = { status: 500 }; // an answer of the service itself
  await store.check({ force: true });
  expect(store.failures).toBe(0);
  const { length } = requests;
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(requests).toHaveLength(length);
});

test('a restored announcement shows once the service names the same version', async () => {
  await useMaintenanceStore().check();
  await useMaintenanceStore().dismiss();
  // A fresh store over the same saved values, as after a restart of the window.
  setActivePinia(createPinia());
  const store = useMaintenanceStore();
  await store.restore();
  expect(store).toMatchObject({ version: 3, confirmed: false, dismissed: ['3:planned'] });
  // The restored banner moves on to its active phase, but nothing has confirmed it yet, so it
  // stays hidden.
  await vi.advanceTimersByTimeAsync(2 * HOUR + 250);
  expect(store.slotBanner).toBeNull();
  await store.noteVersion('3');
  expect(store.slotBanner?.phase).toBe('active');
  store.noteOffline();
  expect(store.slotBanner).toBeNull();
  expect(requests).toHaveLength(1);
});
