import { expect, test } from 'vitest';
import { placeCard } from './coachmarkPlace';

const target = (left: number, top: number, width = 100, height = 40) => ({
  ...{ left, top, width, height },
  bottom: top + height,
});

test('a card that would cover its target stands above it, where there is room', () => {
  const place = (top: number) => placeCard(target(400, top), 'bottom', { innerWidth: 1000, innerHeight: 800 }, 300).top;
  expect([place(400), place(500), place(310)]).toEqual(['456px', '184px', '366px']);
});

test.each([
  [target(250, 120, 700, 420), [960, 640], 240, '136px'],
  [target(16, 112, 608, 342), [640, 553], 278, '92px'], // the smallest window at 150 %
  [target(185, 112, 483, 272), [853, 480], 300, '16px'],
] as const)('a card for a picture %j that fills a window of %j leaves the microphone free', (...fixture) => {
  const [picture, [innerWidth, innerHeight], cardHeight, top] = fixture;
  expect(placeCard(picture, 'bottom', { innerWidth, innerHeight }, cardHeight).top).toBe(top);
});

test.each([
  [target(400, 100), 'bottom', [1000, 700], { left: '280px', top: '156px', width: '340px' }],
  [target(0, 600), 'bottom', [1000, 700], { left: '16px', top: '500px', width: '340px' }],
  [target(950, 40), 'top', [1000, 700], { left: '644px', top: '16px', width: '340px' }],
  [target(100, 400), 'top', [300, 700], { left: '16px', top: '220px', width: '268px' }],
  [undefined, 'top', [300, 700], { left: '50%', top: '50%', width: '270px' }],
  [undefined, 'top', [0, 0], { left: '50%', top: '50%', width: '324px' }],
] as const)('a card for %j, %s, in a window of %j', (element, placement, [innerWidth, innerHeight], place) =>
  expect(placeCard(element, placement, { innerWidth, innerHeight })).toMatchObject(place),
);
