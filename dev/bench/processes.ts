import { readFile } from 'node:fs/promises';
import type { CDPSession, Page } from 'playwright-core';

const BUSY_MS = 300;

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
  const memory = await readFile(`/proc/${await findPageProcess(page)}/smaps_rollup`, 'utf8');
  return { heap: usedSize, process: Number(/^Pss: +(\d+)/m.exec(memory)?.[1]) * 1024 };
}
