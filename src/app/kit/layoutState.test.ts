import { expect, test } from 'vitest';
import { followWindowFullScreen, sidebarAutoHides } from './layoutState';
import type { PageName } from './navigation';

const state = (flags: object = {}) => ({
  cameraFullScreen: false,
  monitorTiles: false,
  windowFullScreen: false,
  ...flags,
});

test.each<[PageName, object, boolean]>([
  ['monitor', { cameraFullScreen: true }, true],
  ['monitor', { windowFullScreen: true, monitorTiles: true }, true],
  ['monitor', { windowFullScreen: true }, false],
  ['monitor', { monitorTiles: true }, false],
  ['settings', { cameraFullScreen: true, windowFullScreen: true, monitorTiles: true }, false],
])('on the page %s with %o the sidebar hides: %s', (page, flags, hides) =>
  expect(sidebarAutoHides(page, state(flags))).toBe(hides),
);

test('a report of the full screen wins over the first answer, and nothing counts after the end', async () => {
  let report = (_: boolean) => {};
  const source = {
    get: async () => false,
    watch: (listener: typeof report) => {
      report = listener;
      return () => {
        report = () => {};
      };
    },
  };
  const held = state();
  const stop = followWindowFullScreen(source, held);
  report(true);
  await Promise.resolve();
  expect(held.windowFullScreen).toBe(true);
  stop();

  followWindowFullScreen({ ...source, get: async () => false }, held)();
  await Promise.resolve();
  expect(held.windowFullScreen).toBe(true);
  followWindowFullScreen({ ...source, get: async () => false }, held);
  await Promise.resolve();
  expect(held.windowFullScreen).toBe(false);
});
