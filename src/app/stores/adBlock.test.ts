import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { isStreamAllowed } from './adBlock';
import { useAuthStore } from './auth';
import { useUserActionStore } from './userAction';

beforeEach(() => {
  setActivePinia(createPinia());
  useAuthStore().token = 'token';
});

test.each([
  [true, { blocked: true, conclusive: true }, true],
  [false, { blocked: false, conclusive: true }, true],
  [false, { blocked: true, conclusive: true }, false],
  // Without the service, nobody can tell; a blocked ad network must not look like a lost connection either.
  [false, { blocked: false, conclusive: false }, false],
])('paid: %s, %j: may stream: %s', async (isActive, verdict, allowed) => {
  useUserActionStore().subscription = { isActive };
  const detect = vi.fn(async () => verdict);
  expect(await isStreamAllowed(detect)).toBe(allowed);
  expect(detect).toHaveBeenCalledTimes(isActive ? 0 : 1);
});
