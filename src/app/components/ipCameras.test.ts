import { expect, test } from 'vitest';
import type { RelayCameraState, RelayStatus } from '../../shared/relay-status';
import { confirmDeleteIpCamera, ipCameraStatus } from './ipCameras';

const relayWith = (state?: RelayCameraState) =>
  state ? ({ label: 'This PC', cameras: [{ id: 'crib', state }] } as RelayStatus) : null;

test.each([
  ['sharing', { relayOnline: false }, 'SharedHere', true],
  ['sharing', { relayOnline: true }, 'SharedHere', true],
  ['paused', { relayOnline: true }, 'OnlineRelay', true],
  ['paused', { relayLabel: 'Study PC' }, 'PausedHere', false],
  ['login-refused', {}, 'NeedsLoginHere', false],
  ['unreachable', { relayLabel: 'Study PC' }, 'RelayStopped', false],
  ['unreachable', { relayLabel: 'This PC' }, 'NotShared', false],
  ['unreachable', {}, 'NotShared', false],
  [undefined, { relayOnline: true }, 'OnlineRelay', true],
  [undefined, { relayLabel: 'Study PC' }, 'RelayStopped', false],
  [undefined, {}, 'NotShared', false],
] as const)('a camera that is here %s, with %o, shows %s', (state, camera, key, online) =>
  expect(ipCameraStatus({ id: 'crib', ...camera }, relayWith(state))).toEqual({
    key: `cameras.ipStatus${key}`,
    online,
  }),
);

test('a Wi-Fi camera is deleted once the user agrees, and asked about once', async () => {
  const calls: unknown[] = [];
  let answer = (_: boolean) => {};
  let refusal: Error | undefined;
  const camera = { id: 'crib', name: 'Crib', account: 'a1' };
  const options = {
    auth: { token: 'token', user: null },
    cameras: {
      async deleteIpCamera(address: object) {
        calls.push(address);
        if (refusal) throw refusal;
      },
    },
    relay: {
      async call(...call: unknown[]) {
        calls.push(call);
        throw new Error('not running');
      },
    },
    ask: (question: string) => {
      calls.push(question);
      return new Promise<boolean>((resolve) => {
        answer = resolve;
      });
    },
  };
  const first = confirmDeleteIpCamera(camera, options);
  expect(await confirmDeleteIpCamera(camera, options)).toBe(false);
  answer(false);
  expect(await first).toBe(false);

  refusal = new Error('refused');
  const refused = confirmDeleteIpCamera(camera, options);
  answer(true);
  await expect(refused).rejects.toBe(refusal);

  refusal = undefined;
  const last = confirmDeleteIpCamera(camera, options);
  answer(true);
  expect(await last).toBe(true);
  const question = 'Delete Crib? It will be deleted for all family members too.';
  const address = { token: 'token', account: 'a1', cameraId: 'crib' };
  expect(calls).toEqual([question, question, address, question, address, ['cameraDeleted', { camera: 'crib' }]]);
});
