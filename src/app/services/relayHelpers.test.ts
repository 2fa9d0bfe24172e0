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
        if (!accepts) throw new Error('not now');
      },
    },
  }) as unknown as DesktopBridge;

test.each([
  [{ result: 'saved' }, relay('set', true)],
  [{ result: 'refused' }, relay('refused')],
  [{ result: 'error', message: 'not now' }, relay('set')],
  [{ result: 'error', message: 'not now' }, relay(new Error('away'))],
] as const)('a password ends as %o', async (result, bridge) =>
  expect(await saveTapoPassword('crib', 'secret', bridge)).toEqual(result),
);

test('a camera is on the local relay when its status lists it', async () => {
  expect(await isCameraOnLocalRelay('crib', relay('set'))).toBe(true);
  expect(await isCameraOnLocalRelay('cri', relay('set'))).toBe(false);
  expect(await isCameraOnLocalRelay('crib', relay(new Error('away')))).toBe(false);
  expect(await isCameraOnLocalRelay('crib', { relay: {} } as DesktopBridge)).toBe(false);
  expect(await isCameraOnLocalRelay('crib')).toBe(false);
});
