import { expect, test } from 'vitest';
import { menuItems, tooltip } from '../main/tray-model';
import { readRelayStatus } from './read-relay-status';
import { relayView } from './relay-view';

const camera = { id: 'c1', name: 'Nursery', state: 'sharing' };

test.each<[unknown, object | undefined]>([
  [null, undefined],
  ['sharing', undefined],
  [[], undefined],
  [{}, { state: 'error', cameras: [], signedIn: false }],
  [{ state: 'sharing', cameras: null }, { cameras: [] }],
  [{ state: 'sharing', cameras: [null, 5, {}, camera] }, { cameras: [camera] }],
  [
    { state: 'idle', version: 5, user: 'ann', pausedUntil: 7 },
    { version: undefined, user: null, pausedUntil: null },
  ],
  [
    { state: 'sharing', power: { warnings: [null, { code: 'on-battery' }, {}], lastSleep: 'long' } },
    { power: { warnings: [{ code: 'on-battery' }], lastSleep: null } },
  ],
  [{ state: 'sharing', power: { warnings: 'many' }, debugLogging: true }, { power: { warnings: [] } }],
  [
    { state: 'new-state', cameras: [{ ...camera, state: 'new-state', viewers: 'two' }], more: 1 },
    { state: 'new-state', cameras: [{ state: 'new-state', viewers: undefined }], more: 1 },
  ],
])('%j is read as %j, and can be shown', (value, expected) => {
  const status = readRelayStatus(value);
  if (expected) expect(status).toMatchObject(expected);
  else expect(status).toBeUndefined();
  expect(tooltip(status)).toContain('Radadaz Ozoraro');
  expect(menuItems(status).length).toBeGreaterThan(3);
  expect(relayView(status).title).not.toBe('');
});
