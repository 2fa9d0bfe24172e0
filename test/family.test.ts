// A new family from nothing, on two computers: the first one becomes a camera, the second one watches it.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { CRIB, NURSERY } from '../dev/services';
import { SIGN_IN_PAGE } from './support/app-window';
import { WINDOW } from './support/desktop';
import { keepStarted } from './support/keep-started';
import { FAKE_DEVICES, type Parent, parentAt } from './support/parent';
import type { RunningApp } from './support/start-app';
import { startWorld, type World } from './support/world';

/**
 * Both tests share these, and the second goes on from what start() and the first one left behind:
 * it looks for the camera "Attic", which is created only once, in start().
 */
let world: World;
let nora: Member;
let omar: Member;
async function start(): Promise<void> {
  world = await startWorld();
  // The world has to be assigned before this, as memberAt() starts its computer through it. Each
  // later step waits for both parents, so neither signs in before both accounts exist.
  [nora, omar] = await Promise.all([memberAt('Nora', 'nora@example.org'), memberAt('Omar', 'omar@example.org')]);
  await Promise.all([nora.register(), omar.register()]);
  await Promise.all([nora.signIn(), omar.signIn()]);
  await nora.openPage('cameras');
  await nora.current('cameras').getByText('Set up a phone camera').click();
  await nora.page.locator('.new-camera-form input').fill('Attic');
  await nora.button('Submit').click();
  await nora.current('cameras').getByText('Attic', { exact: true }).waitFor();
}
// If startWorld() itself fails, the variable is still unset when the clean-up runs, hence the
// question mark.
keepStarted(start, () => world?.close());

type Member = Awaited<ReturnType<typeof memberAt>>;

/**
 * Starts a computer of its own for one parent and ties all helpers to its page. What parentAt()
 * offers is spread into the same object, so a test calls watch(), close() and openPage() on one
 * member.
 */
async function memberAt(firstName: string, email: string) {
  const computer: RunningApp = await world.startComputer({ args: FAKE_DEVICES });
  const page: Page = await computer.page(WINDOW);
  const parent: Parent = parentAt(page);
  // The name goes into the selector without quotes, so it must be a plain CSS identifier such as
  // "invite-user".
  const current = (name: string) => page.locator(`.page-current[data-name=${name}]`);
  const button = (name: string) => page.getByRole('button', { name, exact: true });

  // Waits until the sheet has left the document, because the next call looks for the same classes
  // and could otherwise find the sheet that is still closing.
  async function acceptDocument(row: string): Promise<void> {
    await page.getByText(row, { exact: true }).click();
    await page.locator('.legal-sheet.modal-in').getByText('Accept', { exact: true }).click();
    await page.locator('.legal-sheet.modal-in').waitFor({ state: 'detached' });
  }

  return {
    ...parent,
    email,
    folder: computer.folder,
    current,
    button,
    openPage: (name: string) => page.locator(`.desktop-sidebar-${name}`).click(),
    async register(): Promise<void> {
      // The sign-in page has opened beside the window by now; it is closed and the attempt
      // cancelled before the window is asked for a new account.
      await (await computer.page(SIGN_IN_PAGE)).close();
      await button('Cancel').click();
      await button('Create account').click();
      const password = 'Sleep-well-12';
      const texts = { Email: email, 'First name': firstName, 'Last name': 'Novak', Password: password };
      // The keys are the labels of the form. They must match exactly, since "Password" would
      // otherwise also find "Confirm password".
      for (const [label, text] of Object.entries(texts)) await page.getByLabel(label, { exact: true }).fill(text);
      await page.getByLabel('Confirm password').fill(password);
      await acceptDocument('Read the Terms of Service');
      await acceptDocument('Read the Privacy Policy');
      await button('Create account').click();
      await parent.close('Your account was created.');
      await current('login').waitFor({ state: 'attached' });
    },
    // Another address than the member's own lets a second user sign in at the same computer, as
    // the deletion test does.
    async signIn(login = email): Promise<void> {
      await button('Sign in').click();
      const browser = await computer.page(SIGN_IN_PAGE);
      await browser.getByLabel('Email').fill(login);
      await browser.getByRole('button', { name: 'Sign in' }).click();
      await current('monitor').waitFor();
    },
  };
}

/** What Chromium has learnt from forms for later ones, which Electron never does, and the journal of each change to it. */
const FORM_MEMORY = /^(Login|Web) Data/;

/** Which of the words the window and the files of this computer hold; a stored token counts as one. */
async function tracesOf({ page, folder }: Member, words: string[]): Promise<string[]> {
  // Runs inside the page: the first text holds both storages and the names of the stored tokens,
  // not their values, and the second is the document as it stands.
  const seen = await page.evaluate(async () => {
    const tokens = await dormeloDesktop?.secureStorage.keys();
    return [JSON.stringify([{ ...localStorage }, { ...sessionStorage }, tokens]), document.documentElement.outerHTML];
  });
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile() && !FORM_MEMORY.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name));
  // Latin-1 turns each byte into one character, so databases and other binary files can be
  // searched like text. A file that can't be read, for example because it has gone since the
  // listing, counts as empty.
  const texts = await Promise.all(files.map((file) => readFile(file, 'latin1').catch(() => '')));
  // The result keeps the order of the words, with the three token names last, so that a test can
  // compare it with a fixed list.
  return [...words, 'accessToken', 'refreshToken', 'idToken'].filter((word) =>
    [...seen, ...texts].some((text) => text.includes(word)),
  );
}

