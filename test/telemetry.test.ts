import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { contentSecurityPolicy } from '../src/main/renderer-protocol';
import { COLLECTOR } from '../src/shared/endpoints';
import { copyBuild, MODULE_PAGE } from './support/build';
import { launchChromium } from './support/chromium';
import { servePages } from './support/pages';

let collector: Awaited<ReturnType<typeof startCollector>>;
let pages: Awaited<ReturnType<typeof servePages>>;
let browser: Browser;
let page: Page;
let root: string;

/** Keeps all that arrives as it is. */
async function startCollector() {
  const bodies: string[] = [];
  const server = createServer(async (request, response) => {
    bodies.push(await text(request));
    response.writeHead(202, {
      'Access-Control-Allow-Origin': request.headers.origin ?? '',
      'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '',
    });
    response.end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    received: () => bodies.join('\n'),
    close: () => server.close().closeAllConnections(),
  };
}

beforeAll(async () => {
  [collector, root] = await Promise.all([startCollector(), mkdtemp(join(tmpdir(), 'pages-'))]);
  const { origin } = collector;
  await copyBuild(MODULE_PAGE, root, { [COLLECTOR]: origin });
  const policy = contentSecurityPolicy({ apiBase: origin, issuer: origin, collector: origin });
  [pages, browser] = await Promise.all([servePages(join(root, 'renderer'), policy), launchChromium()]);
  page = await browser.newPage();
  await page.goto(`${pages.origin}/test/module-page/index.html`);
});
afterAll(async () => {
  await browser?.close();
  pages?.close();
  collector?.close();
  await rm(root, { recursive: true, force: true });
});

const show = (html: string) =>
  page.evaluate((content) => {
    document.body.innerHTML = content;
  }, html);

const UUID = '3f2504e0-4f89-11d3-9a0c-0305e82c3301';

test.each([
  [
    `<button id="cam-${UUID}" class="big"><i id="x" class="f7-icons">play_fill</i> <b>Sign in</b></button>`,
    ['button', 'cam-:id', 'big', 'Sign in', ''],
  ],
  [
    '<a href="/ip-camera/abcdefghijklmnopqrstuvwx/edit/?a=1"><b id="x">Nursery</b></a>',
    ['a', '', '', '[masked]', '/ip-camera/:id/edit/'],
  ],
  ['<div class="item-link"><i id="x" class="f7-icons">play_fill</i></div>', ['div', '', 'item-link', 'play_fill', '']],
  ['<input id="x" type="submit" title="Iniciar sesión" value="Nursery">', ['input', 'x', '', 'Iniciar sesión', '']],
  ['<a role="button" aria-label="Nursery"><svg id="x" class="y"></svg></a>', ['a', '', '', '[masked]', '']],
  ['<svg id="x" class="y"></svg>', ['svg', 'x', '', '', '']],
])('describes a click on %s', async (html, description) => {
  await show(html);
  const described = await page.evaluate(async () => {
    const { describeElement } = await windowModules.telemetry();
    return Object.values(describeElement(document.querySelector('#x')) ?? {});
  });
  expect(described).toEqual(description);
});

test('what the SDK gathers leaves without secrets, addresses and the texts of the user', async () => {
  await show('<button id="known">Sign in</button><button id="own">Nursery</button>');
  await page.evaluate(async () => {
    const telemetry = await windowModules.telemetry();
    await telemetry.initTelemetry();
    telemetry.watchTelemetryInputs({
      appConfigStore: { config: {}, isEnabled: () => true },
      authStore: { user: { sub: 'parent-1' } },
    });
    await fetch('/test/module-page/index.html?token=secret-1&page=2');
    setTimeout(() => {
      throw new Error('No mail for ann@mail.example');
    });
  });
  await page.click('#known');
  await page.click('#own');

  const expected = ['"Sign in"', '[masked]', '[email]', 'token=[REDACTED]&page=2', 'resourceSpans', 'Dormelo-Desktop'];
  await expect
    .poll(() => expected.filter((item) => !collector.received().includes(item)), { timeout: 10_000 })
    .toEqual([]);
  expect(collector.received()).toContain('"attributes":{"platform":"desktop","os":"');
  expect(collector.received()).not.toMatch(/secret-1|ann@mail|Nursery/);
});

test('a recording shows the page without what was typed or named by the user', async () => {
  await show(`
    <h1>Nursery</h1><button title="Nursery"><i class="f7-icons">play_fill</i>Sign in</button>
    <input id="old" type="password" value="secret-1"><input id="password" type="password">
    <textarea>secret-2</textarea><select><option>secret-3</option></select><div class="video-container">secret-4</div>`);
  await page.evaluate(async () => (await windowModules.replay()).start());
  await page.type('#password', 'secret-5');
  await page.evaluate(() => {
    const field = document.querySelector<HTMLInputElement>('#password');
    if (field) field.type = 'text'; // as the eye beside a password does
    field?.setAttribute('value', 'secret-6');
    document.body.append(Object.assign(document.createElement('p'), { textContent: 'secret-7', title: 'secret-8' }));
  });
  await page.type('#password', 'secret-9');
  await page.focus('textarea'); // the recorder takes a field's text when the user leaves it
  const recording = await page.evaluate(async () => (await windowModules.replay()).finish());
  expect(recording).toContain('"Sign in"');
  expect(recording).toContain('"play_fill"');
  expect(recording).toContain('"*******"');
  expect(recording).toContain('"text":"******"');
  expect(recording).not.toMatch(/secret|Nursery/);
});
