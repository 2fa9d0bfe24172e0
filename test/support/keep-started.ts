import { afterAll, beforeEach } from 'vitest';

const MAX_STARTS = 3;

/**
 * Starts what the tests of a file share, and starts it anew after each try that has failed: the next one finds nothing
 * of what that has left. So a start that fails has another try as well.
 */
export function keepStarted(start: () => Promise<unknown>, end: () => unknown): void {
  let isSound = false;
  /** Since the last that has worked. */
  let starts = 0;
  beforeEach(async ({ onTestFailed }) => {
    onTestFailed(() => {
      isSound = false;
    });
    if (isSound) return;
    if (starts === MAX_STARTS) throw new Error('The start has failed too often to be tried for each test.');
    starts += 1;
    await end();
    await start();
    starts = 0;
    isSound = true;
  });
  afterAll(async () => {
    await end();
  });
}
