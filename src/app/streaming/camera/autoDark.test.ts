import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AutoDark, meanLuma } from './autoDark';

let readings: (number | undefined)[];
let covered: boolean;
let entered: number;
let autoDark: AutoDark;

beforeEach(() => {
  vi.useFakeTimers();
  [readings, covered, entered] = [[], false, 0];
  autoDark = new AutoDark({
    readLuma: async () => readings.shift(),
    canEnter: () => !covered,
    enter: () => {
      covered = true;
      entered += 1;
    },
    isCovered: () => covered,
  });
});
afterEach(() => {
  autoDark.stop();
});

async function read(...values: (number | undefined)[]) {
  readings = values;
  await vi.advanceTimersByTimeAsync(values.length * 1_000);
}

test('three dark readings in a row darken the screen', async () => {
  autoDark.start();
  await read(30, 30, 70, 30, undefined, 30);
  expect(entered).toBe(0);
  await read(30);
  expect(entered).toBe(1);
});

test('a screen woken in a dark room darkens again two seconds after the last input', async () => {
  autoDark.start();
  await read(30, 30, 30);
  covered = false;
  autoDark.touch();
  vi.advanceTimersByTime(1_500);
  autoDark.input({ type: 'keydown' });
  autoDark.input({ type: 'mousemove', movementX: 0, movementY: 0 });
  vi.advanceTimersByTime(1_999);
  expect(entered).toBe(1);
  vi.advanceTimersByTime(1);
  expect(entered).toBe(2);
});

test('only a covered screen can tell that the room is light again', async () => {
  autoDark.start();
  await read(30, 30, 30);
  covered = false;
  for (let second = 0; second < 3; second += 1) {
    autoDark.touch();
    await read(70);
  }
  await read(50);
  expect(entered).toBe(2);
  await read(70, 70, 70);
  covered = false;
  autoDark.touch();
  await read(50, 50, 50);
  expect(entered).toBe(2);
});

test('reads nothing once it is stopped', async () => {
  autoDark.start();
  await read(30, 30);
  autoDark.stop();
  await read(30, 30, 30);
  expect(readings).toHaveLength(3);
  expect(entered).toBe(0);
});

test.each([
  [[], undefined],
  [[255, 255, 255, 255, 0, 0, 0, 255], 127.5],
  [[0, 255, 0, 255, 9, 9], 149.685],
])('the mean luma of %j', (pixels, luma) => {
  const mean = meanLuma(pixels);
  if (luma === undefined) expect(mean).toBeUndefined();
  else expect(mean).toBeCloseTo(luma);
});
