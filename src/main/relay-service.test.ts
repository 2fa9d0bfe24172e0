import { afterEach, expect, test, vi } from 'vitest';
import { playDesktop } from '../../test/stand-ins/fake-shell';
import { IpcError } from '../shared/ipc-client';
import type { RelayStatus } from '../shared/relay-status';
import type { ServiceControl } from './service-control';

let desktop: ReturnType<typeof playDesktop>;
afterEach(() => desktop.clean());

function start(changes: Partial<ServiceControl> = {}) {
  const reset = vi.fn(async () => {});
  const serviceControl: ServiceControl = {
    kind: 'windows-service',
    isInstalled: () => true,
    install: async () => {},
    uninstall: async () => {},
    reset,
    ...changes,
  };
  desktop = playDesktop({ serviceControl });
  desktop.controller.start({ hidden: true });
  return { reset };
}
const report = (version: string) => {
  const status: RelayStatus = { state: 'idle', signedIn: true, paused: false, cameras: [], version };
  desktop.relay.emit('status', status);
};
const restarts = () => desktop.relay.calls.filter(([method]) => method === 'restartForUpdate').length;

test('an older service is asked once for each of its versions to restart', () => {
  start();
  desktop.relay.answers.restartForUpdate = { result: 'deferred' };
  const counts = ['0.2.20', '0.2.20', '0.2.23', '0.2.24', '0.2.20', '0.2.19'].map((version) => {
    report(version);
    return restarts();
  });
  expect(counts).toEqual([1, 1, 1, 1, 2, 3]);
  expect(desktop.relay.calls[0]).toEqual(['restartForUpdate', { version: '0.2.23' }]);
});

test.each([
  [{ result: 'restarting' }, 0],
  [{ result: 'deferred' }, 0],
  ['deferred', 0],
  [{}, 1],
  [undefined, 1],
  [new Error('Unknown method'), 1],
])('after the answer %o the service is reset %i times', async (answer, resets) => {
  const { reset } = start();
  desktop.relay.answers.restartForUpdate = answer;
  report('0.2.20');
  await new Promise(setImmediate);
  expect(reset).toHaveBeenCalledTimes(resets);
});

test('the menu is drawn again when the system has told whether the service is installed', async () => {
  start({ isInstalled: async () => true });
  const labels = () => desktop.menu.map(({ label }) => label);
  expect(labels()).toContain('Install the relay service…');
  await new Promise(setImmediate);
  expect(labels()).not.toContain('Install the relay service…');
});

test('a Windows user who may not read the key of the service is offered to install it as well', () => {
  start();
  const labels = () => desktop.menu.map(({ label }) => label);
  for (const [code, offered] of [
    ['not-running', false],
    ['no-key', true],
  ] as const) {
    const lastError = new IpcError(code, '');
    Object.assign(desktop.relay, { lastError }).emit('unavailable', lastError);
    expect(labels().includes('Install the relay service…'), code).toBe(offered);
  }
});

test('a new service is connected to at once, and a removed one is forgotten', async () => {
  start();
  await desktop.controller.installService();
  expect(desktop.relay.life).toEqual(['start', 'stop', 'start']);
  report('0.2.23');
  expect(await desktop.controller.uninstallService()).toBe(true);
  expect(desktop.controller.status).toBeNull();
});

test('a double click installs once, and a later one again', async () => {
  let end = () => {};
  const install = vi.fn(
    () =>
      new Promise<void>((resolve) => {
        end = resolve;
      }),
  );
  start({ install });
  const clicks = [desktop.controller.installService(), desktop.controller.installService()];
  end();
  await Promise.all(clicks);
  expect(install).toHaveBeenCalledOnce();
  expect(desktop.relay.life).toEqual(['start', 'stop', 'start']);
  void desktop.controller.installService();
  expect(install).toHaveBeenCalledTimes(2);
  end();
});

test('a failed installation changes nothing, and the caller hears of it', async () => {
  const refused = Object.assign(new Error('cancelled?'), { i18nKey: 'errors.serviceNotInstalled' });
  start({ isInstalled: () => false, install: () => Promise.reject(refused) });
  desktop.choose('Install the relay service…');
  await expect.poll(() => desktop.boxes).toHaveLength(1);
  expect(desktop.boxes[0]?.detail).toContain('was not installed');
  expect(desktop.relay.life).toEqual(['start']);
});
