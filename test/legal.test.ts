/*
 * Checks how the window asks for consent to the terms and the privacy policy, announces changes
 * and shows the texts, also when the server gives none. One window serves all tests. Each test
 * first sets what the services say about the two documents and then signs in, because the window
 * acts on that state once somebody is signed in. After each test the list of faults must be empty,
 * so an unexpected fault fails the test that caused it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Services } from '../dev/services';
import { type AppWindow, startAppWindow } from './support/app-window';
import { keepStarted } from './support/keep-started';

const ACCEPT = 'POST /legal/accept';
const TEXT = 'GET /legal/documents/*';

let app: AppWindow;
let services: Services;
async function start(): Promise<void> {
  app = await startAppWindow();
  services = app.services;
}
keepStarted(start, () => app?.end());
// Taking the faults out of the list while checking them keeps those of one test from failing the
// next.
afterEach(() => expect(app.faults.splice(0)).toEqual([]));
beforeEach(() => services.reset());

const byId = (id: string) => app.main.getByTestId(id);

test('the gate stands until all is accepted, also when the server refuses one document', async () => {
  services.set({ legal: { terms: 'required', privacy: 'required' } });
  await app.signIn();
  await byId('legal-gate').waitFor();
  await byId('legal-gate-read-terms').click();
  await byId('legal-document-text').getByRole('heading', { level: 1 }).waitFor();
  await app.main.keyboard.press('Escape');
  await byId('legal-gate-reader').waitFor({ state: 'detached' });
  // Closing the reader must give the focus back to the button that opened it.
  expect(await byId('legal-gate-read-terms').evaluate((button) => button === document.activeElement)).toBe(true);

  // Whatever is covered is out of the keyboard's reach.
  for (let presses = 0; presses < 12; presses++) {
    await app.main.keyboard.press('Tab');
    expect(await app.main.evaluate(() => document.activeElement?.closest('.view, .panel'))).toBeNull();
  }

  // Counted beforehand, because the calls of earlier sign-ins may still be in the list.
  const accepted = app.calls(ACCEPT).length;
  services.fail(ACCEPT, { status: 500, times: 1 });
  await byId('legal-gate-accept').click();
  await byId('legal-gate-error').waitFor();
  await byId('legal-gate-accept').click();
  await byId('legal-gate').waitFor({ state: 'detached' });
  // Three calls: one that was refused and one that succeeded for each of the two documents. A
  // fourth would mean that something already accepted was sent again.
  expect(app.calls(ACCEPT)).toHaveLength(accepted + 3);
});

test('declining asks, then signs out; the account can be deleted instead', async () => {
  services.set({ legal: { terms: 'required', privacy: 'accepted' } });
  await app.signIn();
  await byId('legal-gate-delete').click();
  await app.current('delete-account').waitFor();
  expect(await byId('legal-gate').count()).toBe(0);

  // Going back from the deletion page brings the gate up again, so leaving that page is no way
  // around it.
  await app.main.goBack();
  await byId('legal-gate-decline').click();
  await app.main.locator('.dialog.modal-in').getByText('Cancel').click();
  await byId('legal-gate-decline').click();
  // Changed before the sign-out is confirmed, so that it already holds when the window comes to
  // the login page.
  services.set({ signIn: 'form' });
  await app.main.locator('.dialog.modal-in').getByText('OK', { exact: true }).click();
  await app.current('login').waitFor();
  expect(await app.stored()).toEqual([]);
});

test('a change that is only announced can be read and put away; the app has its own text without a server', async () => {
  services.set({ legal: { terms: 'accepted', privacy: 'notice' } });
  services.fail(TEXT, { status: 503 });
  await app.signIn({ app_language: 'de' });
  // Reads the property from the root element's own style; it is an empty text while no notice is
  // shown, which is what the end of this test expects.
  const height = () =>
    app.main.evaluate(() => document.documentElement.style.getPropertyValue('--dm-legal-notice-height'));
  await byId('legal-notice').waitFor();
  expect(await height()).toMatch(/^\d+px$/);
  await byId('legal-notice').getByRole('button').first().click();
  await byId('legal-translation').getByRole('heading', { level: 1 }).waitFor();
  await byId('legal-gate-reader-close').click();
  await app.main.locator('.desktop-sidebar-settings').click();
  await app.current('settings').getByText('Sprache', { exact: true }).click();
  const languages = app.current('settings-language').locator('#settings-language-list label');
  // A trial makes Playwright scroll and check that the label can be hit, but does not click, so
  // the language stays German.
  await languages.last().click({ trial: true }); // it can be scrolled from under the notice
  await byId('legal-notice-ok').click();
  await byId('legal-notice').waitFor({ state: 'detached' });
  expect(await height()).toBe('');

  await app.main.locator('.desktop-sidebar-legal').click();
  // The bracket in the pattern forbids an addition in parentheses after the date.
  await expect.poll(() => byId('legal-accepted-privacy').textContent()).toMatch(/^Akzeptiert am [^(]+$/);
  await byId('legal-item-terms').click();
  const text = app.main.locator('.legal-sheet.modal-in .legal-translation[lang=de]');
  await text.getByRole('heading', { level: 2 }).last().scrollIntoViewIfNeeded();
  await app.main.keyboard.press('Escape');
  await text.waitFor({ state: 'detached' });
});

test('without a network both documents show in the chosen language wherever they can be read', async () => {
  const titles = { terms: 'תנאי השימוש של Dormelo', privacy: 'מדיניות הפרטיות של Dormelo' };
  // The keys of the titles are also the ids of the documents, from which the callers build their
  // selectors. Each text must have gone before the next is opened, or the locator could meet both.
  const readBoth = async (open: (id: string) => Promise<void>, close: () => Promise<void>) => {
    for (const [id, title] of Object.entries(titles)) {
      await open(id);
      const text = app.main.locator('.legal-translation[lang=he][dir=rtl]');
      await text.getByRole('heading', { level: 1, name: title }).waitFor();
      await close();
      await text.waitFor({ state: 'detached' });
    }
  };
  const closeSheet = () => app.main.keyboard.press('Escape');

  services.fail(TEXT, { status: 503 });
  services.set({ legal: { terms: 'required', privacy: 'required' } });
  await app.signIn({ app_language: 'he' });
  await readBoth(
    (id) => byId(`legal-gate-read-${id}`).click(),
    () => byId('legal-gate-reader-close').click(),
  );
  await byId('legal-gate-accept').click();
  await app.main.locator('.desktop-sidebar-legal').click();
  await readBoth((id) => byId(`legal-item-${id}`).click(), closeSheet);

  // The refused sign-in leads to the registration form, the place where the documents can be read
  // without an account.
  services.set({ signIn: { error: 'access_denied' } });
  await app.startAnew({ app_language: 'he' });
  await app.main.getByRole('alertdialog').getByRole('button').click();
  await byId('sign-in-shield-actions').getByRole('button').last().click();
  // Space on the box for "terms", the input termsAccepted, opens the document.
  await readBoth((id) => app.current('register').locator(`input[name=${id}Accepted]`).press('Space'), closeSheet);
});
