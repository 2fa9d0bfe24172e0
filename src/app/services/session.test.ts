import { beforeEach, expect, test, vi } from 'vitest';
import { clearStoredTokens, logoutOnce, logoutStep, setLogoutSequence } from './session';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
});

test('a sign-out goes on after steps that fail or never end', async () => {
  const steps = [() => Promise.reject(new Error('no')), () => new Promise(() => {})];
  const ended = Promise.all(steps.map((step) => logoutStep('step', step)));
  await vi.advanceTimersByTimeAsync(20_000);
  await ended;
  expect(console.debug).toHaveBeenCalledTimes(2);
});

test('everyone who asks while a sign-out runs gets that one, the sign-out itself included', async () => {
  let runs = 0;
  setLogoutSequence(async () => {
    runs += 1;
    logoutOnce().catch(() => {}); // as the pages do when they hear of it
    if (runs === 1) throw new Error('The first one fails');
  });
  const first = logoutOnce();
  expect(logoutOnce()).toBe(first);
  expect(runs).toBe(0); // the caller's own work comes first
  await expect(first).rejects.toThrow('The first one fails');
  expect(runs).toBe(1);
  await logoutOnce();
  expect(runs).toBe(2);
});

test('a token that cannot be deleted does not keep the others', async () => {
  const stored = new Set(['accessToken', 'refreshToken', 'idToken', 'other']);
  const remove = async (key: string) => {
    if (key === 'accessToken') throw new Error('The disk is full');
    stored.delete(key);
  };
  vi.stubGlobal('dormeloDesktop', { secureStorage: { remove } });
  expect(await clearStoredTokens()).toBe('The disk is full');
  expect([...stored]).toEqual(['accessToken', 'other']);
});
