/*
 * Takes the forms and questions around an account through failures, slow servers and lost answers,
 * and checks what the user is told and what reaches the server. Two helpers carry most of it:
 * sendInVain lets a call fail in three ways, and sendOnce then lets it succeed slowly while
 * pressing again. One window serves the tests, and the services are reset before each of them.
 * Held answers are released within a test to fix the order in which things arrive.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { REFRESH, REFUSED, type Services } from '../dev/services';
import { type AppWindow, SIGN_IN_PAGE, startAppWindow } from './support/app-window';
import { keepStarted } from './support/keep-started';

let app: AppWindow;
let services: Services;
async function start(): Promise<void> {
  app = await startAppWindow();
  services = app.services;
  await app.signIn();
}
keepStarted(start, () => app?.end());
// Taking the faults out while checking them empties the list, so a fault fails the test it
// happened in and not the ones after it.
afterEach(() => expect(app.faults.splice(0)).toEqual([]));
beforeEach(() => services.reset());

const dialog = () => app.main.locator('.dialog.modal-in');
const closeDialog = () => dialog().getByText('OK', { exact: true }).click();
/**
 * Looks on the current page only, so a button of the same name in a dialog or on a page behind is
 * left alone.
 */
const press = (name: string, options?: { force: boolean }) =>
  app.main.locator('.page-current').getByRole('button', { name, exact: true }).click(options);

/** Goes to a page that no button leads to from here. */
async function open(path: string, name: string): Promise<void> {
  // Assigning a hash loads nothing by itself; the reload makes the app start afresh at the new
  // address.
  await app.main.evaluate((address) => location.assign(address), `#!${path}`);
  await app.main.reload();
  await app.current(name).waitFor();
}

async function openInvitation(email: string): Promise<void> {
  // The invitation is made in the services first, as its address needs both the id and the
  // signature that come back.
  const { inviteId, signed } = services.state.invite('a2', email);
  await open(`/invite/${inviteId}?signed=${signed}`, 'invite');
}

/**
 * One call to the server as a user triggers it, in the form that sendInVain and sendOnce share.
 */
interface Sending {
  /** As the services' log names it; a '*' at the end stands for any text. */
  call: string;
  /**
   * The exact name of the button on the current page.
   */
  button: string;
  /** Answers the question that the button asks. */
  confirm?: () => Promise<void>;
  /** What the user reads when the server says "Taken". */
  refused?: string;
}

/** Whatever goes wrong, the user is told, and can try again. */
async function sendInVain({ call, button, confirm, refused = 'Taken' }: Sending): Promise<void> {
  // In turn: a refusal with a message, a refusal without one, and a connection that closes with no
  // answer. The text beside each is what the dialog has to show.
  const failures: [Parameters<Services['fail']>[1], string][] = [
    [{ status: 400, body: { message: 'Taken' } }, refused],
    [{ status: 400 }, 'Request failed with status code 400'],
    [{ end: 'closed' }, 'Check your internet connection and try again.'],
  ];
  for (const [failure, text] of failures) {
    services.fail(call, failure);
    await press(button);
    await confirm?.();
    await dialog().getByText(text).waitFor();
    await app.main.keyboard.press('Enter');
    // The next round presses the button again, which an open dialog would still cover.
    await dialog().waitFor({ state: 'detached' });
  }
}

/** While the server is slow, a second press finds the button covered, by mouse as by keyboard. */
async function sendOnce({ call, button, confirm }: Sending): Promise<void> {
  const count = () => services.log.filter(({ name }) => name.startsWith(call.replace('*', ''))).length;
  // The log may already hold the failed tries of sendInVain, so what counts is the difference.
  const before = count();
  const progress = dialog().and(app.main.locator('.dialog-preloader'));
  // The second of delay leaves time to press again while the first call is still under way.
  services.fail(call, { delay: 1_000 });
  await press(button);
  await confirm?.();
  // This Enter follows at once, without waiting for the progress dialog; the one below comes while
  // that dialog is shown.
  await app.main.keyboard.press('Enter');
  await progress.waitFor();
  await app.main.keyboard.press('Enter');
  // Without force, the click would wait for the cover to go away and then really press the button
  // a second time.
  await press(button, { force: true });
  await progress.waitFor({ state: 'detached' });
  expect(count()).toBe(before + 1);
}

const EMAIL = 'somebody@example.org';
const NEW_USER = ['Anna', 'Novak', 'Sleep-well-12', 'Sleep-well-12'];

