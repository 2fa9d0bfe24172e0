import { expect, test } from 'vitest';
import { type AppWindow, LOGOUT, startAppWindow } from './support/app-window';
import { desktopOf } from './support/desktop';
import { keepStarted } from './support/keep-started';

let app: AppWindow;
async function start(): Promise<void> {
  app = await startAppWindow();
}
keepStarted(start, () => app?.end());

test.each([
  ['en', 'left'],
  ['he', 'right'],
])('in %s the sidebar hides itself beside full-screen cameras, and comes back from the %s', async (language, side) => {
  await app.signIn({ app_language: language });
  const { main } = app;
  /** So many pixels from the sidebar's edge of the window. */
  const point = async (distance: number) => {
    const width = await main.evaluate(() => innerWidth);
    await main.mouse.move(side === 'left' ? distance : width - 1 - distance, 400);
  };
  const sidebar = main.locator('#desktop-sidebar');
  /** How much of the sidebar can be seen. */
  const shown = () =>
    sidebar.evaluate((panel) => {
      const { left, right } = panel.getBoundingClientRect();
      const isVisible = getComputedStyle(panel).visibility === 'visible';
      return isVisible ? Math.min(right, innerWidth) - Math.max(left, 0) : 0;
    });
  const hasFocus = () => sidebar.evaluate((panel) => panel.contains(document.activeElement));

  await expect.poll(shown).toBe(240);
  await main.locator('.camera-choice').first().click();
  await main.locator('.watch-cameras').click();
  await main.locator('.camera-tile').waitFor();
  await point(600);
  const { windowCard } = desktopOf(app.computer);
  await windowCard.getByRole('button', { name: 'Full screen' }).click();
  await expect.poll(shown).toBe(0);

  await point(2);
  await expect.poll(shown).toBe(240);
  expect(await hasFocus()).toBe(false);
  await point(120);
  await point(600);
  await point(120); // back in time
  await point(600);
  await expect.poll(shown).toBe(0);

  const stop = main.locator('.tile-stop');
  await stop.focus();
  await main.keyboard.press('F6');
  await expect.poll(hasFocus).toBe(true);
  expect(await main.evaluate(() => document.activeElement?.textContent)).toBeTruthy();
  await expect.poll(shown).toBe(240);
  await main.keyboard.press('Escape');
  await expect.poll(shown).toBe(0);
  expect(await stop.evaluate((button) => button === document.activeElement)).toBe(true);

  await windowCard.getByRole('button', { name: 'Leave full screen' }).click();
  await expect.poll(shown).toBe(240);
});

test('in a narrow window the menu takes the keyboard, and gives it back', async () => {
  const { main } = app;
  const { keyboard } = main;
  await main.setViewportSize({ width: 640, height: 553 });
  await app.signIn();
  const button = main.locator('.navbar-menu-btn');
  const menu = main.locator('.desktop-sidebar.panel-in');
  const closed = () => main.locator('.desktop-sidebar').waitFor({ state: 'hidden' });
  const hasFocus = (selector: string) => main.locator(`${selector}:focus`).count();

  const open = async () => {
    await button.press('Enter');
    await expect.poll(() => hasFocus('.desktop-sidebar-monitor a')).toBe(1);
  };

  await open();
  await keyboard.press('Escape');
  await closed();
  expect(await hasFocus('.navbar-menu-btn')).toBe(1);

  await open();
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await app.current('cameras').waitFor();
  await closed();

  await open();
  await menu.getByRole('button', { name: 'Sign out' }).press('Tab'); // out of the menu
  await closed();

  await open();
  await menu.getByRole('button', { name: 'Sign out' }).press('Enter');
  const question = main.getByRole('alertdialog', { name: 'Stop sharing?' });
  await question.waitFor();
  await keyboard.press('Enter'); // a second press does no harm
  await question.waitFor({ state: 'detached' });
  expect(await hasFocus('.navbar-menu-btn')).toBe(1);

  // Docked, it leaves the keyboard to whoever uses the page.
  await main.locator('.navbar-profile-btn').focus();
  await main.setViewportSize({ width: 1000, height: 553 });
  await main.locator('.desktop-sidebar.panel-in-breakpoint').waitFor();
  expect(await hasFocus('.navbar-profile-btn')).toBe(1);
  expect(app.calls(LOGOUT)).toEqual([]);
});

test('a menu that was open when the window grew leaves the page free', async () => {
  const { main } = app;
  await main.setViewportSize({ width: 800, height: 400 });
  await app.signIn();
  await main.locator('.navbar-menu-btn').click();
  await main.locator('.desktop-sidebar.panel-in').waitFor();
  await main.setViewportSize({ width: 1000, height: 400 });
  await main.locator('.desktop-sidebar.panel-in-breakpoint').waitFor();
  const content = main.locator('.page-current .page-content');
  await content.hover();
  await main.mouse.wheel(0, 100);
  await expect.poll(() => content.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
});
