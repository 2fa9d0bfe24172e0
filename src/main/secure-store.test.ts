import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SecureStore, type StringCrypto } from './secure-store';

const crypto: StringCrypto = {
  isEncryptionAvailable: () => available,
  encryptString: (text) => Buffer.from(text).reverse(),
  decryptString: (bytes) => Buffer.from(bytes).reverse().toString(),
};
let folder: string;
let file: string;
let available: boolean;
let store: SecureStore;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'secure-'));
  file = join(folder, 'app', 'secure-store.json');
  available = true;
  store = new SecureStore(file, crypto);
});
afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
});

function damage(text: string) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}

it('keeps encrypted items in a private file', async () => {
  expect(store.keys()).toEqual([]);
  store.set('accessToken', 'secret');
  store.set('__proto__', '5');
  await store.remove('idToken');
  expect(store.keys()).toEqual(['accessToken', '__proto__']);
  expect(store.get('accessToken')).toBe('secret');
  expect(store.get('__proto__')).toBe('5');
  expect(() => store.get('toString')).toThrow(
    expect.objectContaining({ code: 'not-found', message: 'Item with given key does not exist' }),
  );
  expect(readFileSync(file, 'utf8')).toBe('{"accessToken":"dGVyY2Vz","__proto__":"NQ=="}');
  expect([file, dirname(file)].map((path) => statSync(path).mode & 0o777)).toEqual([0o600, 0o700]);

  await store.remove('accessToken');
  expect(store.keys()).toEqual(['__proto__']);
});

it('lists and empties without encryption, but neither reads nor stores', async () => {
  store.set('idToken', 'x');
  available = false;
  const unavailable = expect.objectContaining({ code: 'unavailable', i18nKey: 'errors.keychain' });
  expect(() => store.get('idToken')).toThrow(unavailable);
  expect(() => store.set('idToken', 'y')).toThrow(unavailable);
  expect(store.keys()).toEqual(['idToken']);
  await store.clear();
  expect(store.keys()).toEqual([]);
});

it.each(['[]', 'null', '42'])('takes %s as empty until the next write', (text) => {
  damage(text);
  expect(store.keys()).toEqual([]);
  expect(readFileSync(file, 'utf8')).toBe(text);
  store.set('idToken', 'x');
  expect(readdirSync(dirname(file))).toEqual(['secure-store.json']);
  expect(store.get('idToken')).toBe('x');
});

it('moves a damaged file aside', () => {
  damage('{"accessToken":"dGV');
  expect(store.keys()).toEqual([]);
  const [name = '', ...others] = readdirSync(dirname(file));
  expect(others).toEqual([]);
  expect(name).toMatch(/^secure-store\.json\.unreadable-\d{13}$/);
  expect(readFileSync(join(dirname(file), name), 'utf8')).toBe('{"accessToken":"dGV');
});

it('keeps no copy of a damaged file that is to be emptied', async () => {
  damage('{"accessToken":"dGV');
  await store.clear();
  expect(readdirSync(dirname(file))).toEqual(['secure-store.json']);
  expect(readFileSync(file, 'utf8')).toBe('{}');
});

it('never replaces a file that it cannot read at the moment, and saves what is new later', () => {
  vi.useFakeTimers();
  mkdirSync(file, { recursive: true }); // fails to be read for everyone, root too
  const unreadable = expect.objectContaining({ code: 'EISDIR' });
  expect(() => store.get('a')).toThrow(unreadable);
  expect(() => store.keys()).toThrow(unreadable);
  store.set('b', 'new');
  expect(store.get('b')).toBe('new');
  expect(readdirSync(dirname(file))).toEqual(['secure-store.json']);

  rmSync(file, { recursive: true });
  damage(JSON.stringify({ a: Buffer.from('dlo').toString('base64') }));
  vi.advanceTimersByTime(30_000);
  const next = new SecureStore(file, crypto);
  expect([next.get('a'), next.get('b')]).toEqual(['old', 'new']);
});

it('is emptied only when another program no longer keeps the file', async () => {
  vi.useFakeTimers();
  mkdirSync(file, { recursive: true });
  const clearing = store.clear();
  await vi.advanceTimersByTimeAsync(1000);
  rmSync(file, { recursive: true });
  damage('{"accessToken":"dGVyY2Vz"}'); // what it held all the time
  await vi.advanceTimersByTimeAsync(1000);
  await clearing;
  expect(readFileSync(file, 'utf8')).toBe('{}');
});

describe('when the file can not be rewritten', () => {
  const temporary = () => `${file}.tmp`;
  beforeEach(() => {
    vi.useFakeTimers();
    store.set('accessToken', 'secret');
    store.set('other', 'x');
    mkdirSync(temporary()); // in the way of every new content, for root too
    mkdirSync(join(temporary(), 'full'));
  });

  it('a removed item leaves the disk all the same, and the others go on', async () => {
    const removal = store.remove('accessToken');
    await vi.advanceTimersByTimeAsync(1000);
    expect(existsSync(file)).toBe(false);
    rmSync(temporary(), { recursive: true });
    await vi.advanceTimersByTimeAsync(1000);
    await removal;
    expect(Object.keys(JSON.parse(readFileSync(file, 'utf8')))).toEqual(['other']);
  });

  it('tells when the item is still there in the end', async () => {
    const removal = store.clear().catch((error) => error);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await removal).toMatchObject({ i18nKey: 'errors.signInKept' });
    expect(store.keys()).toEqual([]);
  });
});
