// How long a camera takes to its first frame, and what is left of it in memory.
import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { readObjects } from '../../test/support/live-objects';
import { startWorld, type World } from '../../test/support/world';
import { CRIB } from '../services';
import { measureMemory } from './processes';
import { best, median, megabytes, milliseconds, printTable } from './report';
import { connectBarePair, stopWatching, watchOnce } from './viewer-page';

const STARTS = 20;
const CYCLES = 200;

let world: World;
let page: Page;

beforeAll(async () => {
  world = await startWorld({ switches: { signIn: 'at once' } });
  world.services.setRelayOnline(CRIB, true);
  await world.services.startCamera();
  const computer = await world.startComputer();
  page = await computer.page(/#!\/monitor/);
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
