/*
 * Drives one desktop window with the keyboard, and in places the mouse, and checks where the focus
 * goes and what a key sets off. The window is started once, already signed in, and shared by all
 * tests. Before each test the services are reset, and each test then calls restart() itself, which
 * writes the stored settings and reloads the page. A failure that the first loading should meet
 * therefore has to be set before restart(). The answers are read from the page's focus and from
 * the state of the services.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { CRIB, NURSERY, type Services } from '../dev/services';
import { keepStarted } from './support/keep-started';
import type { RunningApp } from './support/start-app';
import { startWorld, type World } from './support/world';

let world: World;
let services: Services;
let computer: RunningApp;
let page: Page;

async function start(): Promise<void> {
  world = await startWorld({ switches: { signIn: 'at once' } });
  services = world.services;
  computer = await world.startComputer();
  // Waiting for the address of the monitor page means that the sign-in is over before a test
  // begins.
  page = await computer.page(/#!\/monitor/);
}
keepStarted(start, () => world?.close());

/**
 * The settings are written before the reload because the app is to start with them. The function
 * runs in the browser and can't see variables of the test, so the language is handed over as an
 * argument.
 */
async function restart(language = 'en'): Promise<void> {
  await page.evaluate((code) => {
    const seen = { onboarding_camera_start_seen: 'true', onboarding_live_tile_seen: 'true' };
    for (const [name, value] of Object.entries({ ...seen, app_language: code })) {
      // Capacitor's preferences keep their web values under this prefix, so the language ends up
      // as "CapacitorStorage.app_language".
      localStorage.setItem(`CapacitorStorage.${name}`, value);
    }
  }, language);
  await page.reload();
}
beforeEach(() => services.reset());

/**
 * The focused element itself counts as well as those inside the selector. If nothing has the
 * focus, the body is the active element and the answer is normally false.
 */
const focusIsIn = (selector: string) =>
  page.evaluate((wanted) => Boolean(document.activeElement?.closest(wanted)), selector);
const openPage = async (name: string) => {
  await page.locator(`.desktop-sidebar-${name}`).click();
  // Without this wait, a locator for the current page could still find the one being left.
  await page.locator(`.page-current[data-name=${name}]`).waitFor();
};

test('what lies over the page keeps the keyboard, and gives it back', async () => {
  await restart();
  await openPage('cameras');
  const guide = page.locator('.how-it-works-popup');
  await page.locator('.desktop-sidebar-how-it-works a').press('Enter');
  await guide.getByRole('link', { name: 'Close' }).waitFor();
  // Checked after every key, in both directions, so that a single step out of the popup is noticed
  // even if the next one leads back.
  for (const key of ['Tab', 'Tab', 'Tab', 'Shift+Tab']) {
    await page.keyboard.press(key);
    expect(await focusIsIn('.how-it-works-popup')).toBe(true);
  }
  await page.keyboard.press('Escape');
  await guide.waitFor({ state: 'hidden' });
  expect(await focusIsIn('.desktop-sidebar-how-it-works')).toBe(true);
});

test('Tab goes from one text to the next', async () => {
  await restart();
  await openPage('diagnostics');
  await page.getByText('Report a problem').click();
  const fields = page.locator('.page-current').getByRole('textbox');
  await fields.first().click();
  await page.keyboard.type('No sound');
  await page.keyboard.press('Tab');
  // Typed without a click, so the second text arrives in the second field only if Tab has moved
  // the focus there. The comparison also fixes the number of text fields at two.
  await page.keyboard.type('Since today');
  expect(await fields.evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value))).toEqual([
    'No sound',
    'Since today',
  ]);
});

test('what the keyboard comes to does not stay below the bar', async () => {
  await restart();
  await openPage('settings');
  const bar = await page.locator('#main-navbar').boundingBox();
  const options = page.getByRole('button', { name: 'Options for Premium' });
  const top = await options.evaluate((button) => {
    const content = button.closest('.page-content') as HTMLElement;
    content.style.height = '400px'; // as in a low window
    // Scrolls the button up to the window's top edge, behind the bar: one that stands at 700 is
    // scrolled by 700 and ends at 0, if there is that much to scroll. Giving it the focus must
    // then bring it down again, at once, as its place is read in the same turn.
    content.scrollTop += button.getBoundingClientRect().top;
    button.focus();
    return button.getBoundingClientRect().top;
  });
  // Without a bar the limit is NaN, which no number reaches, so the test fails instead of passing
  // for nothing.
  expect(top).toBeGreaterThanOrEqual(bar?.height ?? Number.NaN);
});

test('in a small window the round button in the corner does not cover what the keyboard comes to', async () => {
  await restart();
  await openPage('settings');
  const before = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  await page.setViewportSize({ width: 640, height: 553 });
  const options = page.getByRole('button', { name: 'Options for Ben Example' });
  await options.focus();
  const isOnTop = await options.evaluate((button) => {
    const { left, top, width, height } = button.getBoundingClientRect();
    // Asks what lies on top at the middle of the button: with left 600 and width 32 that is x =
    // 616. The button or something within it will do; if the point is outside the window the
    // answer is null, which counts as covered.
    return button.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });
  // Set back before the check, so that a failure does not leave the shared window small for the
  // tests that follow.
  await page.setViewportSize(before);
  expect(isOnTop).toBe(true);
});

