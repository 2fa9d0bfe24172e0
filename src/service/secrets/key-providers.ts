import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { type RelayPaths, relayPaths } from '../../shared/paths';
import { writeFileAtomically } from '../atomic-file';
import { encodeScript } from '../powershell';
import { type Run, run } from '../run';
import { POWERSHELL } from '../windows-programs';

/** Knows where the key lives that encrypts the relay's vault. */
export interface KeyProvider {
  kind: 'keychain' | 'dpapi' | 'file' | 'memory';
  protection: 'macos-keychain' | 'windows-dpapi' | 'file-permissions' | 'memory';
  /** Makes the key on first use. */
  getKey(): Promise<Buffer>;
}

const KEY_BYTES = 32;
const KEYCHAIN_SERVICE = 'app.dormelo.desktop.relay';
const KEYCHAIN_ACCOUNT = 'vault-key';
const KEYCHAIN_LABEL = 'Radadaz Ozoraro relay';
const KEYCHAIN_NOT_FOUND = 44;

/** Must never change: without it, no key that was protected before can be read. */
const DPAPI_ENTROPY = 'dormelo-relay-vault-key-v1';

const DPAPI_SCRIPT = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Security
$mode = [Console]::In.ReadLine()
$data = [Convert]::FromBase64String([Console]::In.ReadLine())
$entropy = [Text.Encoding]::UTF8.GetBytes('${DPAPI_ENTROPY}')
$scope = [Security.Cryptography.DataProtectionScope]::CurrentUser
if ($mode -eq 'protect') {
  $result = [Security.Cryptography.ProtectedData]::Protect($data, $entropy, $scope)
} else {
  $result = [Security.Cryptography.ProtectedData]::Unprotect($data, $entropy, $scope)
}
[Console]::Out.Write([Convert]::ToBase64String($result))
`;

const newKey = (): Buffer => randomBytes(KEY_BYTES);
const decode = (text: string): Buffer => Buffer.from(text.trim(), 'base64');
const detail = (stderr: string): string => stderr.trim().slice(0, 120);

/** The bytes of a key file, none when it is missing. */
function readKeyFile(file: string): Buffer {
  try {
    return decode(readFileSync(file, 'utf8'));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return Buffer.alloc(0);
    throw error;
  }
}

export function fileKeyProvider(file: string): KeyProvider {
  return {
    kind: 'file',
    protection: 'file-permissions',
    async getKey() {
      const stored = readKeyFile(file);
      if (stored.length === KEY_BYTES) return stored;
      const key = newKey();
      writeFileAtomically(file, key.toString('base64'));
      return key;
    },
  };
}

export function keychainKeyProvider(options: { keychain?: string; exec?: Run } = {}): KeyProvider {
  const { keychain, exec = run } = options;

  async function storedKey(): Promise<Buffer | undefined> {
    const item = ['-s', KEYCHAIN_SERVICE, '-a', KEYCHAIN_ACCOUNT, '-w', ...(keychain ? [keychain] : [])];
    const { code, stdout, stderr } = await exec('/usr/bin/security', ['find-generic-password', ...item]);
    if (code === KEYCHAIN_NOT_FOUND) return undefined;
    // A locked keychain may still hold the key; a new one would make the vault unreadable.
    if (code !== 0) throw new Error(`Keychain lookup failed (exit ${code}: ${detail(stderr)})`);
    const key = decode(stdout);
    return key.length === KEY_BYTES ? key : undefined;
  }

  async function store(key: Buffer): Promise<void> {
    const item = `-s ${KEYCHAIN_SERVICE} -a ${KEYCHAIN_ACCOUNT} -l "${KEYCHAIN_LABEL}" -w ${key.toString('base64')}`;
    const input = `add-generic-password -U ${item}${keychain ? ` "${keychain}"` : ''}\n`;
    const { code, stderr } = await exec('/usr/bin/security', ['-i'], { input });
    // The interactive mode can end well although its command failed.
    if (code !== 0 || /error/i.test(stderr)) throw new Error(`Keychain refused the relay key (${detail(stderr)})`);
  }

  return {
    kind: 'keychain',
    protection: 'macos-keychain',
    async getKey() {
      const stored = await storedKey();
      if (stored) return stored;
      const key = newKey();
      await store(key);
      return key;
    },
  };
}

export function dpapiKeyProvider({ file, exec = run }: { file: string; exec?: Run }): KeyProvider {
  async function dpapi(mode: 'protect' | 'unprotect', data: Buffer): Promise<Buffer> {
    const args = ['-NoProfile', '-NonInteractive', '-EncodedCommand', encodeScript(DPAPI_SCRIPT)];
    const input = `${mode}\n${data.toString('base64')}\n`;
    const { code, stdout } = await exec(POWERSHELL, args, { input });
    if (code !== 0) throw new Error(`DPAPI ${mode} failed`);
    return decode(stdout);
  }

  return {
    kind: 'dpapi',
    protection: 'windows-dpapi',
    async getKey() {
      const stored = readKeyFile(file);
      if (stored.length > 0) {
        const key = await dpapi('unprotect', stored);
        if (key.length === KEY_BYTES) return key;
      }
      const key = newKey();
      writeFileAtomically(file, (await dpapi('protect', key)).toString('base64'));
      return key;
    },
  };
}

/** For test runs: nothing survives the process. */
export function memoryKeyProvider(key: Buffer = newKey()): KeyProvider {
  return { kind: 'memory', protection: 'memory', getKey: async () => key };
}

export interface KeyProviderOptions {
  platform?: NodeJS.Platform;
  /** The kind of provider, by default what suits the platform. */
  store?: string;
  paths?: Pick<RelayPaths, 'vaultKey'>;
  exec?: Run;
}

export function keyProviderFor(options: KeyProviderOptions = {}): KeyProvider {
  const { platform = process.platform, store = process.env.DM_SECRET_STORE, exec } = options;
  const { vaultKey } = options.paths ?? relayPaths({ platform });
  const usual = platform === 'darwin' ? 'keychain' : platform === 'win32' ? 'dpapi' : 'file';
  switch (store || usual) {
    case 'keychain':
      return keychainKeyProvider({ exec });
    case 'dpapi':
      return dpapiKeyProvider({ file: vaultKey, exec });
    case 'file':
      return fileKeyProvider(vaultKey);
    case 'memory':
      return memoryKeyProvider();
    default:
      throw new Error(`Unknown DM_SECRET_STORE ${store}`);
  }
}
