import { EventEmitter } from 'node:events';
import type { BrowserWindow, PowerMonitor, Screen } from 'electron';
import { beforeEach, expect, expectTypeOf, test, vi } from 'vitest';
import { type AttentionMonitor, type AttentionWindow, watchAttention } from './attention';
import { type PowerEventOptions, watchPowerEvents } from './power-events';

beforeEach(() => void vi.useFakeTimers());

class Monitor extends EventEmitter {
  idle: number | undefined = 0;
  getSystemIdleTime(): number {
    if (this.idle === undefined) throw new Error('Not on this system');
    return this.idle;
  }
}

/** `npm run check` tells, since a run of the tests knows no types. */
test('the shell fits', () => {
  expectTypeOf<PowerMonitor>().toExtend<AttentionMonitor>();
  expectTypeOf<PowerMonitor>().toExtend<PowerEventOptions['powerMonitor']>();
  expectTypeOf<Screen>().toExtend<PowerEventOptions['screen']>();
  expectTypeOf<BrowserWindow>().toExtend<AttentionWindow>();
});

test('reports each change once', () => {
  const powerMonitor = new Monitor();
  const window = { destroyed: false, visible: true, minimized: false };
  let open = true;
  const sent: boolean[] = [];
  const watcher = watchAttention({
    powerMonitor,
    send: (attended) => sent.push(attended),
    getWindow: () =>
      open
        ? {
            isDestroyed: () => window.destroyed,
            isVisible: () => window.visible,
            isMinimized: () => window.minimized,
          }
        : undefined,
  });
  const news = () => sent.splice(0);

  vi.advanceTimersByTime(9_999);
  expect(news()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(news()).toEqual([true]);
  for (const [before, after] of [
    ['lock-screen', 'unlock-screen'],
    ['suspend', 'resume'],
  ] as const) {
    powerMonitor.emit(before);
    powerMonitor.emit(before);
    powerMonitor.emit(after);
    expect(news()).toEqual([false, true]);
  }

  powerMonitor.idle = 179;
  expect(watcher.check()).toBe(true);
  powerMonitor.idle = 180;
  expect(watcher.attended()).toBe(false);
  expect(news()).toEqual([]);
  vi.advanceTimersByTime(20_000);
  expect(news()).toEqual([false]);
  expect(watcher.idleSeconds()).toBe(180);
  powerMonitor.idle = undefined;
  expect(watcher.idleSeconds()).toBe(0);
  expect(watcher.check()).toBe(true);

  for (const change of [{ minimized: true }, { visible: false }, { destroyed: true }]) {
    Object.assign(window, change);
    expect(watcher.check()).toBe(false);
    Object.assign(window, { destroyed: false, visible: true, minimized: false });
    expect(watcher.check()).toBe(true);
  }
  open = false;
  expect(watcher.check()).toBe(false);

  open = true;
  news();
  watcher.stop();
  watcher.stop();
  vi.advanceTimersByTime(60_000);
  powerMonitor.emit('resume');
  expect(news()).toEqual([]);
});

test('a burst of power events leads to one check', async () => {
  const [powerMonitor, screen] = [new EventEmitter(), new EventEmitter()];
  let checks = 0;
  const stop = watchPowerEvents({
    powerMonitor,
    screen,
    check: async () => {
      checks += 1;
      throw new Error('The relay service is not running');
    },
  });
  screen.emit('display-removed');
  screen.emit('display-metrics-changed');
  powerMonitor.emit('on-battery');
  expect(checks).toBe(0);
  await vi.runAllTimersAsync();
  expect(checks).toBe(1);
  powerMonitor.emit('resume');
  await vi.runAllTimersAsync();
  expect(checks).toBe(2);
  screen.emit('display-added');
  stop();
  await vi.runAllTimersAsync();
  expect(checks).toBe(2);
});
