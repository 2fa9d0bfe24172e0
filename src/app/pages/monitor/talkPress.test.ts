import { beforeEach, expect, test, vi } from 'vitest';
import { isWindowShown } from '../../platform/windowShown';
import { createTalkPress } from './talkPress';

let heard: string[];
let win: EventTarget;
let press: ReturnType<typeof createTalkPress>;

const button = { setPointerCapture() {}, hasPointerCapture: () => true };
const pointer = (pointerId: number, fields: object = {}) =>
  ({ pointerId, pointerType: 'mouse', button: 0, currentTarget: button, preventDefault() {}, ...fields }) as never;
const key = (name: string, repeat = false) => ({ key: name, repeat, preventDefault() {} }) as KeyboardEvent;

beforeEach(() => {
  vi.useFakeTimers();
  heard = [];
  win = new EventTarget();
  press = createTalkPress({
    onStart: () => heard.push('start'),
    onStop: () => heard.push('stop'),
    onTap: () => heard.push('tap'),
    win,
  });
});

test.each<[string, () => void, string[]]>([
  [
    'a tap',
    () => {
      press.pointerDown(pointer(1));
      vi.advanceTimersByTime(200);
      press.pointerUp(pointer(1));
      press.pointerLost(pointer(1)); // the capture ends after the press
      vi.advanceTimersByTime(1_000);
    },
    ['tap'],
  ],
  [
    'a hold',
    () => {
      press.pointerDown(pointer(1));
      vi.advanceTimersByTime(400);
      press.pointerUp(pointer(2));
      heard.push('still');
      press.pointerUp(pointer(1));
    },
    ['start', 'still', 'stop'],
  ],
  [
    'a hold in a window that loses the focus',
    () => {
      press.pointerDown(pointer(1));
      vi.advanceTimersByTime(500);
      win.dispatchEvent(new Event('blur'));
      press.pointerUp(pointer(1));
    },
    ['start', 'stop'],
  ],
  [
    'a hold in a window that is minimized',
    () => {
      press.pointerDown(pointer(1));
      vi.advanceTimersByTime(500);
      isWindowShown.value = false;
      isWindowShown.value = true;
      press.pointerUp(pointer(1));
    },
    ['start', 'stop'],
  ],
  [
    'a short press that slides off the button',
    () => {
      press.pointerDown(pointer(1));
      press.pointerLeave(pointer(1)); // captured
      press.pointerLeave(pointer(1, { currentTarget: { hasPointerCapture: () => false } }));
      vi.advanceTimersByTime(1_000);
    },
    [],
  ],
  [
    'the secondary mouse button',
    () => {
      press.pointerDown(pointer(1, { button: 2 }));
      vi.advanceTimersByTime(1_000);
    },
    [],
  ],
  [
    'a held space bar',
    () => {
      press.keyDown(key(' '));
      press.keyDown(key(' ', true));
      vi.advanceTimersByTime(400);
      press.keyDown(key(' ', true));
      press.keyUp(key('Enter'));
      press.keyUp(key(' '));
    },
    ['start', 'stop'],
  ],
  [
    'a talk that its owner ends, and the next press',
    () => {
      press.pointerDown(pointer(1));
      vi.advanceTimersByTime(400);
      press.endHold();
      press.pointerUp(pointer(1));
      press.pointerDown(pointer(1));
      press.endHold(); // the owner means the talk before
      vi.advanceTimersByTime(400);
      press.cancel();
    },
    ['start', 'start', 'stop'],
  ],
])('%s', (_title, act, expected) => {
  act();
  expect(heard).toEqual(expected);
});
