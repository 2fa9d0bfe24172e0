/*
 * Checks the order of version pairs in both directions, and that isNewer agrees with it.
 */
import { expect, test } from 'vitest';
import { compareVersions, isNewer } from './version';

test.each([
  ['0.2.23', '0.2.9', 1],
  ['1.0.0', '0.99.99', 1],
  ['0.3.0-beta.1', '0.3.0', -1],
  ['0.3.0-beta.2', '0.3.0-beta.10', -1],
  ['0.3.0-beta', '0.3.0-beta.1', -1],
  ['0.3.0-rc.1', '0.3.0-beta.2', 1],
  [' v1.2.3\n', '1.2.3+build.7', 0],
  ['1.2', '1.2.3', undefined],
  ['1.2.3', 'latest', undefined],
])('%j against %j: %j', (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
  // The `&&` passes 0 and undefined through, as negating them would give -0 and NaN, which toBe
  // tells apart.
  expect(compareVersions(b, a)).toBe(order && -order);
  expect(isNewer(a, b)).toBe(order === 1);
});
