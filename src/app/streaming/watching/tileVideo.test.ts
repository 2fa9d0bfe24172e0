import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newTileState } from './tileState';
import { TileVideo, type VideoElement } from './tileVideo';

const createStream = () => {
  const [sound, picture] = [{ enabled: true }, { enabled: true }];
  const stream = { getAudioTracks: () => [sound], getVideoTracks: () => [picture] };
  return { stream: stream as unknown as MediaStream, sound, picture };
};
const createElement = (play = async () => {}): VideoElement => ({
  srcObject: null,
  muted: false,
  volume: 1,
  onpause: null,
  play,
});

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("the parent's choices hold for every stream, whenever it comes", () => {
  const tile = newTileState();
  const video = new TileVideo(tile);
  const element = createElement();
  const [first, second] = [createStream(), createStream()];
  video.toggleAudioMute();
  video.show(first.stream);
  video.attach(element);
  expect(element).toMatchObject({ srcObject: first.stream, muted: true, volume: 0 });
  expect([first.sound.enabled, first.picture.enabled]).toEqual([false, true]);

  video.toggleVideo();
  video.show(second.stream);
  expect([second.sound.enabled, second.picture.enabled]).toEqual([false, false]);
  video.toggleAudioMute();
  expect([element.muted, element.volume, second.sound.enabled]).toEqual([false, 1, true]);

  video.attach(undefined);
  expect(element.srcObject).toBeNull();
});

test('a picture that the browser pauses goes on at once', () => {
  const video = new TileVideo(newTileState());
  const play = vi.fn(async () => {});
  const element = createElement(play);
  video.attach(element);
  element.onpause?.call(element as HTMLVideoElement, new Event('pause'));
  expect(play).not.toHaveBeenCalled(); // there is nothing to show yet
  video.show(createStream().stream);
  element.onpause?.call(element as HTMLVideoElement, new Event('pause'));
  expect(play).toHaveBeenCalledTimes(2);
});

test('the splash does not wait for ever for the first frame', async () => {
  const tile = newTileState();
  const video = new TileVideo(tile);
  video.show(createStream().stream);
  vi.advanceTimersByTime(7_999);
  expect(tile.loading).toBe(true);
  vi.advanceTimersByTime(1);
  expect(tile.loading).toBe(false);

  // A stream that is gone has no say any more.
  tile.loading = true;
  video.show(createStream().stream);
  video.show(undefined);
  await vi.advanceTimersByTimeAsync(8_000);
  expect(tile.loading).toBe(true);

  vi.spyOn(console, 'warn').mockImplementation(() => {});
  video.attach(createElement(() => Promise.reject(new Error('Not allowed'))));
  video.show(createStream().stream);
  await vi.advanceTimersByTimeAsync(0);
  expect(tile.loading).toBe(false);
  vi.restoreAllMocks();
});
