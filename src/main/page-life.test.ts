import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchPageLife } from './page-life';
import { WakeLock } from './wake-lock';

const MINUTE = 60_000;
/** Never answers while it hangs. */
let page: { hangs: boolean; loading: boolean; debugged: boolean; moving?: boolean; ends: number };
let held: Set<number>;
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  page = { hangs: false, loading: false, debugged: false, ends: 0 };
  held = new Set();
  const powerSaveBlocker = { start: () => held.add(1).size, stop: (id: number) => held.delete(id) };
  const log = { warn() {} };
  const wakeLock = new WakeLock({ powerSaveBlocker, log, purpose: 'test' });
  stop = watchPageLife({
    getPage: () => ({
      isLoadingMainFrame: () => page.loading,
      isDevToolsOpened: () => page.debugged,
      executeJavaScript: async () => {
        if (page.hangs) return new Promise(() => {});
        if (page.moving === undefined) throw new Error('not started');
        return { moving: page.moving };
      },
      forcefullyCrashRenderer() {
        page.ends += 1;
        page.hangs = false;
      },
    }),
    onMoving: () => wakeLock.holdFor(10 * MINUTE),
    log,
  });
});
afterEach(() => {
  stop();
});

test('a page that hangs is ended after four questions, but not while it loads or is debugged', async () => {
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  page.hangs = true;
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(page.ends).toBe(0);
  await vi.advanceTimersByTimeAsync(MINUTE / 4);
  expect(page.ends).toBe(1);

  for (const state of ['loading', 'debugged'] as const) {
    Object.assign(page, { hangs: true, [state]: true });
    await vi.advanceTimersByTimeAsync(5 * MINUTE);
    expect(page.ends).toBe(1);
    page[state] = false;
  }
  await vi.advanceTimersByTimeAsync(MINUTE * 1.25);
  expect(page.ends).toBe(2);
});

test('the computer stays awake until ten minutes after the last moving picture', async () => {
  page.moving = true;
  await vi.advanceTimersByTimeAsync(30 * MINUTE);
  expect(held.size).toBe(1);
  page.moving = false;
  await vi.advanceTimersByTimeAsync(9.9 * MINUTE);
  expect(held.size).toBe(1);
  await vi.advanceTimersByTimeAsync(MINUTE / 4);
  expect(held.size).toBe(0);
});
