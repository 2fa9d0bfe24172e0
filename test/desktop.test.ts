import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { describe, expect, onTestFinished, test } from 'vitest';
import { LABEL, LEGACY_LABEL } from '../src/main/service-control/definitions';
import { desktopOf, WINDOW } from './support/desktop';
import { keepStarted } from './support/keep-started';
import type { RunningApp, StartOptions } from './support/start-app';
import { startWorld, type World } from './support/world';

let world: World;
let app: RunningApp;
let desktop: ReturnType<typeof desktopOf>;
let main: Page;

async function start(): Promise<void> {
  world = await startWorld();
  app = await world.startComputer();
  desktop = desktopOf(app);
  main = await app.page(WINDOW);
}
keepStarted(start, () => world?.close());

/** Another computer, for one test. */
async function startOther(options: StartOptions = {}): Promise<RunningApp> {
  const other = await world.startComputer(options);
  onTestFinished(() => other.clean());
  return other;
}

async function temporaryFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'desktop-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

/** For the environment: a script that runs in the main process ahead of the app. */
const runAhead = (script: string) => ({ NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(script)}` });

/** The shell then behaves as on a Mac. */
const ON_A_MAC = runAhead("Object.defineProperty(process, 'platform', { value: 'darwin' })");

/** Waits until the window's page has told the main process that it listens. */
async function ready(page: Page): Promise<void> {
  await page.waitForSelector('.sign-in-shield');
  await page.evaluate(() => globalThis.dormeloDesktop?.info()); // answered after all earlier requests
}

describe('the windows', () => {
  test('the tray icon opens the popover below it, as high as its content', async () => {
    const popover = await desktop.openPopover();
    await popover.waitForSelector('#open-main');
    const content = await popover.$eval('#popover', (element) => element.scrollHeight);
    const icon = await desktop.icon.evaluate((element) => {
      const { x, width, bottom } = element.getBoundingClientRect();
      return { center: screenX + x + width / 2, bottom: screenY + outerHeight - innerHeight + bottom };
    });
    await expect.poll(() => desktop.popoverCard.textContent()).toContain(`shown, focused, 340 × ${content} at`);
    const [, left, top] = /at (\d+), (\d+)/.exec((await desktop.popoverCard.textContent()) ?? '') ?? [];
    expect(Number(top)).toBe(Math.round(icon.bottom) + 6);
    expect(Math.abs(Number(left) + 170 - icon.center)).toBeLessThan(170);

    await popover.click('#open-main');
    await expect.poll(() => desktop.popoverCard.textContent()).toContain('hidden');
    await expect.poll(() => desktop.windowCard.textContent()).toContain('shown, focused');

    await desktop.icon.dblclick();
    await expect.poll(() => desktop.popoverCard.textContent()).toContain('shown, focused');
    await popover.keyboard.press('Escape');
    await expect.poll(() => desktop.popoverCard.textContent()).toContain('hidden');
  });

  test('the window has a least size for its page alone', async () => {
    expect(await desktop.windowCard.textContent()).toContain('At least 960 × 830');
  });

  test('on a Mac the window counts as shown while others cover it, and again once it is no longer minimized', async () => {
    const other = await startOther({ env: ON_A_MAC });
    const page = await other.page(WINDOW);
    await ready(page);
    const states = await page.evaluateHandle(() => {
      const told: boolean[] = [];
      dormeloDesktop?.onAppState(({ isActive }) => told.push(isActive));
      return told;
    });
    const { happens, windowCard } = desktopOf(other);
    await happens('Lock screen', 'Unlock screen');
    await ready(page);
    expect(await states.jsonValue()).toEqual([]);
    for (const name of ['Minimize', 'Restore']) await windowCard.getByRole('button', { name }).click();
    await expect.poll(() => states.jsonValue()).toEqual([false, true]);
  });

  test('the window closes into the tray, and comes back from the menu and with a second start', async () => {
    for (const open of [() => desktop.choose('Open Radadaz Ozoraro'), () => app.runAgain(['--hidden'])]) {
      await main.close();
      await expect.poll(() => desktop.windowCard.count()).toBe(0);
      expect(await open()).toBeFalsy();
      main = await app.page(WINDOW);
      await ready(main);
    }
    await desktop.windowCard.getByRole('button', { name: 'Minimize' }).click();
    await app.runAgain();
    await expect.poll(() => desktop.windowCard.textContent()).toContain('shown, focused');
  });

  test('the window fills the screen, also when nobody has clicked', async () => {
    const other = await startOther();
    const page = await other.page(WINDOW);
    const session = await page.context().newCDPSession(page);
    // Unlike the page's own `evaluate`, this counts as no click.
    const run = async (expression: string) =>
      (await session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })).result.value;
    await expect.poll(() => run('document.readyState')).toBe('complete');
    const fill = 'document.documentElement.requestFullscreen().then(() => document.fullscreenElement !== null, String)';
    expect(await run(fill)).toBe(true);
    await run('document.exitFullscreen()');
    expect(await page.evaluate(fill)).toBe(true);
  });

  test('two starts at once leave one app, which shows its window', async () => {
    const folder = await temporaryFolder();
    const starts = await Promise.allSettled([startOther({ folder, args: ['--hidden'] }), startOther({ folder })]);
    const running = starts.flatMap((start) => (start.status === 'fulfilled' ? [start.value] : []));
    const [one] = running as [RunningApp];
    await one.page(WINDOW);
    const apps = async () => {
      const ids = await one.processes();
      const lines = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')));
      return lines.filter((line) => line.includes('main/index.js'));
    };
    await expect.poll(apps).toHaveLength(1);
  });
});

describe('an outsider is refused', () => {
  const ask = (page: Page, request: string) =>
    page.evaluate(`dormeloDesktop.${request}.then(() => 'done', (error) => error.message)`);

  test('the pages on channels that are not theirs, and relay methods for the main process alone', async () => {
    const popover = await desktop.openPopover();
    for (const request of ["setLanguage('es')", 'windowReady()', 'sessionsEnded()', 'display.sleep()']) {
      expect(await ask(popover, request)).toBe('Not allowed');
    }
    expect(await ask(main, 'fitPopover(500)')).toBe('Not allowed');
    for (const method of ['signIn', 'restartForUpdate', 'toString']) {
      expect(await ask(main, `relay.call('${method}', { tokens: {}, version: '9.9.9' })`)).toBe('failed');
      expect(world.services.relay.calls.map((call) => call.method)).not.toContain(method);
    }
    expect(await ask(main, "openExternal('http://example.org/')")).toBe('failed');
    expect(await ask(main, "oauth.open('https://example.org/')")).toBe('Not a Dormelo sign-in page');
  });

  test('paths outside the pages, and scripts that are not files of the app', async () => {
    const seen = await main.evaluate(async () => {
      const script = document.createElement('script');
      script.textContent = 'document.title = "changed"';
      const violation = new Promise<string>((resolve) =>
        document.addEventListener('securitypolicyviolation', (event) => resolve(event.effectiveDirective), {
          once: true,
        }),
      );
      document.body.append(script);
      const paths = [
        '/',
        '/popover.html',
        '/camera-sharing/',
        '/%2e%2e/%2e%2e/package.json',
        '/..%2f..%2fpackage.json',
      ];
      const module = document.querySelector<HTMLScriptElement>('script[type=module]');
      const answers = [...paths, module?.src ?? ''].map(async (path) => {
        const answer = await fetch(path);
        const names = ['content-type', 'content-security-policy', 'x-content-type-options'];
        return { text: await answer.text(), headers: names.map((name) => answer.headers.get(name)) };
      });
      return { violation: await violation, title: document.title, answers: await Promise.all(answers) };
    });
    expect([seen.violation, seen.title]).toEqual(['script-src-elem', 'Dormelo']);
    const [page, popover, route, ...outside] = seen.answers;
    const script = outside.pop();
    for (const answer of [route, ...outside]) expect(answer).toEqual(page);
    expect(popover?.text).toContain('id="popover"');
    expect(script?.headers).toEqual(['text/javascript; charset=utf-8', ...(page?.headers.slice(1) ?? [])]);
    expect(page?.headers).toEqual([
      'text/html; charset=utf-8',
      expect.stringMatching(/^default-src 'self'; script-src 'self';/),
      'nosniff',
    ]);
  });

  test('a frame of another origin, new windows and the way to other pages', async () => {
    const requests: string[] = [];
    const server = createServer((request, response) => {
      requests.push(request.url ?? '');
      response.setHeader('content-type', 'text/html').end('<title>Outside</title>');
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    onTestFinished(() => server.close().closeAllConnections());
    const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

    const other = await startOther(); // Chromium can freeze a page whose window closes just as playwright attaches to it
    const page = await other.page(WINDOW);
    await ready(page);
    const address = page.url();
    await page.evaluate((outside) => {
      const frame = document.createElement('iframe');
      frame.src = `${outside}/frame`;
      document.body.append(frame);
      window.open(`${outside}/window`);
      window.open('https://help.localhost/');
      location.href = `${outside}/away`;
    }, origin);
    await other.panel.getByText('Opened outside the app: https://help.localhost/').waitFor();
    await fetch(`${origin}/later`);
    expect(requests).toEqual(['/later']);
    expect(page.url()).toBe(address);
  });
});

test('an automated run opens nothing outside, and leaves the settings of the computer alone', async () => {
  const folder = await temporaryFolder();
  const log = join(folder, 'opened');
  const other = await startOther({ folder, env: { DM_E2E_EXTERNAL_LOG: log } });
  const page = await other.page(WINDOW);
  await ready(page);
  expect(await page.evaluate(() => dormeloDesktop?.display.sleep())).toEqual({ off: false });
  await page.evaluate(() => dormeloDesktop?.openExternal('HTTPS://example.org/help'));
  const opened = async () => (await readFile(log, 'utf8')).trim().split('\n').sort();
  const signIn = expect.stringContaining(`${world.services.addresses.issuer}/protocol/openid-connect/auth?`);
  await expect.poll(opened).toEqual([signIn, 'https://example.org/help']);
  expect((await page.evaluate(() => dormeloDesktop?.info()))?.openAtLogin).toBe(false);
  expect(await other.panel.getByText('Opened outside').count()).toBe(0);
});

test.each([
  { how: 'as an installed app', env: {}, openAtLogin: true },
  { how: 'from its sources', env: runAhead('process.defaultApp = true'), openAtLogin: false },
])('first started $how, it opens at login: $openAtLogin', async ({ env, openAtLogin }) => {
  const other = await startOther({ env });
  const page = await other.page(WINDOW);
  await ready(page);
  const isOn = async () => (await page.evaluate(() => dormeloDesktop?.info()))?.openAtLogin;
  expect(await isOn()).toBe(openAtLogin);
  await desktopOf(other).happens('Disable login item'); // in the settings of Windows
  await expect.poll(isOn).toBe(false);
});

test('on a Mac no question holds up the app, and the one about notifications comes before any alarm', async () => {
  const folder = await temporaryFolder();
  const agents = join(folder, 'Library/LaunchAgents');
  await mkdir(agents, { recursive: true });
  for (const label of [LABEL, LEGACY_LABEL]) await writeFile(join(agents, `${label}.plist`), '');
  const other = await startOther({
    folder,
    env: { ...ON_A_MAC, HOME: folder, DM_HOME_DIR: '' },
    args: ['--hidden'],
  });
  const { choose, icon, popoverCard } = desktopOf(other);
  await choose('Open Radadaz Ozoraro');
  const question = (name: RegExp) => other.panel.getByRole('dialog', { name });
  await question(/would like to send you notifications/).waitFor();
  await question(/Remove the old/).waitFor();
  await ready(await other.page(WINDOW));
  await question(/Remove the old/)
    .getByText('Not now')
    .click();

  await icon.dblclick();
  await expect.poll(() => popoverCard.textContent()).toContain('hidden');
});

test("after a sign-out the servers' answers are not on the disk", async () => {
  const folder = await temporaryFolder();
  const oldCache = join(folder, 'Radadaz Ozoraro/Cache/Cache_Data');
  await mkdir(oldCache, { recursive: true });
  await writeFile(join(oldCache, 'f_000001'), 'ann@example.org');
  onTestFinished(() => world.services.set({ signIn: 'form' }));
  world.services.set({ signIn: 'at once' });
  const other = await startOther({ folder, env: { DM_HOME_DIR: folder } });
  const page = await other.page(WINDOW);
  await page.locator('.page-current[data-name=monitor]').waitFor();
  await page.locator('.desktop-sidebar-footer .button').click();
  await page.locator('.page-current[data-name=login]').waitFor();
  await other.stop();
  const files = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name));
  const texts = await Promise.all(paths.map((path) => readFile(path, 'latin1')));
  expect(paths.filter((_path, index) => texts[index]?.includes('ann@example.org'))).toEqual([]);
});

describe('keeps running', () => {
  test('when its pages crash', async () => {
    const starts = () => world.services.log.filter(({ name }) => name === 'GET /app/config').length;
    const before = starts();
    for (const page of [await desktop.openPopover(), main]) {
      const session = await page.context().newCDPSession(page);
      session.send('Page.crash').catch(() => {}); // nobody is left to answer
    }
    await expect.poll(() => desktop.popoverCard.count()).toBe(0);
    await expect.poll(starts).toBeGreaterThan(before);
    await app.reattach();
    await ready(await app.page(WINDOW));
    await desktop.icon.click();
    await expect.poll(() => desktop.popoverCard.textContent()).toContain('shown');
  });

  test('when the relay service dies in the middle of a call', async () => {
    world.services.relay.switches.methods = { pause: { drop: true } };
    await desktop.choose('Pause sharing');
    await app.panel.getByText('The relay service closed the connection').waitFor();
    world.services.relay.switches.methods = {};
    await app.panel.getByRole('dialog').getByRole('button').click();
    await expect.poll(desktop.color).toBe('green'); // it connects again
  });

  test('whatever the relay service says of itself', async () => {
    const { relay } = world.services;
    const odd = { state: 'sharing', cameras: [null, { id: 'x', name: 'Porch', state: 'new-state' }], version: 5 };
    for (const status of [{ cameras: null }, odd]) relay.say({ type: 'status', status });
    await expect.poll(desktop.menu).toContainEqual(expect.stringContaining('Porch: new-state'));
    relay.setStatus({});
    await expect.poll(desktop.menu).not.toContainEqual(expect.stringContaining('Porch'));
  });

  test('after an error in the main process that nobody has foreseen', async () => {
    const env = runAhead("process.on('SIGUSR2', () => { throw new Error('Unforeseen') })");
    const other = await startOther({ env });
    const page = await other.page(WINDOW);
    await ready(page);
    process.kill(other.pid, 'SIGUSR2');
    await expect.poll(other.output).toContain('Error: Unforeseen');
    expect(await page.evaluate(() => dormeloDesktop?.isFullScreen())).toBe(false);
  });

  test('with damaged files, which it keeps', async () => {
    const folder = await temporaryFolder();
    const data = join(folder, 'Radadaz Ozoraro');
    await mkdir(data);
    for (const name of ['settings.json', 'secure-store.json']) await writeFile(join(data, name), '{"language": "d');
    const other = await startOther({ folder });
    const page = await other.page(WINDOW);
    await ready(page);
    await page.evaluate(async () => {
      await dormeloDesktop?.secureStorage.set('key', 'value');
      await dormeloDesktop?.setLanguage('es');
    });
    expect(await page.evaluate(() => dormeloDesktop?.secureStorage.get('key'))).toEqual({ value: 'value' });
    const kept = (await readdir(data)).filter((name) => name.includes('.unreadable-'));
    expect(kept.map((name) => name.split('.')[0]).sort()).toEqual(['secure-store', 'settings']);
  });

  /** A computer's data on a disk that has so much room; only the browser's has more. */
  async function smallDisk(kilobytes: number, skip: (reason: string) => void) {
    const folder = await temporaryFolder();
    const data = join(folder, 'Radadaz Ozoraro');
    await mkdir(data);
    try {
      execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${kilobytes}k`, 'tmpfs', data], { stdio: 'ignore' });
    } catch {
      skip('Only root can mount a small disk.');
    }
    onTestFinished(() => void execFileSync('umount', ['--lazy', data]));
    await mkdir(join(folder, 'browser'));
    await symlink(join(folder, 'browser'), join(data, 'chromium'));
    const fill = () => writeFile(join(data, 'large'), Buffer.alloc(kilobytes * 1024)).catch(() => {});
    return { folder, data, fill };
  }

  test('signed in, when new tokens find no room at the start', async ({ skip }) => {
    const { folder, data, fill } = await smallDisk(64, skip);
    onTestFinished(() => world.services.set({ signIn: 'form', accessTokenSeconds: 8 * 3600 }));
    world.services.set({ signIn: 'at once', accessTokenSeconds: 1 });
    const other = await startOther({ folder });
    const page = await other.page(WINDOW);
    const monitor = page.locator('.page-current[data-name=monitor]');
    await monitor.waitFor();
    const file = join(data, 'secure-store.json');
    await fill();
    const before = await readFile(file, 'utf8'); // from here on nothing more is saved

    world.services.set({ signIn: 'form', accessTokenSeconds: 600 });
    await page.reload();
    await monitor.waitFor();
    expect(await readFile(file, 'utf8')).toBe(before);
    await rm(join(data, 'large'));
    await expect.poll(() => readFile(file, 'utf8')).not.toBe(before); // saved after all
  });

  test('on a full disk', async ({ skip }) => {
    const { folder, data, fill } = await smallDisk(16, skip);
    await writeFile(join(data, 'secure-store.json'), JSON.stringify({ accessToken: 'a', other: 'x' }));
    await fill();

    const other = await startOther({ folder });
    const page = await other.page(WINDOW);
    await ready(page);
    // New tokens hold all the same, and a removed one leaves the disk.
    await page.evaluate(() => dormeloDesktop?.secureStorage.set('key', 'value'));
    expect(await page.evaluate(() => dormeloDesktop?.secureStorage.get('key'))).toEqual({ value: 'value' });
    await page.evaluate(() => dormeloDesktop?.secureStorage.remove('accessToken'));
    const left = await readFile(join(data, 'secure-store.json'), 'utf8').catch(() => '');
    expect(left).not.toContain('accessToken');
    expect(await page.evaluate(() => dormeloDesktop?.secureStorage.keys())).toEqual(['key', 'other']);

    await fill();
    await desktopOf(other).choose('Dark screen mode');
    await other.panel.getByRole('dialog').getByText('The disk is full').waitFor();
    expect(await desktopOf(other).menu()).toContain('Dark screen mode'); // it holds until the end all the same
  });
});

describe('quits', () => {
  test('from its menu, after 2 seconds when the page never answers', async () => {
    const other = await startOther();
    const page = await other.page(WINDOW);
    await ready(page);
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setScriptExecutionDisabled', { value: true });
    const start = Date.now();
    await chooseQuit(other);
    expect(await other.ended).toBe(0);
    expect(Date.now() - start).toBeGreaterThanOrEqual(2000);
  });

  test('from its menu without a window', async () => {
    const other = await startOther({ args: ['--hidden'] });
    await chooseQuit(other);
    expect(await other.ended).toBe(0);
    await expect.poll(other.processes).toEqual([]);
  });

  test('with SIGTERM as soon as the page has answered, and leaves no process', async () => {
    const other = await startOther(); // another one for each try
    await ready(await other.page(WINDOW));
    const start = Date.now();
    process.kill(other.pid, 'SIGTERM');
    expect(await other.ended).toBe(0);
    expect(Date.now() - start).toBeLessThan(2000);
    await expect.poll(other.processes).toEqual([]);
  });

  /** The browser goes away under the click. */
  const chooseQuit = (other: RunningApp) =>
    desktopOf(other)
      .choose('Quit')
      .catch(() => {});
});