test.each([
  ['register', '/register', [EMAIL, ...NEW_USER], { call: 'POST /auth/register', button: 'Create account' }],
  ['invite', '', NEW_USER, { call: 'POST /invite/*', button: 'Create account' }],
  ['invite-user', '/invite/user', [EMAIL], { call: 'PUT /account/a1/invite-user', button: 'Send invitation' }],
  ['bug-report', '/bug-report', ['No sound', 'Since today'], { call: 'POST /user/bug-report', button: 'Submit' }],
  [
    'profile',
    '/profile',
    ['Anna', 'Novak'],
    { call: 'POST /user/profile', button: 'Save', refused: 'Request failed with status code 400' },
  ],
] satisfies [string, string, string[], Sending][])(
  '%s: whatever goes wrong, nothing typed is lost, and nothing is sent twice',
  async (name, path, texts, sending) => {
    // The invitation has an empty path in the table, as its address exists only once it has been
    // made.
    if (path) await open(path, name);
    else await openInvitation(EMAIL);
    if (name === 'profile') await press('Edit');
    // The texts are filled in by position, so they must stand in the order of the fields. File and
    // radio inputs and disabled fields are left out, as they take no text here.
    const fields = app.current(name).locator(':is(input:not([type=file], [type=radio]), textarea):enabled');
    for (const [index, text] of texts.entries()) await fields.nth(index).fill(text);
    // Both forms that create an account ask for the two documents to be accepted. Each sheet must
    // be gone before the next one is opened, or the wrong one could be taken for it.
    if (sending.button === 'Create account') {
      for (const document of ['Read the Terms of Service', 'Read the Privacy Policy']) {
        await app.main.getByText(document, { exact: true }).click();
        await app.main.locator('.legal-sheet.modal-in').getByText('Accept', { exact: true }).click();
        await app.main.locator('.legal-sheet.modal-in').waitFor({ state: 'detached' });
      }
    }
    await sendInVain(sending);
    // Compares the whole list, so a field too many fails as well as a text that was lost. It has
    // to come before the sending that succeeds, which may leave the form.
    expect(await Promise.all((await fields.all()).map((field) => field.inputValue()))).toEqual(texts);
    await sendOnce(sending);
  },
);

