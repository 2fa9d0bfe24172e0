import { chmodSync, chownSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { relayPaths } from '../shared/paths';
import { readRelayKey, relayEndpoint } from './relay-endpoint';

test.each([
  ['the Windows service', 'win32', {}, true],
  ['the Store package', 'win32', { DM_RELAY_SCOPE: 'user' }, false],
  ['a run of its own', 'win32', { DM_HOME_DIR: '/tmp/own' }, false],
  ['macOS', 'darwin', {}, false],
] as const)('for %s the service manager is asked: %s %o %s', (_title, platform, env, isAsked) => {
  const endpoint = relayEndpoint(relayPaths({ platform, env }), { isInstalled: async () => false });
  expect(endpoint.isInstalled !== undefined).toBe(isAsked);
});

const isRoot = process.getuid?.() === 0;

type Case = [title: string, refusal: string | undefined, change: (path: string) => void];
const FOREIGN: Case = ['belongs to somebody else', 'others can write', (path) => chownSync(path, 65_534, 65_534)];

test.each<Case>([
  ['is ours alone', undefined, () => {}],
  ['can be written by a group', 'others can write', (path) => chmodSync(path, 0o770)],
  ['can be written by all', 'others can write', (path) => chmodSync(path, 0o702)],
  ...(isRoot ? [FOREIGN] : []),
])('a key or folder that %s: %s', (_title, refusal, change) => {
  for (const name of ['relay', 'relay/ipc.key']) {
    const folder = mkdtempSync(join(tmpdir(), 'key-'));
    onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
    mkdirSync(join(folder, 'relay'), { mode: 0o700 });
    const file = join(folder, 'relay/ipc.key');
    writeFileSync(file, 'key', { mode: 0o600 });
    change(join(folder, name));
    if (refusal) expect(() => readRelayKey(file)).toThrow(refusal);
    else expect(String(readRelayKey(file))).toBe('key');
  }
});
