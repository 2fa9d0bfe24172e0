import { afterAll, beforeEach } from 'vitest';

/**
 * Starts what the tests of a file share, and starts it anew after each try that has failed: the next one finds nothing
 * of what that has left. So a start that fails has another try as well.
 */
export function keepStarted(start: () => Promise<unknown>, end: () => unknown): void {
  let isSound = false;
  beforeEach(async ({ onTestFailed }) => {
    onTestFailed(() => {
      isSound = false;
    });
    if (isSound) return;
    await end();
    await start();
    isSound = true;
  });
  afterAll(async () => {
    await end();
  });
}
