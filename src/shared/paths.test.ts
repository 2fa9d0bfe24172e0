import { resolve } from 'node:path';
import { describe, expect, it } from 'vitest';
import { PIPE_NAME, relayPaths } from './paths';

const home = resolve('/home/ann');

describe('relayPaths', () => {
  it.each([
    {
      title: 'macOS, where the user scope changes nothing',
      platform: 'darwin' as const,
      env: { DM_RELAY_SCOPE: 'user', DM_HOME_DIR: '' },
      paths: {
        vaultKey: '/home/ann/Library/Application Support/Radadaz Ozoraro/relay/vault.key',
        socket: '/home/ann/Library/Application Support/Radadaz Ozoraro/relay/relay.sock',
        logFile: '/home/ann/Library/Logs/Radadaz Ozoraro/relay.log',
      },
    },
    {
      title: 'a folder of its own on macOS',
      platform: 'darwin' as const,
      env: { DM_HOME_DIR: '/tmp/run' },
      paths: { dir: '/tmp/run', logs: '/tmp/run/logs', socket: '/tmp/run/relay.sock' },
    },
    {
      title: 'the Windows service',
      platform: 'win32' as const,
      env: { ProgramData: '/data' },
      paths: {
        key: '/data/Radadaz Ozoraro/relay/ipc.key',
        logs: '/data/Radadaz Ozoraro/logs',
        socket: PIPE_NAME,
      },
    },
    {
      title: 'a folder of its own on Windows, which outdoes the user scope',
      platform: 'win32' as const,
      env: { DM_HOME_DIR: '/tmp/run', DM_RELAY_SCOPE: 'user' },
      paths: { dir: '/tmp/run', logs: '/tmp/run/logs', socket: `${PIPE_NAME}-2f746d702f72756e` },
    },
    {
      title: 'Linux',
      platform: 'linux' as const,
      env: {},
      paths: {
        state: '/home/ann/.local/state/dormelo-desktop/relay/state.json',
        logs: '/home/ann/.local/state/dormelo-desktop/relay/logs',
      },
    },
  ])('$title', ({ platform, env, paths }) => {
    expect(relayPaths({ platform, env, home })).toMatchObject(paths);
  });

  it('gives each Windows user a pipe, whatever the case of the folder', () => {
    const socket = (folder: string) =>
      relayPaths({ platform: 'win32', env: { DM_RELAY_SCOPE: 'user', LOCALAPPDATA: folder }, home }).socket;
    expect(socket('/Users/Ann')).toMatch(/^\\\\\.\\pipe\\dormelo-desktop-relay-user-[0-9a-f]{16}$/);
    expect(socket('/Users/Ann')).toBe(socket('/users/ANN'));
    expect(socket('/Users/Ann')).not.toBe(socket('/Users/Bob'));
  });
});
