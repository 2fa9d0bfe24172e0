/*
 * Runs the desktop app against simulated services and checks that window, tray and popover agree
 * with the relay service's status. `start` fills the shared variables, and most tests then change
 * the relay's status or click in the app and poll until the other side has followed. Polling
 * matters because a change crosses several processes before it shows. The last test starts a
 * second computer with a home folder and relay service of its own.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { ANN, CRIB } from '../dev/services';
import { startRelayService } from '../dev/services/relay-service';
import { createTranslator } from '../src/shared/i18n';
import { loadDictionary } from '../src/shared/i18n/load-dictionary';
import type { RelayStatus } from '../src/shared/relay-status';
import type { StatusColor } from '../src/shared/relay-summary';
import { desktopOf, WINDOW } from './support/desktop';
import { keepStarted } from './support/keep-started';
import type { RunningApp } from './support/start-app';
import { startWorld, type World } from './support/world';

let world: World;
let relay: World['services']['relay'];
let app: RunningApp;
let desktop: ReturnType<typeof desktopOf>;
let main: Page;
let popover: Page;
/** What the pages have logged. */
const logged: string[] = [];

const SIGNED_OUT: Partial<RelayStatus> = { signedIn: false, user: null, cameras: [] };

async function start(): Promise<void> {
  world = await startWorld({ switches: { signIn: 'at once' } });
  relay = world.services.relay;
  // Set before the computer starts, so the app first meets a relay without a user. Otherwise the
  // wait for `ANN` in the sign-in test could succeed without a sign-in.
  relay.setStatus(SIGNED_OUT);
  app = await world.startComputer();
  desktop = desktopOf(app);
  main = await app.page(WINDOW);
  main.on('console', (message) => logged.push(message.text()));
  popover = await desktop.openPopover();
}
// `world` is still undefined if `startWorld` itself fails, hence the optional call.
keepStarted(start, () => world?.close());

test('one sign-in in the browser is enough for the window and the relay service, whose tokens no page sees', async () => {
  await main.waitForSelector('.page-current[data-name=monitor]');
  await expect.poll(() => relay.status().user?.userid).toBe(ANN);
  await app.page(/^http:\/\/127\.0\.0\.1:\d+\/auth\/callback/);
  await expect.poll(() => app.output()).toContain("The relay service signed in with the window's sign-in");

  // Takes the first `signIn` call. If there was none, `signIn` is undefined and reading its tokens
  // on the next line fails the test.
  const signIn = relay.calls.find(({ method }) => method === 'signIn')?.params as { tokens: Record<string, string> };
  // `String` turns a missing token into "undefined", which the `eyJ` check below rejects, so an
  // absent token cannot pass as one that was merely not found.
  const relayTokens = ['access_token', 'refresh_token', 'id_token'].map((name) => String(signIn.tokens[name]));
  const windowTokens = await main.evaluate(async () => {
    const keys = ['accessToken', 'refreshToken', 'idToken'];
    return Promise.all(keys.map(async (key) => String((await dormeloDesktop?.secureStorage.get(key))?.value)));
  });
  const data = join(app.folder, 'Radadaz Ozoraro');
  const files = (await readdir(data)).filter((name) => name.endsWith('.json')).map((name) => join(data, name));
  const seen = await Promise.all([
    ...[main, popover].map((page) =>
      page.evaluate(async () => {
        // Gathers what a script in the page could read: the answers of the desktop bridge, both
        // web storages and the current markup.
        const told = [await dormeloDesktop?.relay.status(), await dormeloDesktop?.info()];
        return JSON.stringify([told, { ...localStorage }, { ...sessionStorage }, document.documentElement.outerHTML]);
      }),
    ),
    ...[...files, join(world.home, 'logs/relay.log')].map((file) => readFile(file, 'utf8')),
  ]);
  const everything = [app.output(), ...logged, ...seen].join('\n');
  // Keeps the search honest: with a wrong folder the list would be empty and the token check would
  // pass without reading any settings. A further JSON file also fails here.
  expect(files).toHaveLength(2);
  for (const token of [...relayTokens, ...windowTokens]) {
    expect(token).toMatch(/^eyJ/);
    // Searching for the last 40 characters also catches a token that was written without its
    // beginning.
    expect(everything).not.toContain(token.slice(-40));
  }
  // The relay service holds a session of its own, so none of its three tokens may equal any of the
  // window's three.
  for (const token of relayTokens) expect(windowTokens).not.toContain(token);
});

