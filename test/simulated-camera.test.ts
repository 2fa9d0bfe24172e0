import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { CRIB, NURSERY, type Services, startServices } from '../dev/services';
import type { SimulatedCamera } from '../dev/services/simulated-camera';
import { keepStarted } from './support/keep-started';
import { openModulePage } from './support/module-page';

let services: Services;
let modules: Awaited<ReturnType<typeof openModulePage>>;
let crib: SimulatedCamera;
async function start(): Promise<void> {
  services = await startServices();
  [modules, crib] = await Promise.all([openModulePage('default-src * data: blob:'), services.startCamera()]);
}
keepStarted(start, async () => {
  await services?.close();
  await modules?.close();
});

const isConnected = (tile: number) =>
  modules.page.evaluate(async (one) => (await windowModules.tile()).isConnected(one), tile);
const leave = (tile: number) => modules.page.evaluate(async (one) => (await windowModules.tile()).leave(one), tile);
const send = (tile: number, message: object) =>
  modules.page.evaluate(async ([to, text]) => (await windowModules.tile()).send(to, text), [tile, message] as const);
const hear = (tile: number, type: string) =>
  modules.page.evaluate(async ([one, name]) => (await windowModules.tile()).hear(one, name), [tile, type] as const);
const look = (tile: number, places: [number, number][] = []) =>
  modules.page.evaluate(async ([one, at]) => (await windowModules.tile()).look(one, at), [tile, places] as const);

async function watch(camera = CRIB): Promise<number> {
  const url = services.addresses.apiBase.replace('http', 'ws');
  const options = { url, token: await services.issueToken(), camera };
  const tile = await modules.page.evaluate(async (about) => (await windowModules.tile()).watch(about), options);
  await expect.poll(() => isConnected(tile), { timeout: 10_000 }).toBe(true);
  return tile;
}

/** How many pictures come in half a second. */
async function newFrames(tile: number): Promise<number> {
  const { frames } = await look(tile);
  await new Promise((resolve) => setTimeout(resolve, 500));
  return (await look(tile)).frames - frames;
}

test('the room is seen and heard, by viewers that come and go', async () => {
  const [first, second] = [await watch(), await watch()];
  await expect.poll(() => newFrames(first), { timeout: 10_000 }).toBeGreaterThan(3);
  const { size, colors } = await look(first, [
    [320, 40],
    [320, 260],
  ]);
  expect(size).toEqual([640, 360]);
  const [wall, blanket] = [
    [0x3b, 0x3b, 0x45],
    [0x8a, 0x8a, 0x99],
  ];
  const distance = (one: number[] = [], other: number[] = []) =>
    Math.max(...one.map((value, index) => Math.abs(value - (other[index] ?? 0))));
  expect(distance(wall, colors[0])).toBeLessThan(12);
  expect(distance(blanket, colors[1])).toBeLessThan(12);
  const loudness = () => modules.page.evaluate(async (one) => (await windowModules.tile()).listen(one), first);
  await expect.poll(loudness).toBeGreaterThan(0);

  await crib.freeze(true);
  await expect.poll(() => newFrames(first), { timeout: 5_000 }).toBe(0);
  expect(await isConnected(first)).toBe(true);
  await crib.freeze(false);

  await leave(first);
  await expect.poll(crib.viewers).toHaveLength(1);
  const third = await watch();
  await crib.drop();
  await expect.poll(crib.viewers).toHaveLength(0);
  for (const tile of [second, third]) {
    await expect.poll(() => newFrames(tile), { timeout: 10_000 }).toBeGreaterThan(3);
    await leave(tile);
  }
});

