import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { desktopConfig } from '../shared/config';
import { API_BASE, COLLECTOR, IDENTITY_BASE } from '../shared/endpoints';
import { contentSecurityPolicy, createHandler, isAppUrl, resolveRendererFile } from './renderer-protocol';

let folder: string;
let root: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'renderer-'));
  root = join(folder, 'pages');
  await mkdir(join(root, 'assets'), { recursive: true });
  await writeFile(join(folder, 'secret.txt'), 'secret');
  await writeFile(join(folder, 'pages-old'), 'secret');
  await symlink(join(folder, 'secret.txt'), join(root, 'link.html'));
  for (const name of ['index.html', 'popover.html', 'assets/Logo.PNG', 'assets/worklet.wasm']) {
    await writeFile(join(root, name), name);
  }
});
afterAll(() => rm(folder, { recursive: true }));

const HTML = 'text/html; charset=utf-8';

test.each([
  ['dormelo-desktop://app', 'index.html', HTML],
  ['dormelo-desktop://app/', 'index.html', HTML],
  ['dormelo-desktop://app/popover.html?language=he#top', 'popover.html', HTML],
  ['dormelo-desktop://app/assets/%4Cogo.PNG', 'assets/Logo.PNG', 'image/png'],
  ['dormelo-desktop://app/assets/worklet.wasm', 'assets/worklet.wasm', 'application/octet-stream'],
  ['dormelo-desktop://app/camera-sharing/', 'index.html', HTML],
  ['dormelo-desktop://app/assets', 'index.html', HTML],
  ['dormelo-desktop://app//', 'index.html', HTML],
  ['dormelo-desktop://app/%2e%2e%2fsecret.txt', 'index.html', HTML],
  ['dormelo-desktop://app/assets/..%2f..%2fpages-old', 'index.html', HTML],
  ['dormelo-desktop://app/link.html', 'index.html', HTML],
  ['dormelo-desktop://app/%2fetc%2fpasswd', 'index.html', HTML],
  ['dormelo-desktop://app/popover.html%00', 'index.html', HTML],
  ['dormelo-desktop://app/%zz', 'index.html', HTML],
  ['dormelo-desktop://other/popover.html', 'index.html', HTML],
])('%s is %s', async (url, file, type) => {
  const handler = createHandler(root, 'the policy', async (address) => {
    return new Response(await readFile(fileURLToPath(address)));
  });
  const response = await handler(new Request(url));
  expect(response.status).toBe(200);
  expect(await response.text()).toBe(file);
  expect(Object.fromEntries(response.headers)).toEqual({
    'content-type': type,
    'content-security-policy': 'the policy',
    'x-content-type-options': 'nosniff',
  });
});

test('no address names a file outside the pages', () => {
  expect(resolveRendererFile('dormelo-desktop://app/..%2fsecret.txt', root)).toBeUndefined();
  expect(resolveRendererFile('file:///etc/passwd', root)).toBeUndefined();
});

test.each([
  ['dormelo-desktop://app/monitor', true],
  ['dormelo-desktop://app', true],
  ['dormelo-desktop://app.example.org/', false],
  ['https://app/', false],
  ['about:blank', false],
  ['', false],
])('%s belongs to the app: %s', (url, expected) => {
  expect(isAppUrl(url)).toBe(expected);
});

test('pages connect to the servers of the app alone', () => {
  const sources = (options: Parameters<typeof contentSecurityPolicy>[0]) =>
    /connect-src ([^;]*);/.exec(contentSecurityPolicy(options))?.[1];
  expect(sources(desktopConfig({}))).toBe(
    `'self' ${API_BASE} ${API_BASE.replace('http', 'ws')} ${IDENTITY_BASE} ${COLLECTOR}`,
  );
  const local = {
    apiBase: 'http://127.0.0.1:1/v1',
    issuer: 'http://127.0.0.1:2/realm',
    collector: 'http://127.0.0.1:3',
  };
  expect(sources({ ...local, extraConnect: ['https://more.example'] })).toBe(
    "'self' http://127.0.0.1:1 ws://127.0.0.1:1 http://127.0.0.1:2 http://127.0.0.1:3 https://more.example",
  );
});
