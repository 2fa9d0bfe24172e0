import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { SecureStore } from './secure-store';

let folder: string;
let file: string;
let available: boolean;
let store: SecureStore;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'secure-'));
  file = join(folder, 'app', 'secure-store.json');
  available = true;
  store = new SecureStore(file, {
    isEncryptionAvailable: () => available,
    encryptString: (text) => Buffer.from(text).reverse(),
    decryptString: (bytes) => Buffer.from(bytes).reverse().toString(),
  });
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

function damage(text: string) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}

it('keeps encrypted items in a private file', () => {
  expect(store.keys()).toEqual([]);
  store.set('accessToken', 'secret');
  store.set('__proto__', 5);
  store.remove('idToken');
  expect(store.keys()).toEqual(['accessToken', '__proto__']);
  expect(store.get('accessToken')).toBe('secret');
  expect(store.get('__proto__')).toBe('5');
  expect(() => store.get('toString')).toThrow(
    expect.objectContaining({ code: 'not-found', message: 'Item with given key does not exist' }),
  );
  expect(readFileSync(file, 'utf8')).toBe('{"accessToken":"dGVyY2Vz","__proto__":"NQ=="}');
  expect([file, dirname(file)].map((path) => statSync(path).mode & 0o777)).toEqual([0o600, 0o700]);

  store.remove('accessToken');
  expect(store.keys()).toEqual(['__proto__']);
});

it('lists and empties without encryption, but neither reads nor stores', () => {
  store.set('idToken', 'x');
  available = false;
  const unavailable = expect.objectContaining({ code: 'unavailable' });
  expect(() => store.get('idToken')).toThrow(unavailable);
  expect(() => store.set('idToken', 'y')).toThrow(unavailable);
  expect(store.keys()).toEqual(['idToken']);
  store.clear();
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

it('never replaces a file that it cannot read at the moment', () => {
  mkdirSync(file, { recursive: true }); // fails to be read for everyone, root too
  for (const operation of [
    () => store.get('a'),
    () => store.set('a', 'b'),
    () => store.remove('a'),
    () => store.keys(),
  ]) {
    expect(operation).toThrow(expect.objectContaining({ code: 'EISDIR' }));
  }
  expect(readdirSync(dirname(file))).toEqual(['secure-store.json']);
});
