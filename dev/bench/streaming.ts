// What watching a camera costs above what the browser itself needs for it.
import { readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { startWorld, type World } from '../../test/support/world';
import { CRIB } from '../services';
import { measureMemory, processorTimes } from './processes';
import { best, median, megabytes, milliseconds, printTable, ratio } from './report';
import { connectBarePair, playBareVideo, stopWatching, watchOnce } from './viewer-page';

const STARTS = 20;
const ROUNDS = 5;
const MEASURED_MS = 6_000;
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

/** Seconds of processor time that the whole browser spends in a second. */
async function measureLoad(): Promise<number> {
  const spent = async () => [...(await processorTimes(processes)).values()].reduce((sum, time) => sum + time, 0);
  const [before, start] = [await spent(), performance.now()];
  await setTimeout(MEASURED_MS);
  return ((await spent()) - before) / ((performance.now() - start) / 1_000);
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
    await setTimeout(2_000);
    loads.monitor.push(await measureLoad());
    await page.evaluate(watchOnce, CRIB);
    await setTimeout(2_000);
    loads.tile.push(await measureLoad());
    const size = await page.locator('.camera-tile video').evaluate(({ clientWidth: width, clientHeight: height }) => ({
      width,
      height,
    }));

    await page.goto(`${href}empty.html`);
    await setTimeout(2_000);
    loads.emptyPage.push(await measureLoad());
    await page.evaluate(client);
    await page.evaluate(playBareVideo, {
      url: world.services.addresses.apiBase.replace('http', 'ws'),
      token: await world.services.issueToken(),
      camera: CRIB,
      size,
    });
    await setTimeout(2_000);
    loads.bareVideo.push(await measureLoad());
  }
  const share = (value: number) => `${(value * 100).toFixed(1)} %`;
  const row = (name: string, pick: (values: number[]) => number) => {
    const bare = pick(loads.bareVideo) - pick(loads.emptyPage);
    const tile = pick(loads.tile) - pick(loads.monitor);
    return [name, share(bare), share(tile), ratio(tile, bare)];
  };
  printTable(`Processor time of the whole browser for one camera, ${ROUNDS} runs each; without it subtracted`, [
    ['', 'bare video element', 'tile', ''],
    row('best run', best),
    row('median', median),
  ]);
  await page.goto(href);
});

test('the memory after many starts and stops', async () => {
  const rows = [['starts', 'script', 'whole process']];
  for (let cycle = 0; cycle <= CYCLES; cycle += 1) {
    if (cycle % (CYCLES / 4) === 0) {
      const { heap, process } = await measureMemory(page);
      rows.push([String(cycle), megabytes(heap), megabytes(process)]);
    }
    await page.evaluate(watchOnce, CRIB);
    await page.evaluate(stopWatching);
  }
  printTable('Memory of the window after starting and stopping a camera', rows);
});
