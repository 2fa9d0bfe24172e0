import { beforeEach, expect, test, vi } from 'vitest';
import { createPageData, signOutForeignRelay } from './pageData';

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

test("starts each page's data once, until the pages are forgotten", async () => {
  const ends: (() => void)[] = [];
  const started: string[] = [];
  const { initializeData, initialized } = createPageData((page) => {
    started.push(page);
    return new Promise((resolve) => ends.push(resolve));
  });
  const first = initializeData('monitor');
  expect(initializeData('monitor')).toBe(first);
  void initializeData('cameras');
  initialized.clear(); // the sign-in page has gone while the monitor's data still loads
  expect(initializeData('monitor')).toBe(first);
  for (const end of ends) end();
  await first;
  await initializeData('monitor');
  await initializeData('');
  expect(started).toEqual(['monitor', 'cameras']);

  initialized.clear();
  void initializeData('monitor');
  expect(started).toEqual(['monitor', 'cameras', 'monitor']);
});

test('a data start that has failed is not repeated by itself', async () => {
  const start = vi.fn().mockRejectedValue(new Error('refused'));
  const { initializeData } = createPageData(start);
  await expect(initializeData('monitor')).rejects.toThrow('refused');
  await initializeData('monitor');
  expect(start).toHaveBeenCalledOnce();
});

test.each([
  ['another user', { signedIn: true, user: { userid: 'u2' } }, ['signOut']],
  ['the same user', { signedIn: true, user: { userid: 'u1' } }, []],
  ['nobody', { signedIn: false, user: { userid: 'u2' } }, []],
  ['somebody unknown', { signedIn: true, user: null }, []],
  ['no status', null, []],
])('the relay service is signed in as %s', async (_name, status, expected) => {
  const calls: string[] = [];
  const relay = { status: async () => status, call: async (method: string) => void calls.push(method) };
  await signOutForeignRelay({ userid: 'u1', sub: 's1' }, relay as never);
  expect(calls).toEqual(expected);
});
