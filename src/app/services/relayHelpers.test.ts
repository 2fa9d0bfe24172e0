import { expect, test } from 'vitest';
import type { DesktopBridge } from '../../shared/bridge';
import { isCameraOnLocalRelay, saveTapoPassword } from './relayHelpers';

const relay = (password: string | Error, accepts = false) =>
  ({
    relay: {
      status: async () => {
        if (password instanceof Error) throw password;
        return { cameras: [{ id: 'crib', tapo: { password } }] };
      },
      call: async () => {
        if (!accepts) throw new Error('refused');
      },
    },
  }) as unknown as DesktopBridge;

test.each([
  ['saved', relay('set', true)],
  ['refused', relay('refused')],
  ['error', relay('set')],
  ['error', relay(new Error('away'))],
] as const)('a password ends as "%s"', async (result, bridge) =>
  expect(await saveTapoPassword('crib', 'secret', bridge)).toBe(result),
);

test('a camera is on the local relay when its status lists it', async () => {
  expect(await isCameraOnLocalRelay('crib', relay('set'))).toBe(true);
  expect(await isCameraOnLocalRelay('cri', relay('set'))).toBe(false);
  expect(await isCameraOnLocalRelay('crib', relay(new Error('away')))).toBe(false);
  expect(await isCameraOnLocalRelay('crib')).toBe(false);
});
