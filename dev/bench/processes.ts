import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';

const BUSY_MS = 300;
const TICKS_PER_SECOND = 100;

const read = (path: string): string => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return ''; // it has ended
  }
};

/** The command line of a process, with blanks between its words. */
export const commandOf = (id: number): string => read(`/proc/${id}/cmdline`).replaceAll('\0', ' ');

/** The process and all that it has started, directly or not. */
export function processesBelow(root: number): number[] {
  const children = new Map<number, number[]>();
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    // The name before the fields may hold anything, also brackets.
    const parent = Number(read(`/proc/${id}/stat`).split(') ').at(-1)?.split(' ')[1]);
    children.set(parent, [...(children.get(parent) ?? []), Number(id)]);
  }
  const found = [root];
  for (const id of found) found.push(...(children.get(id) ?? []));
  return found;
}

/** How busy an app is: its share of one processor, and how often in a second it wakes one. */
export interface Load {
  share: number;
  wakeups: number;
}

/** Seconds of processor time since the process began, and how often its threads have gone to sleep. */
function workOf(id: number) {
  const fields = read(`/proc/${id}/stat`).split(') ').at(-1)?.split(' ') ?? [];
  const sleeps = readdirSync(`/proc/${id}/task`).map((thread) =>
    Number(/^voluntary_ctxt_switches:\s+(\d+)/m.exec(read(`/proc/${id}/task/${thread}/status`))?.[1] ?? 0),
  );
  return {
    seconds: (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND,
    wakeups: sleeps.reduce((sum, count) => sum + count, 0),
  };
}

/** Of the app with this main process. Of its pages, only the one in `pageProcess` counts. */
export async function measureLoad(root: number, pageProcess: number, ms: number): Promise<Load> {
  const ids = processesBelow(root).filter((id) => id === pageProcess || !commandOf(id).includes('--type=renderer'));
  const before = ids.map(workOf);
  const start = performance.now();
  await setTimeout(ms);
  const after = ids.map(workOf);
  const perSecond = (of: 'seconds' | 'wakeups') =>
    after.reduce((sum, work, index) => sum + work[of] - (before[index]?.[of] ?? 0), 0) /
    ((performance.now() - start) / 1_000);
  return { share: perSecond('seconds'), wakeups: perSecond('wakeups') };
}

/** Finds the process that runs the page: the one that is busy when the page is. */
export async function findPageProcess(page: Page): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  if (!session) throw new Error('The page has no browser.');
  const before = await processorTimes(session);
  await page.evaluate((duration) => {
    const end = performance.now() + duration;
    while (performance.now() < end);
  }, BUSY_MS);
  const after = await processorTimes(session);
  await session.detach();
  const spent = (id: number) => (after.get(id) ?? 0) - (before.get(id) ?? 0);
  return [...after.keys()].reduce((busiest, id) => (spent(id) > spent(busiest) ? id : busiest));
}

/** Seconds of processor time by process, for all of the browser. */
export async function processorTimes(session: CDPSession): Promise<Map<number, number>> {
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  return new Map(processInfo.map(({ id, cpuTime }) => [id, cpuTime]));
}

/** Bytes that the page's script holds after its garbage is collected, and those of its whole process. */
export async function measureMemory(page: Page): Promise<{ heap: number; process: number }> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  // What processes share counts in part for each.
  const memory = read(`/proc/${await findPageProcess(page)}/smaps_rollup`);
  return { heap: usedSize, process: Number(/^Pss: +(\d+)/m.exec(memory)?.[1]) * 1024 };
}
