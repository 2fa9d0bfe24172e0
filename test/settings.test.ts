import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Services } from '../dev/services';
import { SUPPORTED_LOCALES } from '../src/shared/i18n';
import { type AppWindow, startAppWindow } from './support/app-window';
import { desktopOf } from './support/desktop';
import { keepStarted } from './support/keep-started';
import { readObjects } from './support/live-objects';

let app: AppWindow;
let services: Services;
async function start(): Promise<void> {
  app = await startAppWindow();
  services = app.services;
}
keepStarted(start, () => app?.end());
afterEach(() => expect(app.faults.splice(0)).toEqual([]));
beforeEach(() => services.reset());

async function openSettings(preferences?: Record<string, string>): Promise<void> {
  await app.signIn(preferences);
  await app.main.locator('.desktop-sidebar-settings').click();
  await app.current('settings').locator('#account-plan').waitFor();
}
/**
 * The catalogues and legal texts that a page has fetched, apart from those it always has. The window and the tray have a
 * catalogue each.
 */
async function languagesOf(page: Page): Promise<string[]> {
  const files = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
  const names = [...new Set(files)].map((file) => /([^/]+)-[^/]{8}\.js$/.exec(file)?.[1] ?? '');
  const isText = (name: string) => SUPPORTED_LOCALES.includes(name.replace(/^(terms|privacy)-/, '')) && name !== 'es';
  return names.filter(isText);
}
const row = (id: string) => app.main.locator(`.page-current #${id}`);
const dialog = () => app.main.locator('.dialog.modal-in');

test('plan, people and payments; all who could not be removed are back in the list, and so is a family', async () => {
  services.state.invite('a1', 'grandma@example.org');
  services.state.invite('a1', 'grandpa@example.org');
  await openSettings();
  const people = () => app.main.locator('[id^=account-member-] .item-title').allTextContents();
  await expect.poll(async () => (await people()).length).toBeGreaterThan(1);
  const before = await people();
  const first = row('account-member-0');
  await first.getByRole('img', { name: 'Invitation sent' }).waitFor();
  const placeOfName = async () => (await first.getByText(before[0] ?? '').boundingBox())?.x;
  const place = await placeOfName();
  await first.getByRole('button').first().click();
  await first.getByRole('button', { name: 'Remove' }).hover(); // waits until nothing moves
  expect(await placeOfName()).toBe(place);
  await app.main.keyboard.press('Escape');

  services.fail('DELETE /account/*', { held: true });
  for (const left of [before.length - 1, before.length - 2]) {
    await row('account-member-0').getByRole('button').first().click();
    await row('account-member-0').getByRole('button', { name: 'Remove' }).click();
    await dialog().getByText('OK', { exact: true }).click();
    await expect.poll(async () => (await people()).length).toBe(left);
  }
  services.fail('DELETE /account/*', { status: 500 });
  for (const _ of [1, 2]) {
    await dialog().getByText('Error deleting account member').waitFor();
    await dialog().getByText('OK', { exact: true }).click();
  }
  await expect.poll(people).toEqual(before);

  services.fail('DELETE /account/*', { held: true });
  await row('shared-account-0').getByRole('button').first().click();
  await row('shared-account-0').getByRole('button', { name: 'Leave family' }).click();
  await dialog().getByText('OK', { exact: true }).click();
  await row('shared-account-0').waitFor({ state: 'detached' });
  services.fail('DELETE /account/*', { status: 500 });
  await dialog().getByText('Error removing shared account').waitFor();
  await dialog().getByText('OK', { exact: true }).click();
  await row('shared-account-0').waitFor();

  // The answer is lost, but the list then shows that it has worked: there is nothing to tell.
  services.fail('DELETE /account/*', null);
  await app.main.route('**/account/a2/user', async (route) => {
    await route.fetch();
    await route.abort();
  });
  const reloaded = app.main.waitForResponse('**/user/accounts');
  await row('shared-account-0').getByRole('button').first().click();
  await row('shared-account-0').getByRole('button', { name: 'Leave family' }).click();
  await dialog().getByText('OK', { exact: true }).click();
  await reloaded;
  await row('shared-account-0').waitFor({ state: 'detached' });

  await row('account-plan').getByRole('button').first().click();
  await row('account-plan').getByRole('button', { name: 'View payment history' }).click();
  await app.main.locator('.payment-history.modal-in #payment-0').waitFor();
  await app.main.locator('.payment-history').getByText('Close').click();
  await app.main.locator('.payment-history.modal-in').waitFor({ state: 'detached' });
});

test('without its plan, people and payments the page says so, and tries again', async () => {
  services.state.invite('a1', 'grandma@example.org');
  const calls = ['GET /user/subscription', 'GET /account/a1/members', 'GET /user/payment-history'];
  const nobody = app.main.getByText('No one has access to your cameras yet');
  for (const call of calls) services.fail(call, { held: true });
  await app.signIn();
  await app.main.locator('.desktop-sidebar-settings').click();
  await row('account-plan-loading').getByText('Loading…').waitFor();
  expect(await nobody.count()).toBe(0);
  for (const call of calls) services.fail(call, { status: 503 });
  await row('account-plan-retry').waitFor();
  expect(await nobody.count()).toBe(0);
  services.fail('GET /user/subscription', null);
  await row('account-plan-retry').click();
  await row('account-plan').getByRole('button').first().click();
  expect(await row('account-plan').textContent()).not.toContain('/ 5');
  await row('account-plan').getByRole('button', { name: 'View payment history' }).click();
  for (const call of ['GET /account/a1/members', 'GET /user/payment-history']) services.fail(call, null);
  await app.main.locator('.payment-history').getByRole('button', { name: 'Try again' }).click();
  await app.main.locator('#payment-0').waitFor();
  await row('account-member-0').waitFor();
  expect(await row('account-plan').textContent()).toContain('1 / 5');
});