test.each([
  ['/settings/monitor-alerting', 'Pause alerts for 30 min', 'Turn alerts back on'],
  ['/profile', 'Edit', 'First name'],
])('on %s the focus goes from "%s" to "%s", which takes its place', async (path, name, next) => {
  await restart();
  await page.evaluate((address) => location.assign(address), `#!${path}`);
  await page.reload();
  await page.locator('.page-current').getByRole('button', { name, exact: true }).first().press('Enter');
  const focused = () =>
    page.evaluate(() => {
      // A field is known by its label and a button by its own text: a button without a label has
      // an empty list here, so its text is taken.
      const { labels, textContent } = document.activeElement as HTMLInputElement;
      return (labels?.[0]?.textContent ?? textContent)?.trim();
    });
  await expect.poll(focused).toBe(next);
});

test.each([
  ['Crib', CRIB],
  ['Nursery', NURSERY],
])('Enter deletes %s only on the button that says so', async (name, id) => {
  await restart();
  await openPage('cameras');
  const question = page.getByRole('alertdialog', { name: 'Delete' });
  // Opens the camera's menu and its question by keyboard, then presses the given keys. It returns
  // only when the question has gone, so the next call finds no old one.
  const answer = async (...keys: string[]) => {
    await page.getByRole('button', { name: `Options for ${name}` }).press('Enter');
    await page.getByRole('group', { name }).getByRole('button', { name: 'Delete' }).press('Enter');
    await question.waitFor();
    for (const key of keys) await page.keyboard.press(key);
    await question.waitFor({ state: 'detached' });
  };
  await answer('Enter');
  // The first Enter, without Tab, and this one on the second stop must both leave the camera
  // alone; two Tabs lead to the button that deletes.
  await answer('Tab', 'Enter'); // on "Cancel"
  expect(services.state.cameras.has(id)).toBe(true);
  await answer('Tab', 'Tab', 'Enter');
  await expect.poll(() => services.state.cameras.has(id)).toBe(false);
});

test('deleting a watched camera does not fetch the focus to the page that shows its picture', async () => {
  await restart();
  await openPage('monitor');
  await page.locator('.page-current label', { hasText: 'All cameras' }).click();
  await page.locator('.watch-cameras').click();
  const tile = page.locator('.camera-tile', { hasText: 'Nursery' });
  await tile.waitFor();
  await openPage('cameras');
  // The deletion is held back, so the question can close and the focus be taken away before the
  // camera really goes.
  services.fail('DELETE *', { held: true });
  await page.getByRole('button', { name: 'Options for Nursery' }).press('Enter');
  await page.getByRole('group', { name: 'Nursery' }).getByRole('button', { name: 'Delete' }).press('Enter');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).press('Enter');
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  // Now nothing has the focus, so if it is on the previous page at the end, the vanishing tile
  // must have brought it there.
  await page.locator(':focus').blur();
  services.fail('DELETE *', null);
  await tile.waitFor({ state: 'detached' });
  expect(await focusIsIn('.page-previous')).toBe(false);
});

test('cameras that could not be loaded are not shown as missing', async () => {
  // Set before the restart, so that the first loading of the cameras already fails.
  services.fail('GET /user/cameras', { status: 503 });
  services.set({ refuseSockets: 'busy' }); // else the window tries again by itself when its socket connects
  await restart();
  await openPage('cameras');
  const retry = page.locator('.page-current').getByRole('button', { name: 'Try again' });
  await retry.waitFor();
  services.fail('GET /user/cameras', null);
  await retry.click();
  await page.locator('.page-current').getByText('Nursery', { exact: true }).waitFor();
});

test.each([
  ['en', 0],
  ['he', 1],
])('while tiles fill the screen the sidebar comes at the edge and by key (%s)', async (language, side) => {
  await restart(language);
  await openPage('monitor');
  await page.locator('.page-current label', { hasText: 'Nursery' }).click();
  await page.locator('.watch-cameras').click();
  await page.locator('.camera-tiles').waitFor();
  // This button belongs to the panel, not to the page. The pattern fits any name that contains
  // "full screen", so the same locator can be used to leave it at the end.
  const windowButton = computer.panel.getByRole('button', { name: /full screen/i });
  await windowButton.click();

  const sidebar = page.locator('#desktop-sidebar');
  const hidden = () => sidebar.waitFor({ state: 'hidden' });
  await hidden();
  const width = await page.evaluate(() => innerWidth);
  // Measures from the edge where the sidebar is: in a window 1280 wide, 2 from the edge is x = 2
  // for English and x = 1278 for Hebrew, which runs from right to left.
  const x = (fromEdge: number) => (side ? width - fromEdge : fromEdge);
  await page.mouse.move(x(2), 300);
  await sidebar.waitFor();
  await page.mouse.move(x(100), 300);
  await page.mouse.move(x(500), 300);
  await hidden();

  await page.keyboard.press('F6');
  await sidebar.waitFor();
  await expect.poll(() => focusIsIn('.desktop-sidebar-monitor')).toBe(true);
  await page.keyboard.press('Escape');
  await hidden();

  await page.keyboard.press('F6');
  await openPage('settings');
  // Settings is not a page of tiles, so the sidebar stays although the window is still in full
  // screen.
  expect(await sidebar.isVisible()).toBe(true);
  // The next run uses the same window and has to find it out of full screen.
  await windowButton.click();
});