test('an invitation whose answer gets lost is no error once the list has the person', async () => {
  await open('/invite/user', 'invite-user');
  // Lets the request reach the server but drops the answer, so the person is invited while the
  // window sees a failed call. It applies once, so later requests pass untouched.
  await app.main.route(
    '**/invite-user',
    async (route) => {
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  await app.current('invite-user').getByLabel('Email').fill(EMAIL);
  await press('Send invitation');
  await dialog().getByText('User invited', { exact: true }).waitFor();
});

test.each([
  ['Accept Invite', 'You can now watch the cameras of this family.'],
  ['Decline Invite', 'You declined the invitation.'],
])('%s: whatever goes wrong, the answer can be given again, and counts once', async (button, text) => {
  const sending = { call: 'PUT /invite/*', button };
  await openInvitation('ann@example.org');
  // The failures come first, since the invitation can be answered successfully just once.
  await sendInVain(sending);
  await sendOnce(sending);
  await dialog().getByText(text).waitFor();
});

test('registration knows addresses that are taken or wait for their mail', async () => {
  await open('/register', 'register');
  const email = app.current('register').getByLabel('Email');
  const message = app.current('register').getByRole('alert');
  await email.fill('ann@example');
  // The incomplete address gets its message once the field is left.
  await email.press('Tab');
  await message.getByText('Please enter a valid email address.').waitFor();
  await email.fill('Ann@example.org');
  await message.getByText('An account with this email already exists.').waitFor();
  services.state.addUser({ email: 'new@example.org', firstName: 'New', lastName: 'Person' });

  // The answer for an address that is no longer there says nothing about the next one.
  services.fail('POST /auth/check-email', { held: true, times: 1 });
  // Set up before the address is typed, so that the answer can't slip by. The text sent along
  // tells it from the answers for other addresses.
  const late = app.main.waitForResponse((answer) => answer.request().postData()?.includes('ben@') ?? false);
  await email.fill('ben@example.org');
  // The first call asked about Ann's address and the second asks about Ben's; the incomplete one
  // was not sent. Waiting here makes sure that Ben's call is the one held before the next address
  // is typed.
  await expect.poll(() => app.calls('POST /auth/check-email').length).toBe(2);
  await email.fill('new@example.org');
  await message.getByText('Email not verified').waitFor();
  await press('Verify Email');
  await closeDialog();
  await app
    .current('register')
    .getByRole('button', { name: /^Verify Email \(\d+s\)$/ })
    .waitFor();
  // Releases the answer for Ben, which now arrives after the one for the new address.
  services.fail('POST /auth/check-email', null);
  // Waits for the late answer to be complete; a look at the message before that would prove
  // nothing.
  await (await late).finished();
  expect(await message.textContent()).toBe('Email not verified');
});

test.each([
  ['', 'Invite not found.'],
  ['?signed=wrong', 'This invitation does not exist or was withdrawn.'],
])('an invitation that cannot be read, as with "%s", says why and leads back', async (query, text) => {
  // The invitation itself exists in both rows; what is absent or wrong is the signature.
  await open(`/invite/${services.state.invite('a2', 'ann@example.org').inviteId}${query}`, 'invite');
  await dialog().getByText(text).waitFor();
  await closeDialog();
  await app.current('monitor').waitFor();
});

test('a picture is cut out and saved; a late answer, or a file that is none, changes nothing', async () => {
  // Holds back the stored profile, so that it arrives after the name and the picture have been
  // changed.
  services.fail('GET /user/profile', { held: true });
  await open('/profile', 'profile');
  await press('Edit');
  await app.main.getByLabel('First name').fill('Anna');
  const chooser = app.main.locator('.file-upload-wrapper input');
  await chooser.setInputFiles('src/main/assets/tray-green.png');
  const canvas = app.main.locator('.crop-canvas');
  // The canvas as a data URL, so that two states of the drawing can be compared as text.
  const draw = () => canvas.evaluate((element) => (element as HTMLCanvasElement).toDataURL());
  await app.main.getByRole('button', { name: 'Zoom in' }).click();
  // Taken after the zoom, so that a difference below comes from dragging the picture 40 pixels to
  // the right.
  const before = await draw();
  const { x, y, width } = (await canvas.boundingBox()) ?? { x: 0, y: 0, width: 0 };
  await app.main.mouse.move(x + width / 2, y + width / 2);
  await app.main.mouse.down();
  await app.main.mouse.move(x + width / 2 + 40, y + width / 2);
  await app.main.mouse.up();
  expect(await draw()).not.toBe(before);
  await app.main.getByRole('button', { name: 'Done' }).click();
  await app.main.locator('.crop-sheet.modal-in').waitFor({ state: 'detached' });

  const shown = () => app.main.getByAltText('Your profile picture').last().getAttribute('src');
  // The picture as it is shown after "Done"; the cancelled choice and the broken file below must
  // leave it as it is.
  const avatar = await shown();
  await chooser.setInputFiles('src/main/assets/tray-red.png');
  await app.main.locator('.crop-sheet.modal-in').getByRole('button', { name: 'Cancel' }).click();
  await app.main.locator('.crop-sheet.modal-in').waitFor({ state: 'detached' });
  expect(await shown()).toBe(avatar);

  // Name and type claim a picture, but the content is plain text, so the failure shows up when it
  // is opened.
  await chooser.setInputFiles({ name: 'notes.png', mimeType: 'image/png', buffer: Buffer.from('no picture') });
  await dialog().getByText("This file can't be opened as a picture.").waitFor();
  await closeDialog();
  // The wait begins before the answer is released, or it could be missed.
  const late = app.main.waitForResponse('**/user/profile');
  services.fail('GET /user/profile', null);
  await (await late).finished();
  await press('Save');
  await app.current('profile').getByRole('button', { name: 'Edit' }).waitFor();
  const { firstName, profileImage } = [...services.state.users.values()][0] ?? {};
  // The late profile has overwritten neither the typed name nor the new picture, and both have
  // reached the services.
  expect([firstName, profileImage]).toEqual(['Anna', avatar]);
  expect(avatar).toMatch(/^data:image\/png/);
});

/**
 * Pressing the button asks a question first, which closeDialog answers with OK; that is why it
 * serves as the confirmation here.
 */
const deletion = { call: 'DELETE /user/account', button: 'Permanently delete account', confirm: closeDialog };
const acknowledge = () => app.main.getByText('I understand that this action is permanent').click();

async function deleteFromSettings(): Promise<void> {
  await app.main.locator('.desktop-sidebar-settings').click();
  await app.current('settings').getByText('Delete account').click();
}

/** A document that changes in mid-session closes the app until it is accepted, or the account deleted. */
async function deleteFromGate(): Promise<void> {
  // Replaces the version of the terms and keeps the others, then reloads so that the signed-in app
  // meets the changed document.
  services.set({
    legal: { terms: 'required', privacy: 'accepted' },
    legalVersions: { ...services.switches.legalVersions, terms: '2027-01-01' },
  });
  await app.main.reload();
  await app.main.getByTestId('legal-gate-delete').click();
}

test.each([
  ['settings', deleteFromSettings],
  ['legal gate', deleteFromGate],
])(
  'from the %s the account is deleted once, whatever goes wrong before',
  async (_name, openPage) => {
    // Each row deletes the account it is signed in with, so each one signs in anew.
    await app.signIn();
    await openPage();
    await acknowledge();
    await sendInVain(deletion);
    await sendOnce(deletion);
    await app.main.getByText('Account deleted', { exact: true }).waitFor();
    // Once the account is gone, nothing of it may remain in what the window has stored.
    await expect.poll(app.stored).toEqual([]);
  },
  60_000,
);

test.each(['is on another page', 'gets no answer'])('who %s learns of the deletion, too', async (situation) => {
  await app.signIn();
  await deleteFromSettings();
  await acknowledge();
  const address = '**/user/account';
  if (situation === 'gets no answer') {
    // The deletion takes place on the server, but its answer is dropped on the way to the window.
    await app.main.route(address, async (route) => {
      await route.fetch();
      await route.abort();
    });
  }
  // Held so that the user can leave the page while the deletion is still under way; releasing it
  // below lets it finish.
  services.fail(deletion.call, { held: true });
  await press(deletion.button);
  await closeDialog();
  if (situation === 'is on another page') await app.main.goBack();
  services.fail(deletion.call, null);
  await dialog().getByText('Account deleted', { exact: true }).waitFor();
  // Unlike the route for the lost invitation, this one has no limit and would go on dropping
  // answers in the shared window.
  await app.main.unroute(address);
  await closeDialog();
  await app.current('login').waitFor({ state: 'attached' });
});

test('a deletion without an answer is told as such while the account is there, also when the session ends', async () => {
  await app.signIn();
  await deleteFromSettings();
  await acknowledge();
  // The connection closes without an answer and the account still exists, so the user must hear of
  // a failure and not of a deletion.
  services.fail(deletion.call, { end: 'closed' });
  await press(deletion.button);
  await closeDialog();
  await dialog().getByText("Couldn't delete account").waitFor();
  await closeDialog();

  // Requests for the user are now refused and so is the refresh, which leaves the app no way to
  // keep the session.
  services.set({ signIn: 'form', failures: { 'GET /user/*': { status: 401 }, [REFRESH]: REFUSED } });
  services.dropSockets({ mode: 'account' }); // whoever is back asks for the cameras
  await app.current('login').waitFor({ state: 'attached', timeout: 15_000 });
  // The end of the session must not bring up another message about the deletion.
  expect(await dialog().count()).toBe(0);
});

/** Opens a page in a window that nobody has signed in to. */
async function openSignedOut(path: string): Promise<void> {
  // The refusal keeps the new window signed out; its dialog is closed before the sign-in form is
  // switched on for the test itself.
  services.set({ signIn: { error: 'access_denied' } });
  await app.startAnew();
  await closeDialog();
  await app.closeBrowser(); // by now also what the window before this one has opened
  services.set({ signIn: 'form' });
  // replaceState changes the address without telling the running app, so the page is first opened
  // by the reload.
  await app.main.evaluate((address) => history.replaceState(null, '', address), `#!${path}`);
  await app.main.reload();
}

test('who is signed out signs in to delete an account, and its address shows in none of the window', async () => {
  await openSignedOut('/delete-account');
  await app.main.getByLabel('Email').fill('Ben@example.org');
  await press('Request account deletion');
  const browser = await app.computer.page(SIGN_IN_PAGE);
  // The address was typed with a capital B and arrives in the browser in small letters.
  expect(await browser.getByLabel('Email').inputValue()).toBe('ben@example.org');
  // The check looks for the small letters that the browser was given, in the address of the app's
  // own window.
  expect(app.main.url()).not.toContain('ben');
  await browser.getByRole('button', { name: 'Sign in' }).click();
  await acknowledge();
  await press(deletion.button);
  await closeDialog();
  await app.main.getByText('Account deleted', { exact: true }).waitFor();
  await app.main.locator('#main-navbar .back').click();
  await app.current('login').waitFor({ state: 'attached' });
});

test('an invitation that was opened signed out leaves the sign-in page as it is', async () => {
  const { inviteId, signed } = services.state.invite('a2', EMAIL);
  await openSignedOut(`/invite/${inviteId}?signed=${signed}`);
  await app.main.locator('#create-account-button').click();
  await app.current('register').waitFor();
  await app.main.goBack();
  // The kit makes the page of the invitation anew, behind this one.
  await expect.poll(() => app.calls(`GET /invite/${inviteId}`).length).toBe(2);
  // The invitation page loaded again behind the sign-in page must not bring the sidebar with it,
  // as nobody is signed in.
  expect(await app.main.locator('.desktop-sidebar').count()).toBe(0);
});