test('a language is chosen by keyboard, comes then and not earlier, and the whole app follows', async () => {
  const desktop = desktopOf(app.computer);
  await openSettings();
  const popover = await desktop.openPopover();
  await popover.getByText('Sharing', { exact: true }).waitFor();
  expect([await languagesOf(app.main), await languagesOf(popover)]).toEqual([[], []]);

  await app.current('settings').getByText('Language', { exact: true }).click();
  const hebrew = app.current('settings-language').locator('input[value=he]');
  await hebrew.focus();
  await app.main.keyboard.press('Space');
  for (const page of [app.main, popover]) {
    await expect
      .poll(() => page.evaluate(() => [document.documentElement.lang, document.documentElement.dir]))
      .toEqual(['he', 'rtl']);
    expect(await languagesOf(page)).toEqual(['he']);
  }
  await expect.poll(() => desktop.menu()).toContain('פתיחת Radadaz Ozoraro');

  await app.main.goBack();
  await app.current('settings').waitFor();
  await app.restart();
  await app.current('monitor').waitFor();
  expect(await app.main.evaluate(() => document.documentElement.dir)).toBe('rtl');
  expect(await languagesOf(app.main)).toEqual(['he']);

  // A Latin name, too, begins at the field's right edge.
  await app.main.locator('.desktop-sidebar-profile').click();
  const name = app.current('profile').getByRole('textbox').first();
  expect(await name.evaluate((field) => getComputedStyle(field).textAlign)).toBe('right');
});

test('the thumbnails go off after a question, and back on when that fails', async () => {
  await openSettings();
  await app.current('settings').getByText('Privacy & Security').click();
  const thumbnails = app.current('settings-privacy-security').getByRole('checkbox', { name: 'Camera thumbnails' });
  await expect.poll(() => thumbnails.isEnabled()).toBe(true);
  const saves = () => app.calls('PUT /account/a1/settings').map(({ body }) => body);
  const before = saves().length;
  const turnOff = async (answer: string) => {
    await app.main.locator('.page-current .toggle').first().click();
    await dialog().getByText(answer, { exact: true }).click();
  };
  await turnOff('Cancel');
  expect([await thumbnails.isChecked(), saves().length]).toEqual([true, before]);
  services.fail('PUT /account/*', { status: 500, times: 1 });
  await turnOff('OK');
  await dialog().getByText('OK', { exact: true }).click();
  expect(await thumbnails.isChecked()).toBe(true);
  await turnOff('OK');
  await expect.poll(() => thumbnails.isChecked()).toBe(false);
});

test('the alerts of a camera wait for the cameras and for the saved settings', async () => {
  await openSettings();
  await app.current('settings').getByText('Monitor & alerts').click();
  const page = app.current('settings-monitor-alerting');
  const nursery = page.getByRole('region', { name: 'Nursery' });
  const tryAgain = page.getByRole('button', { name: 'Try again' });
  await nursery.waitFor();
  services.fail('GET /user/noise-alerts', { status: 503 });
  services.fail('GET /user/cameras', { status: 503 });
  await app.main.reload();
  for (const call of ['GET /user/noise-alerts', 'GET /user/cameras']) {
    await tryAgain.click();
    services.fail(call, null);
  }
  await tryAgain.or(nursery).dispatchEvent('click'); // the last try may have found all already
  await nursery.getByRole('button', { name: 'Any sound' }).click();
  await nursery.getByRole('button', { name: 'Pause alerts' }).click();
  await page.getByText(/^Alerts paused until/).waitFor();
});

test('a reloaded page finds its data', async () => {
  services.state.invite('a1', 'grandma@example.org');
  await openSettings();
  await app.main.reload();
  await row('account-member-0').waitFor();
  await app.current('settings').getByText('Privacy & Security').click();
  const thumbnails = app.current('settings-privacy-security').getByRole('checkbox', { name: 'Camera thumbnails' });
  await expect.poll(() => thumbnails.isEnabled()).toBe(true);
  await app.main.reload();
  await expect.poll(() => thumbnails.isEnabled()).toBe(true);
});

test('a visit leaves nothing behind', async () => {
  await openSettings();
  const { main } = app;
  for (const page of ['monitor', 'settings', 'monitor']) {
    await main.locator(`.desktop-sidebar-${page}`).click();
    await app.current(page).waitFor();
  }
  const countLeft = () =>
    readObjects(
      main,
      'HTMLDivElement',
      (all: HTMLDivElement[]) =>
        all.filter(({ isConnected, classList }) => !isConnected && classList.contains('payment-history')).length,
    );
  await expect.poll(countLeft).toBe(0);
});
