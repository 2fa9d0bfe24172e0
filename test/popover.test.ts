import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { contentSecurityPolicy } from '../src/main/renderer-protocol';
import type { AppInfo, DesktopBridge } from '../src/shared/bridge';
import { createTranslator } from '../src/shared/i18n';
import { loadDictionary } from '../src/shared/i18n/load-dictionary';
import type { RelayStatus } from '../src/shared/relay-status';
import { launchChromium } from './support/chromium';
import { servePages } from './support/pages';

let pages: Awaited<ReturnType<typeof servePages>>;
let browser: Browser;
let root: string;
let page: Page;
/** Errors and breaches of the policy. */
const faults: string[] = [];

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'popover-'));
  // This page alone, which takes no time; it has no Vue, so the test runner's mode changes nothing.
  await build({
    configFile: false,
    logLevel: 'warn',
    build: { outDir: root, emptyOutDir: true, assetsInlineLimit: 0, rolldownOptions: { input: 'popover.html' } },
  });
  await writeFile(join(root, 'index.html'), ''); // answers for the icon that browsers ask for
  const server = 'https://example.org';
  // One made-up origin serves for the three servers. The browser reports breaches of the policy on
  // the console, where the listener below picks them up.
  const policy = contentSecurityPolicy({ apiBase: server, issuer: server, collector: server });
  [pages, browser] = await Promise.all([servePages(root, policy), launchChromium()]);
  page = await browser.newPage();
  // Runs on each navigation, ahead of the page's scripts. The function is sent as source text, so
  // it must not use imports or constants of this module.
  await page.addInitScript(addBridge);
  page.on('pageerror', (error) => faults.push(String(error)));
  // A message of any level counts as a fault, even a plain log line.
  page.on('console', (message) => faults.push(message.text()));
});
// `splice(0)` empties the list while reading it, so the faults of one test do not fail the next as
// well.
afterEach(() => expect(faults.splice(0)).toEqual([]));
// The browser goes first, then the server it was loading from, then the folder being served. `?.`
// covers a start that failed halfway.
afterAll(async () => {
  await browser?.close();
  pages?.close();
  await rm(root, { recursive: true, force: true });
});

/** What the bridge in the page stands for; a test changes it and reads the calls. */
interface Host {
  info: Partial<AppInfo>;
  status: RelayStatus | null;
  calls: string[];
  /**
   * The heights that the page has asked for, oldest first.
   */
  heights: number[];
  /** The next call ends with this message. */
  failure?: string;
  /**
   * This and the two methods below do nothing until the page registers its listener, which then
   * takes their place.
   */
  push(status: RelayStatus | null): void;
  speak(language: string): void;
  show(): void;
}
/**
 * It has to be `var`: a `let` or `const` would not become a property of `globalThis`.
 */
declare global {
  var host: Host;
}

