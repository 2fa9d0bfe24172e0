// How fast the window shows and can be used, what it loads for that, and what it holds afterwards.
import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { PUBLIC_ADDRESSES } from '../../test/support/build';
import { WINDOW } from '../../test/support/desktop';
import { startWorld, type World } from '../../test/support/world';
import { measureMemory } from './processes';
import { best, kilobytes, median, megabytes, milliseconds, printTable, ratio } from './report';

const RUNS = 20;
const IDLE_MS = 10_000;
/** What no page can do without: a colour and a letter, since the browser reports no paint for less. */
const EMPTY_PAGE = '<!doctype html><title>Empty</title><body style="background: #2e063d; color: #fff">.</body>';

let world: World;
let page: Page;

beforeAll(async () => {
  world = await startWorld();
  await writeFile(join(world.folder, 'renderer/empty.html'), EMPTY_PAGE);
  // The file takes the system browser's place. It is asked for once: from then on the page waits with its buttons.
  const computer = await world.startComputer({ env: { DM_E2E_EXTERNAL_LOG: '/dev/null' } });
  page = await computer.page(WINDOW);
  await page.locator('.sign-in-shield').waitFor();
});
afterAll(() => world?.close());

/** Loads a page in the window, always after the same one. */
async function open(path: string): Promise<{ paint: number; content: number }> {
  await page.goto(new URL('/empty.html', page.url()).href);
  await setTimeout(200);
  await page.goto(new URL(path, page.url()).href);
  const paints = await page.waitForFunction(() => {
    const [paint, content] = ['first-paint', 'first-contentful-paint'].map(
      (name) => performance.getEntriesByName(name)[0]?.startTime,
    );
    return paint !== undefined && content !== undefined && { paint, content };
  });
  return paints.jsonValue() as Promise<{ paint: number; content: number }>;
}

/** Settles with the time since the page was asked for. */
async function untilUsable(): Promise<number> {
  const time = await page.waitForFunction(() => {
    const button = document.querySelector('#sign-in-button')?.getBoundingClientRect();
    const hit = button && document.elementFromPoint(button.x + button.width / 2, button.y + button.height / 2);
    return hit?.closest('#sign-in-button') && performance.now();
  });
  return Number(await time.jsonValue());
}

test('the start of the window', async () => {
  const times = { empty: [] as number[], emptyContent: [] as number[], paint: [] as number[], content: [] as number[] };
  const usable: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const empty = await open('/empty.html');
    times.empty.push(empty.paint);
    times.emptyContent.push(empty.content);
    const window = await open('/');
    times.paint.push(window.paint);
    times.content.push(window.content);
    usable.push(await untilUsable());
  }
  const row = (name: string, reference: number[], values: number[]) => [
    name,
    ...[best, median].flatMap((pick) => [
      milliseconds(pick(reference)),
      milliseconds(pick(values)),
      ratio(pick(values), pick(reference)),
    ]),
  ];
  printTable(`The window against an empty page, ${RUNS} runs each`, [
    ['', 'empty', 'window', 'best run', 'empty', 'window', 'median'],
    row('first paint', times.empty, times.paint),
    row('first content', times.emptyContent, times.content),
    ['sign-in page usable', '', milliseconds(best(usable)), '', '', milliseconds(median(usable)), ''],
  ]);
});

test('what the first page loads', async () => {
  await open('/');
  await untilUsable();
  const files = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .map(({ name }) => new URL(name))
      .filter(({ origin, pathname }) => origin === location.origin && pathname.startsWith('/assets/'))
      .map(({ pathname }) => pathname.slice(1)),
  );
  const { stdout } = await promisify(execFile)(process.execPath, ['dev/bench/libraries.mjs', ...new Set(files)], {
    env: { ...process.env, ...PUBLIC_ADDRESSES, NODE_ENV: 'production' }, // with others its files get other names
  });
  const sizes = Object.entries(JSON.parse(stdout) as Record<string, number>).sort(([, a], [, b]) => b - a);
  const whole = sizes.reduce((sum, [, size]) => sum + size, 0);
  printTable(
    'Loaded until then, compressed',
    [...sizes, ['all', whole] as const].map(([name, size]) => [name, kilobytes(size)]),
  );
});

test('idle memory', async () => {
  world.services.set({ signIn: 'at once' });
  const computer = await world.startComputer();
  const monitor = await computer.page(/#!\/monitor/);
  await setTimeout(IDLE_MS);
  const { heap, process } = await measureMemory(monitor);
  printTable(`Memory of the window, signed in and ${IDLE_MS / 1000} s idle`, [
    ['script', megabytes(heap)],
    ['whole process', megabytes(process)],
  ]);
});
