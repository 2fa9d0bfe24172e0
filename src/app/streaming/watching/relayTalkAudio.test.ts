import { expect, test } from 'vitest';
import { encodeMuLaw, FrameChunker, type TalkFrame } from './relayTalkAudio';

test.each([
  [0, 0xff],
  [0.00001, 0xff],
  [-1 / 32_767, 0x7f],
  [0.5, 0x8f],
  [-0.5, 0x0f],
  [1, 0x80],
  [2, 0x80],
  [-1, 0x00],
  [-2, 0x00],
  [Number.NaN, 0xff],
])('the sample %d becomes %d', (sample, code) => {
  expect(encodeMuLaw(sample)).toBe(code);
});

/** The decoder of the standard. */
function decodeMuLaw(code: number): number {
  const bits = ~code & 0xff;
  const magnitude = ((((bits & 0x0f) << 3) + 0x84) << ((bits >> 4) & 7)) - 0x84;
  return (bits & 0x80 ? -magnitude : magnitude) / 32_767;
}

test('a decoded sample is within a sixteenth of what it was', () => {
  for (let sample = -0.99; sample < 1; sample += 0.0137) {
    expect(Math.abs(decodeMuLaw(encodeMuLaw(sample)) - sample)).toBeLessThan(Math.abs(sample) / 16 + 0.0002);
  }
});

test('samples are cut into frames across their blocks', () => {
  const frames: TalkFrame[] = [];
  const chunker = new FrameChunker((frame) => frames.push(frame));
  chunker.push(new Float32Array(100).fill(1));
  expect(frames).toHaveLength(0);
  chunker.push(new Float32Array(100).fill(-1));
  expect(frames).toEqual([Uint8Array.from({ length: 160 }, (_, at) => (at < 100 ? 0x80 : 0x00))]);
  chunker.push(new Float32Array(280));
  expect(frames.map((frame) => frame.length)).toEqual([160, 160, 160]);
});