/** Gives the page its bridge, with the answers that its address holds. */
function addBridge(): void {
  // The whole query is one encoded JSON text without a key, so dropping the question mark is
  // enough.
  const { info, status }: Pick<Host, 'info' | 'status'> = JSON.parse(decodeURIComponent(location.search.slice(1)));
  const nothing = () => {};
  const host: Host = { info, status, calls: [], heights: [], push: nothing, speak: nothing, show: nothing };
  globalThis.host = host;
  // Wraps an answer so that the call is written down first, as its name and its arguments in JSON:
  // `call('pause', { hours: 4 })` becomes `call "pause" {"hours":4}`.
  const noted =
    (name: string, answer: (...args: never[]) => unknown = nothing) =>
    async (...args: never[]) => {
      // An undefined argument would leave a trailing blank in the joined text. Without it,
      // `call('pause', undefined)` is noted as `call "pause"`.
      const given = args.filter((arg) => arg !== undefined);
      host.calls.push([name, ...given.map((arg) => JSON.stringify(arg))].join(' '));
      const { failure } = host;
      // Cleared before the throw, so that one call fails and the next succeeds. The check is
      // against undefined because an empty message is a failure too.
      host.failure = undefined;
      if (failure !== undefined) throw new Error(failure);
      return answer(...args);
    };
  // Plain readings such as `status` and `info` are not noted, so the list of calls holds the
  // user's actions alone. The cast is needed because this object has just a part of the bridge.
  globalThis.dormeloDesktop = {
    relay: {
      status: async () => host.status,
      call: noted('call', () => host.status),
      signIn: noted('signIn'),
      installService: noted('installService', () => {
        // The info follows the action, so the page finds the service installed when it next reads
        // the info.
        host.info = { ...host.info, serviceInstalled: true };
      }),
      uninstallService: noted('uninstallService'),
      onStatus(listener: Host['push']) {
        // A later listener replaces an earlier one, and the returned function does not unsubscribe
        // it.
        host.push = listener;
        return nothing;
      },
    },
    info: async () => host.info,
    setOpenAtLogin: noted('setOpenAtLogin', (enabled: boolean) => {
      host.info = { ...host.info, openAtLogin: enabled };
      return enabled;
    }),
    openMain: noted('openMain'),
    async fitPopover(height: number) {
      host.heights.push(height);
      return true;
    },
    onShown(listener: (message: { shown: boolean }) => void) {
      host.show = () => listener({ shown: true });
      return nothing;
    },
    onLanguage(listener: (message: { language: string }) => void) {
      host.speak = (language) => listener({ language });
      return nothing;
    },
  } as unknown as DesktopBridge;
}

/**
 * Four cameras in four different states, which makes the whole 'partial'. Tests spread this object
 * and override what they need.
 */
const sharing: RelayStatus = {
  state: 'partial',
  signedIn: true,
  user: { email: 'ann@example.org' },
  paused: false,
  cameras: [
    { id: 'c1', name: 'Nursery', state: 'sharing', viewers: 2 },
    { id: 'c2', name: 'Hall', state: 'disabled', viewers: 1 },
    { id: 'c3', name: 'Garden', state: 'login-refused' },
    { id: 'c4', name: 'Attic', state: 'unreachable' },
  ],
};

async function open(status: RelayStatus | null, more: Partial<AppInfo> = {}): Promise<void> {
  const info = { platform: 'darwin', serviceInstalled: true, ...more };
  // Set back on each opening, because some tests shrink the window and the page outlives them.
  await page.setViewportSize({ width: 340, height: 700 });
  await page.goto(`${pages.origin}/popover.html?${encodeURIComponent(JSON.stringify({ info, status }))}`);
  await page.waitForSelector('#title');
}
/**
 * Reads and empties the list in one step, so the next reading holds just what came after this one.
 */
const calls = () => page.evaluate(() => host.calls.splice(0));
const push = (status: RelayStatus | null) => page.evaluate((news) => host.push(news), status);
/** The ids on the page, in their order. */
const ids = () => page.locator('#popover [id]:not([id=""])').evaluateAll((all) => all.map(({ id }) => id));