test('tray and popover follow the relay service', async () => {
  await expect.poll(desktop.color).toBe('green');
  // Kept before the loop, because each round resets the relay and then has to put the cameras
  // back.
  const crib = relay.status().cameras;
  // Each case holds a status change, the tray colour, the title and menu items that must be
  // present. Colour and title vary separately: on battery the tray turns amber while the title
  // stays "Sharing cameras (1 of 1)", and an expired sign-in changes the title while the tray
  // stays green. An empty item list accepts any menu.
  const cases: [Partial<RelayStatus>, StatusColor, string, string[]][] = [
    [{}, 'green', 'Sharing cameras (1 of 1)', ['Pause sharing', 'Quit (cameras stay shared)']],
    [
      { power: { warnings: [{ code: 'on-battery' }] } },
      'amber',
      'Sharing cameras (1 of 1)',
      ['⚠ On battery: the computer may sleep and stop sharing'],
    ],
    [{ authError: 'expired' }, 'green', 'Sign in again to keep sharing cameras', ['Sign in to share cameras…']],
    [{ state: 'error' }, 'red', 'Cameras not shared: needs attention', []],
    [{ paused: true }, 'grey', 'Sharing paused', ['Resume sharing', 'Quit']],
  ];
  for (const [change, color, title, items] of cases) {
    // Without the reset, changes would pile up: the battery warning of the second case would still
    // be set in the third.
    relay.reset();
    relay.setStatus({ cameras: crib, ...change });
    // The three values are read in one go, so the poll repeats until all of them fit the same
    // case. The menu is read once, after that.
    const shown = async () => [await desktop.color(), await desktop.tooltip(), await popover.textContent('#title')];
    await expect.poll(shown).toEqual([color, expect.stringContaining(`Radadaz Ozoraro\n${title}`), title]);
    expect(await desktop.menu()).toEqual(expect.arrayContaining(items));
  }
  relay.reset();
});

test('the popover shares, pauses, and signs out and in again', async () => {
  await expect.poll(desktop.color).toBe('green');
  await desktop.openPopover();
  // The first click switches the camera off, which the relay reports as `disabled`, and the second
  // switches it on again before the pause.
  const share = popover.locator(`[data-camera="${CRIB}"] input`);
  await share.click();
  await expect.poll(() => relay.status().cameras[0]?.state).toBe('disabled');
  await share.click();
  await popover.selectOption('#pause-for', '4');
  await popover
    .locator('#popover')
    .getByText(/^Resumes at/)
    .waitFor();
  // Resumes from the tray menu although the pause was chosen in the popover. The pause list coming
  // back shows that the popover follows.
  await desktop.choose('Resume sharing');
  await popover.locator('#pause-for').waitFor();
  await popover.click('#sign-out');
  // Playwright holds this click until the button is visible, so it waits for the popover to show
  // the signed-out state.
  await popover.click('#sign-in');
  await expect.poll(() => relay.status().user?.userid).toBe(ANN);
  await popover.locator(`[data-camera="${CRIB}"]`).waitFor();
});

test('tray and popover change to the language of the window', async () => {
  // A translator of the test's own supplies the expected texts, so no Hebrew wording is repeated
  // here.
  const { t, setLocale } = createTranslator({ loadDictionary });
  await setLocale('he');
  await main.evaluate(() => dormeloDesktop?.setLanguage('he'));
  await expect.poll(() => popover.getAttribute('html', 'dir')).toBe('rtl');
  expect(await popover.textContent('label[for=sharing]')).toBe(t('popover.sharing'));
  expect(await desktop.menu()).toContain(t('tray.openApp'));
  // Measured after the switch to Hebrew, since other texts can change the height. A content height
  // of 412, for example, must give a card reading "340 × 412 at".
  const height = await popover.$eval('#popover', (element) => element.scrollHeight);
  await expect.poll(() => desktop.popoverCard.textContent()).toContain(`340 × ${height} at`);
});

test('an installed relay service is found at once, on a Hebrew computer', async () => {
  const { t, setLocale } = createTranslator({ loadDictionary });
  await setLocale('he');
  // A fresh home keeps this computer apart from the shared relay, so it starts with none
  // installed.
  const home = await mkdtemp(join(tmpdir(), 'relay-'));
  const other = await world.startComputer({ home, args: ['--hidden'], env: { LANGUAGE: 'he_IL:en' } });
  onTestFinished(async () => {
    await other.clean();
    await rm(home, { recursive: true, force: true });
  });
  const there = desktopOf(other);
  expect([await there.color(), await there.tooltip()]).toEqual([
    'grey',
    `Radadaz Ozoraro\n${t('status.overall.notRunning')}`,
  ]);
  const page = await there.openPopover();
  await page.getByText(t('status.noRelayNotInstalled')).waitFor();
  // Started only after the popover has said that none is installed, and in the same home folder,
  // so the click on install has something to find.
  const service = await startRelayService({ folder: home });
  onTestFinished(() => service.close());
  await page.click('#install');
  await page.locator('[data-camera]').waitFor();
  await expect.poll(there.color).toBe('green');
});
