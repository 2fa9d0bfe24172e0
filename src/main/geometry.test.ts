import { describe, expect, test } from 'vitest';
import { applyContentMinimum, mainWindowSize, popoverPosition, type Rectangle, type Size } from './geometry';

const area = (width: number, height: number) => ({ width, height });
const rectangle = (x: number, y: number, width: number, height: number): Rectangle => ({ x, y, width, height });

test.each([
  [area(1920, 1040), [1440, 900, 960, 830]],
  [area(1366, 728), [1229, 728, 960, 728]],
  [area(1280, 775), [1152, 775, 960, 775]],
  [area(1440, 875), [1296, 830, 960, 830]],
  [area(800, 600), [800, 600, 800, 600]],
  [undefined, [1440, 900, 960, 830]],
])('the window in %o', (workArea, [width, height, minWidth, minHeight]) => {
  expect(mainWindowSize(workArea)).toEqual({ width, height, minWidth, minHeight });
});

describe('the popover', () => {
  const mac = rectangle(0, 25, 1440, 875);
  const windows = rectangle(0, 0, 1920, 1040);
  test.each<[string, Rectangle | undefined, Rectangle, number, [number, number]]>([
    ['below the icon in a menu bar', rectangle(1000, 0, 25, 25), mac, 500, [843, 31]],
    ['above an icon in the lower half', rectangle(1500, 1000, 24, 24), windows, 500, [1342, 494]],
    ['inside at the right edge', rectangle(1900, 1045, 16, 24), windows, 500, [1574, 534]],
    [
      'inside at the left edge of a second screen',
      rectangle(-1600, 0, 20, 20),
      rectangle(-1600, 0, 1600, 900),
      300,
      [-1594, 26],
    ],
    ['in the corner without an icon', undefined, mac, 500, [1094, 31]],
    ['in the corner for an icon without a size', rectangle(0, 0, 0, 0), windows, 500, [1574, 6]],
    [
      'at the lower bound of an area too small for it',
      rectangle(10, 0, 20, 20),
      rectangle(0, 0, 300, 200),
      400,
      [-46, -206],
    ],
  ])('goes %s', (_, icon, workArea, height, [x, y]) => {
    expect(popoverPosition(icon, { width: 340, height }, workArea)).toEqual({ x, y });
  });
});

test.each<[string, Size, Size | undefined, { minimum: number[]; content: number[] }]>([
  ['adds the frame', area(1440, 900), area(2560, 1400), { minimum: [976, 869], content: [1440, 900] }],
  ['enlarges a page that is too small', area(900, 900), undefined, { minimum: [976, 869], content: [960, 900] }],
  ['stays inside the screen', area(944, 700), area(960.5, 728), { minimum: [960, 728], content: [944, 700] }],
])('the least size %s', (_, content, workArea, expected) => {
  let page = [content.width, content.height];
  let minimum: number[] = [];
  const window = {
    getSize: () => [content.width + 16, content.height + 39],
    getContentSize: () => page,
    setMinimumSize: (...size: number[]) => {
      minimum = size;
    },
    setContentSize: (...size: number[]) => {
      page = size;
    },
  };
  applyContentMinimum(window, { minWidth: 960, minHeight: 830 }, workArea);
  expect({ minimum, content: page }).toEqual(expected);
});