describe('shows', () => {
  const settings = ['settings', 'sharing', 'pause-for', 'keep-awake', 'sign-out'];
  // The ids at the bottom of the page. A case without a login item drops the first of them with
  // `slice(1)`.
  const end = ['open-at-login', 'stop-service', 'open-main'];
  // The columns are the name, the status, changes to the info, the title, and the ids expected
  // after the title.
  test.each<[string, RelayStatus | null, Partial<AppInfo>, string, string[]]>([
    [
      'no service',
      null,
      { serviceInstalled: false },
      'The relay service is not installed',
      ['install', 'open-at-login', 'open-main'],
    ],
    ['a service that does not run', null, { loginItem: false }, 'The relay service is not running', end.slice(1)],
    [
      'an expired sign-in',
      { ...sharing, authError: 'expired' },
      { serviceInstalled: false },
      'Sign in again to keep sharing cameras',
      ['sign-in', ...end],
    ],
    [
      'an account without cameras',
      { ...sharing, state: 'idle', cameras: [] },
      {},
      'No Wi-Fi camera to share',
      ['cameras', ...settings, ...end],
    ],
    [
      'all there can be',
      {
        ...sharing,
        cameras: [{ id: 'c1', name: 'Nursery', state: 'premium-required' }],
        power: { warnings: [{ code: 'on-battery' }], lastSleep: { endedAt: new Date().toISOString(), minutes: 7 } },
      },
      {},
      'Sharing some cameras (0 of 1)',
      ['premium', 'cameras', 'share-c1', 'warnings', 'sleep', ...settings, ...end],
    ],
  ])('%s', async (_, status, info, title, expected) => {
    await open(status, info);
    expect(await page.textContent('#title')).toBe(title);
    // Compares the whole list, so a surplus control, a missing one or a wrong order fails.
    expect(await ids()).toEqual(['title', ...expected]);
  });

  test('each camera with its state', async () => {
    await open(sharing);
    const rows = await page
      .locator('[data-camera]')
      .evaluateAll((all) =>
        all.map((row) => [
          row.querySelector('.dot')?.className,
          row.querySelector('small')?.textContent,
          row.querySelector('input')?.checked,
        ]),
      );
    // Hall has a viewer count as well, but as a disabled camera it is expected to show no
    // watchers.
    expect(rows).toEqual([
      ['dot dot-green', 'Shared · 2 watching', true],
      ['dot dot-grey', 'Not shared from this computer', false],
      ['dot dot-red', 'The camera refused the user name or password', true],
      ['dot dot-amber', 'Not reachable from this computer', true],
    ]);
  });

  test('until when sharing is paused', async () => {
    const paused: RelayStatus = { ...sharing, state: 'paused', paused: true };
    // Built in local time and sent as UTC; the note reads 07:05 once the page has turned it back
    // into local time.
    await open({ ...paused, pausedUntil: new Date(2026, 0, 2, 7, 5).toISOString() });
    expect(await page.textContent('#settings .note')).toMatch(/^Resumes at 07:05/);
    expect([await page.isChecked('#sharing'), await page.locator('#pause-for').count()]).toEqual([false, 0]);
    // A pause without an end has no time to tell, and a choice of how long to pause makes no sense
    // either while paused.
    await push(paused);
    expect(await page.locator('#settings .note, #pause-for').count()).toBe(0);
  });
});

test('arrow keys look for how long to pause, and Enter chooses', async () => {
  await open(sharing);
  await page.focus('#pause-for');
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
  // Moving through the entries must not count as choosing: up to here nothing may have been
  // called.
  expect(await calls()).toEqual([]);
  await page.keyboard.press('Enter');
  await expect.poll(() => calls()).toEqual(['call "pause" {"hours":4}']);
});

