import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { checkSyntax, scriptsIn } from '../../../test/stand-ins/powershell-syntax';
import type { Run, RunResult } from '../run';
import { dpapiKeyProvider, fileKeyProvider, keychainKeyProvider, keyProviderFor } from './key-providers';

let folder: string;
let vaultKey: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'keys-'));
  vaultKey = join(folder, 'vault.key');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const answer = (code: number, stdout = '', stderr = ''): RunResult => ({ code, stdout, stderr });

it('chooses the provider by platform or by name', () => {
  const paths = { vaultKey };
  const kind = (platform: NodeJS.Platform, store: string) => keyProviderFor({ platform, store, paths }).kind;
  expect([kind('darwin', ''), kind('win32', ''), kind('linux', ''), kind('darwin', 'memory')]).toEqual([
    'keychain',
    'dpapi',
    'file',
    'memory',
  ]);
  expect(() => kind('linux', 'cloud')).toThrow('Unknown DM_SECRET_STORE cloud');
});

it.each([undefined, '', Buffer.alloc(16).toString('base64')])('makes a key file in place of %j', async (text) => {
  if (text !== undefined) writeFileSync(vaultKey, text, { mode: 0o644 });
  const key = await fileKeyProvider(vaultKey).getKey();
  expect(key).toHaveLength(32);
  expect(await fileKeyProvider(vaultKey).getKey()).toEqual(key);
  expect(statSync(vaultKey).mode & 0o777).toBe(0o600);
  expect(readdirSync(folder)).toEqual(['vault.key']);
});

describe('the keychain', () => {
  /** Plays the keychain tool with one item. */
  function keychain() {
    const commandLines: string[] = [];
    let item: string | undefined;
    const exec: Run = async (command, args, { input = '' } = {}) => {
      commandLines.push([command, ...args].join(' '));
      if (args[0] === '-i') {
        item =
          /^add-generic-password -U -s app\.dormelo\.desktop\.relay -a vault-key -l "Radadaz Ozoraro relay" -w (\S+) "\/k\.keychain"\n$/.exec(
            input,
          )?.[1];
        return answer(0);
      }
      return item ? answer(0, `${item}\n`) : answer(44, '', 'not found');
    };
    return { exec, commandLines };
  }

  it('keeps a new key, which no command line shows', async () => {
    const { exec, commandLines } = keychain();
    const provider = keychainKeyProvider({ exec, keychain: '/k.keychain' });
    const key = await provider.getKey();
    expect(await provider.getKey()).toEqual(key);
    const lookup = '/usr/bin/security find-generic-password -s app.dormelo.desktop.relay -a vault-key -w /k.keychain';
    expect(commandLines).toEqual([lookup, '/usr/bin/security -i', lookup]);
  });

  it.each([
    { lookup: answer(51, '', ' locked\n'), message: 'Keychain lookup failed (exit 51: locked)', calls: 1 },
    { lookup: answer(44), message: 'Keychain refused the relay key (Error: no)', calls: 2 },
  ])('fails with "$message"', async ({ lookup, message, calls }) => {
    const results = [lookup, answer(0, '', 'Error: no')];
    let called = 0;
    const exec: Run = async () => results[called++] ?? answer(1);
    await expect(keychainKeyProvider({ exec }).getKey()).rejects.toThrow(message);
    expect(called).toBe(calls);
  });
});

describe('DPAPI', () => {
  /** Plays the script: protecting turns the bytes around. */
  const exec: Run = async (command, args, { input = '' } = {}) => {
    await checkSyntax(args);
    const [script] = scriptsIn(args);
    expect([command, ...args.slice(0, -1)]).toEqual([
      String.raw`C:\Windows\System32\WindowsPowerShell\v1.0\powershell.exe`,
      '-NoProfile',
      '-NonInteractive',
      '-EncodedCommand',
    ]);
    expect(script).toContain('[Security.Cryptography.ProtectedData]::Protect($data, $entropy, $scope)');
    const [mode, data = ''] = input.split('\n');
    expect(mode).toMatch(/^(un)?protect$/);
    return answer(0, Buffer.from(data, 'base64').reverse().toString('base64'));
  };

  it('keeps the protected key in its file', async () => {
    const key = await dpapiKeyProvider({ file: vaultKey, exec }).getKey();
    expect(await dpapiKeyProvider({ file: vaultKey, exec }).getKey()).toEqual(key);
    expect(Buffer.from(readFileSync(vaultKey, 'utf8'), 'base64').reverse()).toEqual(key);
  });

  it('makes no new key when the old one cannot be read', async () => {
    writeFileSync(vaultKey, 'c29tZXRoaW5n');
    const provider = dpapiKeyProvider({ file: vaultKey, exec: async () => answer(1) });
    await expect(provider.getKey()).rejects.toThrow('DPAPI unprotect failed');
    expect(readFileSync(vaultKey, 'utf8')).toBe('c29tZXRoaW5n');
  });
});
