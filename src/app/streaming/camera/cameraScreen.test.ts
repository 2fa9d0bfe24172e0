import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CameraScreen } from './cameraScreen';

/** As Chromium, it refuses a full screen within five seconds after the last, and keeps the Escape key for itself. */
class FakePage extends EventTarget {
  hasFocus = true;
  showsCamera = true;
  isMinimized = false;
  #leftAt = Number.NEGATIVE_INFINITY;
  readonly document = {
    hidden: false,
    fullscreenElement: null as object | null,
    hasFocus: () => this.hasFocus,
    exitFullscreen: async () => this.escape(),
    documentElement: {
      requestFullscreen: async () => {
        if (performance.now() - this.#leftAt < 5_000) throw new TypeError('Permissions check failed');
        this.document.fullscreenElement = {};
        this.dispatchEvent(new Event('fullscreenchange'));
      },
    },
  };

  escape(): void {
    this.document.fullscreenElement = null;
    this.#leftAt = performance.now();
    this.dispatchEvent(new Event('fullscreenchange'));
  }
}

let page: FakePage;
let screen: CameraScreen;
let usedAt: number;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.stubGlobal('HTMLMediaElement', { HAVE_CURRENT_DATA: 2 });
  vi.stubGlobal(
    'VideoFrame',
    class {
      allocationSize = () => 4;
      copyTo = async (pixels: Uint8Array) => void pixels.fill(20);
      close() {}
    },
  );
  [page, usedAt] = [new FakePage(), performance.now()];
  screen = new CameraScreen({
    video: () => ({ readyState: 4, videoWidth: 640 }) as HTMLVideoElement,
    onChange: () => {},
    page: page as unknown as Window,
    showsCamera: () => page.showsCamera,
    display: {
      sleep: async () => ({ off: true }),
      wake: async () => ({ on: true }),
      release: async () => true,
      darkScreenMode: async () => true,
      onDarkScreenMode: () => () => {},
      idleSeconds: async () => Math.floor((performance.now() - usedAt) / 1_000),
      showWindow: async () => void Object.assign(page, { isMinimized: false }),
    },
  });
  await vi.advanceTimersByTimeAsync(0);
});
afterEach(() => {
  screen.dispose();
  expect(vi.getTimerCount()).toBe(0);
});

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000);
const look = () => ({ covered: screen.state.covered, full: page.document.fullscreenElement !== null });
const press = () => page.dispatchEvent(new Event('keydown'));

test('fills the whole screen also soon after somebody has woken it', async () => {
  await pass(3);
  expect(look()).toEqual({ covered: true, full: true });
  await pass(2);
  press();
  expect(look()).toEqual({ covered: false, full: false });
  await pass(2);
  expect(look()).toEqual({ covered: true, full: false });
  await pass(6);
  expect(look()).toEqual({ covered: true, full: true });
});

test('wakes with the Escape key, too', async () => {
  await pass(3);
  page.escape();
  expect(look()).toEqual({ covered: false, full: false });
  await pass(2);
  expect(look()).toEqual({ covered: true, full: false });
});

test.each([
  ['another program', { hasFocus: false }],
  ['another page of the app', { showsCamera: false }],
])('who uses %s has a minute without any input', async (_title, elsewhere) => {
  Object.assign(page, elsewhere);
  await pass(50);
  usedAt = performance.now();
  await pass(59);
  expect(screen.state.covered).toBe(false);
  await pass(1);
  expect(screen.state.covered).toBe(true);
});

test('goes dark and wakes also after the clock was set back', async () => {
  vi.setSystemTime(Date.now() - 3_600_000);
  await pass(3);
  expect(screen.state.covered).toBe(true);
  vi.setSystemTime(Date.now() - 3_600_000);
  await pass(2);
  press();
  expect(screen.state.covered).toBe(false);
});

test.each([
  ['minimized', 0],
  ['minimized after it had gone dark, as Windows does when its monitor is switched off', 3],
])('a light shows also where the window was %s', async (_title, seconds) => {
  await pass(seconds);
  page.isMinimized = true;
  screen.setLight({ on: true, color: 'red', seconds: 60 });
  expect(page.isMinimized).toBe(false);
});