test('each control does what it says', async () => {
  await open(sharing);
  // Polls, because the page acts after the click has returned. An attempt that comes too early
  // reads an empty list and loses nothing.
  const expectCall = async (call: string) => expect.poll(() => calls()).toEqual([call]);
  await page.click('[data-camera=c1] input');
  await expectCall('call "setCameraEnabled" {"camera":"c1","enabled":false}');
  await page.click('#keep-awake');
  await expectCall('call "setKeepAwake" {"enabled":false}');
  for (const [label, call] of [
    ['4 hours', 'call "pause" {"hours":4}'],
    ['Until I resume', 'call "pause"'],
  ] as const) {
    await page.selectOption('#pause-for', { label });
    await expectCall(call);
    // The menu returns to its empty entry. Otherwise choosing the same duration again would not
    // change its value and would fire no event.
    await expect.poll(() => page.inputValue('#pause-for')).toBe('');
  }

  // Changed without a push, so no listener tells the page. The new title below has to come from
  // the answer to the call.
  await page.evaluate(
    (status) => {
      host.status = status;
    },
    { ...sharing, state: 'paused', paused: true } satisfies RelayStatus,
  );
  await page.click('#sharing');
  await expectCall('call "pause"');
  await expect.poll(() => page.textContent('#title')).toBe('Sharing paused'); // the answer is the new status
  await page.click('#sharing');
  await expectCall('call "resume"');

  expect(await page.textContent('label[for=open-at-login]')).toBe('Start at login (in the menu bar)');
  await page.click('#open-at-login');
  await expectCall('setOpenAtLogin true');
  for (const [id, call] of [
    ['sign-out', 'call "signOut"'],
    ['stop-service', 'uninstallService'],
    ['open-main', 'openMain'],
  ] as const) {
    await page.click(`#${id}`);
    await expectCall(call);
  }
  await push({ ...sharing, state: 'signed-out' });
  await page.click('#sign-in');
  await expectCall('signIn');
  // Replaces the info as a whole, which also drops the login setting made above. The push of null
  // then makes the page draw the state without a service.
  await page.evaluate(() => {
    host.info = { platform: 'win32', serviceInstalled: false };
    host.push(null);
  });
  await page.click('#open-main'); // the info is read after each action
  await page.click('#install');
  await expect.poll(() => calls()).toEqual(['openMain', 'installService']);
  await page.waitForSelector('#install', { state: 'detached' });
  expect(await page.textContent('label[for=open-at-login]')).toBe('Start at login');
});

test('it reads its settings anew with each status and whenever it is shown, and keeps the focus', async () => {
  await open(sharing, { openAtLogin: false });
  const box = page.locator('#open-at-login');
  // Two kinds of news, a status and the window being shown, with the focus on a different control
  // for each.
  for (const [focus, news] of [
    ['#keep-awake', () => push(sharing)],
    ['[data-camera=c3] input', () => page.evaluate(() => host.show())],
  ] as const) {
    await page.locator(focus).focus();
    const before = await box.isChecked();
    // Changes the setting behind the page's back; the box follows when the news makes the page
    // read it. It goes from false to true in the first round and back to false in the second.
    await page.evaluate((openAtLogin) => {
      host.info = { ...host.info, openAtLogin };
    }, !before);
    await news();
    await expect.poll(() => box.isChecked()).toBe(!before);
    expect(await page.locator(focus).evaluate((control) => control === document.activeElement)).toBe(true);
  }
});

test('a failure stays to be read until the next news', async () => {
  await open(sharing);
  await page.setViewportSize({ width: 340, height: 300 }); // as on a low screen
  // The second failure has an empty message, for which the page needs a general text of its own.
  for (const [failure, text] of [
    ['The relay service is not running', 'The relay service is not running'],
    ['', 'That did not work'],
  ] as const) {
    await page.evaluate((message) => {
      host.failure = message;
    }, failure);
    await page.click('#sharing');
    await page.locator('.error', { hasText: text }).waitFor();
    // The click has flipped the checkbox in the browser, so the page must set it back after the
    // failure.
    expect(await page.isChecked('#sharing')).toBe(true); // it is still shared
    // The window is 300 high, so a top edge below 290 means that the page has scrolled the message
    // into view.
    expect((await page.locator('.error').last().boundingBox())?.y).toBeLessThan(290);
  }
  // The second failure joins the first instead of replacing it; the next status clears both.
  expect(await page.locator('.error').count()).toBe(2);
  await push(sharing);
  expect(await page.locator('.error').count()).toBe(0);
});

