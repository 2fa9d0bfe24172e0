import { beforeEach, expect, test, vi } from 'vitest';
import { DARK_HINT_MS, DarkScreen, type ScreenState } from './darkScreen';

const KEY = { type: 'keydown' };
const DAY = 1_800_000_000_000;

/** A display whose turning off takes as long as the test wants. */
class FakeDisplay {
  off = false;
  released = 0;
  #answer: ((off: boolean) => void) | undefined;

  sleep = () =>
    new Promise<{ off: boolean }>((resolve) => {
      this.#answer = (off) => {
        this.off = off;
        resolve({ off });
      };
    });
  wake = async () => {
    this.off = false;
  };
  release = async () => {
    this.released += 1;
  };
  get asked() {
    return this.#answer !== undefined;
  }
  async answer(off = true) {
    this.#answer?.(off);
    this.#answer = undefined;
    await vi.advanceTimersByTimeAsync(0);
  }
}

let display: FakeDisplay;
let screen: DarkScreen;
let changes: ScreenState[];

beforeEach(() => {
  vi.useFakeTimers({ now: DAY });
  display = new FakeDisplay();
  changes = [];
  screen = new DarkScreen({ display, onChange: (state) => changes.push(state) });
});

async function darken() {
  screen.enter();
  vi.advanceTimersByTime(DARK_HINT_MS);
  await display.answer();
}

test('explains itself, then turns the display off until a key is pressed', async () => {
  screen.enter();
  expect(screen.state).toMatchObject({ dark: true, hint: true, covered: true });
  vi.advanceTimersByTime(1_499);
  expect(screen.input(KEY)).toBe(false);
  vi.advanceTimersByTime(DARK_HINT_MS);
  await display.answer();
  expect(screen.state).toMatchObject({ dark: true, hint: false, displayOff: true });
  expect(screen.input({ type: 'mousemove', movementX: 0, movementY: 0 })).toBe(false);
  expect(screen.input({ type: 'mousemove', movementX: 0, movementY: 1 })).toBe(true);
  expect(screen.state).toEqual({ dark: false, hint: false, light: null, displayOff: false, covered: false });
  expect(display).toMatchObject({ off: false, released: 1 });
  expect(changes.at(-1)).toEqual(screen.state);
});

test('a light wakes the display for its time', async () => {
  await darken();
  screen.setLight({ on: true, color: 'warm', seconds: 90 });
  expect(display.off).toBe(false);
  expect(screen.state.light).toEqual({ color: 'warm', endsAt: Date.now() + 90_000 });
  vi.advanceTimersByTime(89_999);
  expect(display.asked).toBe(false);
  vi.advanceTimersByTime(1);
  expect(screen.state.light).toBeNull();
  await display.answer();
  expect(display.off).toBe(true);
});

test('a light during the hint ends the hint and keeps the display on', () => {
  screen.enter();
  screen.setLight({ on: true, color: 'red', seconds: 60 });
  expect(screen.state).toMatchObject({ dark: true, hint: false });
  vi.advanceTimersByTime(DARK_HINT_MS);
  expect(display.asked).toBe(false);
  screen.setLight({ on: false });
  expect(display.asked).toBe(true);
});

test('a light alone covers the screen, and any input ends it at once', () => {
  screen.setLight({ on: false });
  expect(changes).toEqual([]);
  screen.setLight({ on: true, color: 'red', seconds: 60 });
  expect(screen.state).toMatchObject({ dark: false, covered: true });
  expect(screen.input(KEY)).toBe(true);
  vi.advanceTimersByTime(60_000);
  expect(changes).toHaveLength(2);
});

test.each([
  ['woken', () => screen.input(KEY)],
  ['lit', () => screen.setLight({ on: true, color: 'red', seconds: 60 })],
])('a display that goes off after the screen was %s is turned on again', async (_title, contradict) => {
  screen.enter();
  vi.advanceTimersByTime(DARK_HINT_MS);
  contradict();
  const before = changes.length;
  await display.answer();
  expect(display.off).toBe(false);
  expect(changes).toHaveLength(before);
});