test('the voice of a viewer is recorded while the speaker plays it', async () => {
  const tile = await watch();
  const talk = () =>
    modules.page.evaluate(async (one) => (await windowModules.tile()).talk(one, { frequency: 500, seconds: 1 }), tile);
  await send(tile, { type: 'talk', camera: CRIB, action: 'start' });
  expect(await hear(tile, 'talk-state')).toMatchObject({ state: 'talking' });
  await talk();
  await crib.endTalk('speaker-lost');
  expect(await hear(tile, 'talk-state')).toMatchObject({ state: 'idle', reason: 'speaker-lost' });

  const [recording] = crib.talk;
  const { frames, samples } = recording ?? { frames: [], samples: new Int16Array() };
  expect(recording?.open).toBe(false);
  expect(frames.length).toBeGreaterThan(30);
  expect(new Set(frames.map(({ bytes }) => bytes.length))).toEqual(new Set([160]));
  const sound = samples.slice(-4_000); // half a second
  const waves = sound.filter((sample, index) => sample >= 0 && (sound[index - 1] ?? 0) < 0).length;
  expect(waves).toBeGreaterThan(245);
  expect(waves).toBeLessThan(255);
  expect(Math.max(...sound)).toBeGreaterThan(30_000);

  const folder = await mkdtemp(join(tmpdir(), 'talk-'));
  await recording?.saveWav(join(folder, 'talk.wav'));
  const file = await readFile(join(folder, 'talk.wav'));
  await rm(folder, { recursive: true });
  expect(file.toString('latin1', 0, 16)).toMatch(/^RIFF....WAVEfmt $/s);
  expect(file.readInt16LE(44 + 2 * 1_000)).toBe(samples[1_000]);

  crib.setTalkAnswer('busy');
  await send(tile, { type: 'talk', camera: CRIB, action: 'start' });
  expect(await hear(tile, 'talk-state')).toMatchObject({ state: 'busy' });
  const late = crib.strayFrames.length; // frames that were on their way when the speaker was lost
  expect(late).toBeLessThan(10);
  await talk();
  expect(crib.strayFrames.length - late).toBeGreaterThan(30);
  expect(crib.talk).toHaveLength(1);
  await leave(tile);
});

test('a Wi-Fi camera tells what it can do, moves, plays sounds and loses its source', async () => {
  const tile = await watch();
  expect(await hear(tile, 'capabilities')).toMatchObject({ camera: CRIB, ptz: { zoom: true }, speaker: 'onvif' });
  expect(await hear(tile, 'sound-state')).toMatchObject({ sound: null });
  expect(await hear(tile, 'link-quality')).toMatchObject({ network: 'ethernet', sourceStalled: false });

  crib.refusePtz(true);
  await send(tile, { type: 'ptz', camera: CRIB, action: 'move', direction: 'left' });
  await hear(tile, 'ptz-error');
  await send(tile, { type: 'ptz', camera: CRIB, action: 'stop' });
  await expect.poll(() => crib.ptz.map(({ message }) => message.action)).toEqual(['move', 'stop']);

  const play = { type: 'sound-play', camera: CRIB, sound: 'rain', volume: 0.3 };
  await send(tile, { ...play, timerMinutes: 15 });
  const playing = await hear(tile, 'sound-state');
  expect(playing).toMatchObject({ sound: 'rain', volume: 0.3, timerMinutes: 15 });
  expect(Math.abs(Number(playing.endsAt) - Date.now() - 15 * 60_000)).toBeLessThan(5_000);
  await send(tile, { ...play, timerMinutes: 0.001 }); // ends by itself
  await hear(tile, 'sound-state');
  expect(await hear(tile, 'sound-state')).toMatchObject({ sound: null, lastSound: 'rain', endsAt: null });
  expect(crib.sounds).toHaveLength(2);

  crib.capabilities({ ptz: undefined });
  expect(await hear(tile, 'capabilities')).not.toHaveProperty('ptz');
  crib.sourceReconnecting();
  await hear(tile, 'source-reconnecting');
  crib.sourceRestored();
  await hear(tile, 'source-restored');
  crib.sourceStalled(true);
  expect(await hear(tile, 'link-quality')).toMatchObject({ sourceStalled: true });

  // Nobody tells the viewer of a power cut.
  await crib.kill();
  expect(crib.viewers()).toEqual([]);
  await expect.poll(() => newFrames(tile), { timeout: 5_000 }).toBe(0);
  expect(await isConnected(tile)).toBe(true);
});

test('a phone lights its screen and changes its settings', async () => {
  await services.startCamera({ camera: NURSERY, browser: modules.page.context().browser() ?? undefined });
  const tile = await watch(NURSERY);
  expect(await hear(tile, 'screen-state')).toMatchObject({ light: null, colors: ['red', 'warm', 'white'] });
  expect(await hear(tile, 'camera-settings-state')).toMatchObject({ front: false, torch: false });
  await send(tile, { type: 'screen-light', camera: NURSERY, on: true, color: 'warm', seconds: 0.1 });
  expect(await hear(tile, 'screen-state')).toMatchObject({ light: 'warm' });
  expect(await hear(tile, 'screen-state')).toMatchObject({ light: null, endsAt: null });
  await send(tile, { type: 'toggle-camera' });
  expect(await hear(tile, 'camera-settings-state')).toMatchObject({ front: true });
  await send(tile, { type: 'camera-settings', camera: NURSERY, mode: 'depth' });
  expect(await hear(tile, 'camera-settings-state')).toMatchObject({ front: true, mode: 'depth' });
});