test('screen readers are told what has changed since the last look, and nothing else', async () => {
  const watchedBy = (viewers: number): RelayStatus => ({
    ...sharing,
    cameras: [{ id: 'c1', name: 'Nursery', state: 'sharing', viewers }],
  });
  // `document.hidden` cannot be assigned, so an own property covers it. It is configurable because
  // the test defines it twice.
  const hide = (hidden: boolean) =>
    page.evaluate((value) => Object.defineProperty(document, 'hidden', { value, configurable: true }), hidden);
  const news = () => page.locator('#news > p').allTextContents();
  await open(watchedBy(2));
  expect(await page.locator('[aria-live]').getAttribute('id')).toBe('news');
  // The first drawing is no change, so nothing is announced.
  expect(await news()).toEqual([]);
  // Holds this very element, not a locator, which would find a replacement just as well and hide
  // the difference.
  const menu = await page.waitForSelector('#pause-for');
  await push(watchedBy(1));
  await expect.poll(news).toEqual(['Nursery\nShared · 1 watching']);
  expect(await menu.evaluate((element) => element.isConnected)).toBe(true); // another one would be read out
  await hide(true);
  await push({ ...watchedBy(3), state: 'paused', paused: true });
  await expect.poll(() => page.textContent('#title')).toBe('Sharing paused');
  // While hidden, the page is redrawn but announces nothing, so the earlier news still stands.
  expect(await news()).toEqual(['Nursery\nShared · 1 watching']);
  await hide(false);
  await page.evaluate(() => host.show());
  // Compared with the last look, not with the last status: sharing has since been paused, and the
  // watchers went from 1 to 3.
  await expect.poll(news).toEqual(['Sharing paused', 'Nursery\nShared · 3 watching']);
});

test('the window gets the height of the content, once for each height', async () => {
  await open(sharing);
  const [height = 0] = await page.evaluate(() => host.heights.splice(0));
  await page.setViewportSize({ width: 340, height });
  const overflow = () => page.$eval('#popover', (main) => main.scrollHeight - main.clientHeight);
  // Zero means that the height asked for is enough for the content in a window of just that size.
  expect(await overflow()).toBe(0);
  await push(sharing);
  await push(null);
  // The first push changes nothing and must cause no request, so the list holds a single height,
  // that of the shorter page for null.
  const [lower = 0, ...more] = await page.evaluate(() => host.heights);
  expect(more).toEqual([]);
  expect(lower).toBeGreaterThan(0);
  expect(lower).toBeLessThan(height);
  await page.setViewportSize({ width: 340, height: 200 });
  await push(sharing);
  // The request depends on the content, not on the window: at 200 high the page still asks for the
  // full height, and the rest of it overflows.
  expect(await page.evaluate(() => host.heights.at(-1))).toBe(height); // a window too low for it scrolls
  expect(await overflow()).toBe(height - 200);
});

test('a text too long for its button gives way to a shorter one', async () => {
  await open(sharing);
  // Small type makes the long text fit; the wider letter spacing further down makes it too long.
  // The page measures again when a status is pushed, hence the push after each style.
  await page.addStyleTag({ content: 'button { font-size: 9px }' });
  await push(sharing);
  expect(await page.textContent('#stop-service')).toBe('Remove the relay service');
  await page.addStyleTag({ content: 'button { letter-spacing: 3px }' });
  await push(sharing);
  expect(await page.textContent('#stop-service')).toBe('Remove relay');
  // The full text stays available as the tooltip of the shortened button.
  expect(await page.getAttribute('#stop-service', 'title')).toBe('Remove the relay service');
});

test.each([
  ['es', 'ltr'],
  ['he', 'rtl'],
])('speaks %s as soon as the window does', async (language, dir) => {
  // A translator in Node supplies the expected words, so the test holds no translated text.
  const translator = createTranslator({ loadDictionary });
  await translator.setLocale(language);
  await open(null, { language: 'en' });
  await page.evaluate((code) => host.speak(code), language);
  // Loading the dictionary takes a moment. Once the direction has changed, the language and the
  // title are read without waiting, so they must have changed with it.
  await expect.poll(() => page.getAttribute('html', 'dir')).toBe(dir);
  expect(await page.getAttribute('html', 'lang')).toBe(language);
  expect(await page.textContent('#title')).toBe(translator.t('status.noRelay'));
});
