import { expect, test } from 'vitest';
import { displayName } from './displayName';

const claims = {
  given_name: 'Ada',
  family_name: 'King',
  name: 'Countess',
  preferred_username: 'ada',
  email: 'a@x.org',
};

test.each([
  [{ firstName: ' Grace ', lastName: 'Hopper' }, claims, 'Grace Hopper'],
  [{ firstName: 'Grace' }, claims, 'Grace King'],
  [null, claims, 'Ada King'],
  [{ firstName: ' ', lastName: ' ' }, claims, 'Countess'],
  [null, { email: 'a@x.org' }, 'a@x.org'],
  [null, null, ''],
])('%j with %j is %s', (profile, user, name) => {
  expect(displayName(profile, user)).toBe(name);
});
