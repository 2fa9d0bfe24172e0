import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeWindow, playDesktop } from '../../test/stand-ins/fake-shell';

let desktop: ReturnType<typeof playDesktop>;
let window: FakeWindow;

beforeEach(() => {
  vi.useFakeTimers();
  desktop = playDesktop();
  desktop.controller.start();
  window = desktop.windows[0] as FakeWindow;
});
afterEach(() => {
  desktop.clean();
});

const asked = () => window.webContents.take().filter(([message]) => message === 'app:end-sessions').length;

test('a request from elsewhere only closes the window', () => {
  desktop.requestQuit();
  expect(window.destroyed).toBe(true);
  expect(desktop.ends).toBe(0);
});

test('without a page that listens, the app ends at once', () => {
  desktop.controller.quit();
  expect(desktop.ends).toBe(1);
  expect(desktop.relay.life).toEqual(['start', 'stop']);
});

test('the page ends its streams first, however often the user quits', async () => {
  desktop.controller.onWindowReady();
  await desktop.ask(window, 'app:sessionsEnded'); // nobody has asked
  desktop.controller.quit();
  desktop.controller.quit();
  expect(asked()).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(desktop.ends).toBe(0);
  await desktop.ask(window, 'app:sessionsEnded');
  await vi.runAllTimersAsync();
  expect(desktop.ends).toBe(1);
});

test('a page that never answers delays the end by two seconds', async () => {
  desktop.controller.onWindowReady();
  const program = new EventEmitter();
  desktop.controller.installSignalHandlers(program as never);
  program.emit('SIGTERM');
  await vi.advanceTimersByTimeAsync(1999);
  expect(desktop.ends).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(desktop.ends).toBe(1);
});

test('a page that is gone delays nothing', async () => {
  desktop.controller.onWindowReady();
  window.webContents.send = () => {
    throw new TypeError('Object has been destroyed');
  };
  desktop.controller.quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(desktop.ends).toBe(1);
});

test('at the end of the session of Windows the app saves at once what it can', () => {
  const save = vi.spyOn(desktop.controller.secureStore, 'save');
  window.emit('session-end');
  expect(save).toHaveBeenCalledOnce(); // there is no later
});

test('the shutdown of another system lets its request to quit through, but none that comes long after', async () => {
  desktop.controller.allowQuit();
  expect(desktop.ends).toBe(0);
  desktop.requestQuit();
  expect(desktop.ends).toBe(1);
  await vi.advanceTimersByTimeAsync(60_000); // another program has stopped the log-out
  desktop.requestQuit();
  expect(desktop.ends).toBe(1);
});

test('on macOS Command-Q closes the window, and only the visible item quits', () => {
  const [app] = desktop.controller.applicationMenu();
  const items = app?.submenu as { label?: string; accelerator?: string; visible?: boolean; click: () => void }[];
  const [hidden, visible] = items.filter(({ label }) => label);
  expect(hidden).toMatchObject({ label: 'Close Window', accelerator: 'Command+Q', visible: false });
  hidden?.click();
  expect([window.destroyed, desktop.ends]).toEqual([true, 0]);
  visible?.click();
  expect(desktop.ends).toBe(1);
});