/** The link of the last invitation, as the page's address. */
function invitationFor(email: string): string {
  const mail = world.services.log.findLast(({ service, name }) => service === 'mail' && name === email);
  // Cuts off whatever stands before the path: "Join: host/invite/abc" becomes "#!/invite/abc". The
  // dot stops at a line break, so the link has to be in the first line. Without a mail the result
  // is the text "undefined".
  return String(mail?.body).replace(/^.*(?=\/invite\/)/, '#!');
}

test('of two people who have registered, one watches the camera of the other until that ends', async () => {
  await nora.openPage('cameras');
  await nora.current('cameras').getByText('Attic', { exact: true }).click();
  await nora.button('Start camera').click();
  await nora.page.locator('.dark-screen-button').waitFor();

  await nora.openPage('settings');
  await nora.button('Add family member').press('Enter');
  for (const key of ['Tab', 'Enter']) await nora.page.keyboard.press(key);
  // The blank and the capitals are on purpose: the mail and the list of members are searched for
  // the address in small letters, so it has to be normalised on the way.
  await nora.current('invite-user').getByLabel('Email').fill(` ${omar.email.toUpperCase()}`);
  await nora.button('Send invitation').click();
  await nora.close('User invited');
  // A locator is looked up anew at each use, so this one still serves after the invitation has
  // been accepted.
  const members = nora.current('settings').locator('#account-member-0');
  await members.getByText(omar.email).waitFor();

  await omar.page.evaluate((address) => location.assign(address), invitationFor(omar.email));
  // A new hash alone does not load the page again; the reload makes the app start at the
  // invitation.
  await omar.page.reload();
  await omar.current('invite').getByText(`Please accept your invite from ${nora.email}`).waitFor();
  await omar.button('Accept Invite').click();
  await omar.close('You can now watch the cameras of this family.');
  await omar.openPage('monitor');
  await omar.watch('Attic');
  await omar.expectPicture('Attic');

  await members.getByRole('button').first().click();
  await members.getByRole('button', { name: 'Remove' }).click();
  await nora.page.locator('.dialog.modal-in').getByText('OK', { exact: true }).click();
  // The second parent does nothing here: the removal has to reach a window that is just showing
  // the picture.
  await omar.close('Your access to this camera was removed.');
  await expect.poll(() => omar.page.locator('.camera-choice, .camera-tile').count()).toBe(0);
}, 60_000);

test('a deletion ends all streams without an alarm, and nobody finds anything of the last user', async () => {
  const { services } = world;
  services.state.invite('a1', nora.email).status = 'accepted';
  await services.startCamera({ camera: NURSERY });
  services.setRelayOnline(CRIB, !services.state.cameras.get(CRIB)?.ip?.relayOnline); // so that she hears of her cameras
  await nora.openPage('monitor');
  await nora.watch('Nursery');
  await nora.expectPicture('Nursery');
  const words = [nora.email, 'Nora', 'Novak', 'Attic', 'Nursery'];
  // Proves that the search finds traces while there are some; without it the empty list after the
  // deletion would say little.
  expect(await tracesOf(nora, words)).toEqual(expect.arrayContaining(['Attic', 'Nursery', 'accessToken']));

  await nora.openPage('settings');
  await nora.current('settings').getByText('Delete account').click();
  await nora.page.getByText('I understand that this action is permanent').click();
  await nora.button('Permanently delete account').click();
  await nora.page.locator('.dialog.modal-in').getByText('OK', { exact: true }).click();
  await nora.page.getByText('Account deleted', { exact: true }).waitFor();
  // Asked repeatedly, as files and storage may be cleared a little after the page says that the
  // account is gone.
  await expect.poll(() => tracesOf(nora, words)).toEqual([]);
  expect([await nora.loudness(), await nora.page.locator('.dialog').count()]).toEqual([0, 0]);

  // The next user of that computer, who signs out again.
  await nora.button('Return to sign in').click();
  await nora.signIn(omar.email);
  // Both pages are visited so that the window loads data for the new user before the traces of the
  // first one are looked for.
  await nora.openPage('cameras');
  await nora.openPage('profile');
  await nora.page.locator('input[name=email]').waitFor();
  expect(await tracesOf(nora, words)).toEqual(['accessToken', 'refreshToken', 'idToken']);
  await nora.signOut();
  await nora.current('login').waitFor({ state: 'attached' });
  // Now the second user's own address and name must be gone too, along with the tokens.
  await expect.poll(() => tracesOf(nora, [...words, omar.email, 'Omar'])).toEqual([]);
}, 60_000);
