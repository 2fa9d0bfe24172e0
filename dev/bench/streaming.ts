// What watching a camera costs above what the browser itself needs for it.
import { readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { readObjects } from '../../test/support/live-objects';
import { startWorld, type World } from '../../test/support/world';
import { CRIB } from '../services';
import { measureMemory, processorTimes } from './processes';
import { best, median, megabytes, milliseconds, printTable, ratio } from './report';
import { connectBarePair, playBareVideo, stopWatching, watchOnce } from './viewer-page';

const STARTS = 20;
const ROUNDS = 5;
const SAMPLES = 4;
const SAMPLE_MS = 1_500;
const CYCLES = 200;

let world: World;
let page: Page;
let processes: CDPSession;

beforeAll(async () => {
  world = await startWorld({ switches: { signIn: 'at once' } });
  world.services.setRelayOnline(CRIB, true);
  await writeFile(join(world.folder, 'renderer/empty.html'), '<!doctype html><title>Empty</title>');
  await world.services.startCamera();
  const computer = await world.startComputer();
  page = await computer.page(/#!\/monitor/);
  processes = await computer.browser.newBrowserCDPSession();
});
afterAll(() => world?.close());

test('the time to the first frame', async () => {
  const times = { bare: [] as number[], app: [] as number[] };
  for (let start = 0; start < STARTS; start += 1) {
    times.bare.push(await page.evaluate(connectBarePair));
    times.app.push(await page.evaluate(watchOnce, CRIB));
    await page.evaluate(stopWatching);
  }
  const row = (name: string, pick: (values: number[]) => number) => [
    name,
    milliseconds(pick(times.bare)),
    milliseconds(pick(times.app)),
    milliseconds(pick(times.app) - pick(times.bare)),
  ];
  printTable(`From the click on "watch" to the first frame, ${STARTS} starts each`, [
    ['', 'two bare connections', 'window', 'difference'],
    row('best run', best),
    row('median', median),
  ]);
});

/** The shares of one processor that the whole browser uses, in several short samples. */
async function measureLoad(): Promise<number[]> {
  const spent = async () => [...(await processorTimes(processes)).values()].reduce((sum, time) => sum + time, 0);
  const loads: number[] = [];
  await setTimeout(2_000); // until what has just begun has settled
  for (let sample = 0; sample < SAMPLES; sample += 1) {
    const [before, start] = [await spent(), performance.now()];
    await setTimeout(SAMPLE_MS);
    loads.push(((await spent()) - before) / ((performance.now() - start) / 1_000));
  }
  return loads;
}

test('the processor time of a watched camera', async () => {
  const client = await readFile(createRequire(import.meta.url).resolve('socket.io-client/dist/socket.io.js'), 'utf8');
  const loads: Record<'emptyPage' | 'bareVideo' | 'monitor' | 'tile', number[]> = {
    emptyPage: [],
    bareVideo: [],
    monitor: [],
    tile: [],
  };
  const { href } = new URL('/', page.url());
  for (let round = 0; round < ROUNDS; round += 1) {
    await page.goto(href);
    await page.locator('.camera-preview').first().waitFor();
    loads.monitor.push(...(await measureLoad()));
    await page.evaluate(watchOnce, CRIB);
    loads.tile.push(...(await measureLoad()));
    const size = await page.locator('.camera-tile video').evaluate(({ clientWidth: width, clientHeight: height }) => ({
      width,
      height,
    }));

    await page.goto(`${href}empty.html`);
    loads.emptyPage.push(...(await measureLoad()));
    await page.evaluate(client);
    await page.evaluate(playBareVideo, {
      url: world.services.addresses.apiBase.replace('http', 'ws'),
      token: await world.services.issueToken(),
      camera: CRIB,
      size,
    });
    loads.bareVideo.push(...(await measureLoad()));
  }
  const share = (value: number) => `${(value * 100).toFixed(1)} %`;
  const row = (name: string, pick: (values: number[]) => number) => {
    const bare = pick(loads.bareVideo) - pick(loads.emptyPage);
    const tile = pick(loads.tile) - pick(loads.monitor);
    return [name, share(bare), share(tile), ratio(tile, bare)];
  };
  printTable(`Share of a processor that one camera takes in the whole browser, ${ROUNDS} runs each`, [
    ['', 'bare video element', 'tile', ''],
    row('best run', best),
    row('median', median),
  ]);
});

test('the memory after many starts and stops', async () => {
  const computer = await world.startComputer();
  const monitor = await computer.page(/#!\/monitor/);
  const rows = [['starts', 'script', 'whole process', 'connections held']];
  for (let start = 0; start <= CYCLES; start += 1) {
    if (start % (CYCLES / 4) === 0) {
      await setTimeout(1_000);
      // First, since it makes the browser give up more than an ordinary collection does.
      const held = await readObjects(monitor, 'RTCPeerConnection', (connections: unknown[]) => connections.length);
      const { heap, process } = await measureMemory(monitor);
      rows.push([String(start), megabytes(heap), megabytes(process), String(held)]);
    }
    await monitor.evaluate(watchOnce, CRIB);
    await monitor.evaluate(stopWatching);
  }
  printTable('Memory of the window after starting and stopping a camera', rows);
});
