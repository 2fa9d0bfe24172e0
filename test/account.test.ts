import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Services } from '../dev/services';
import { type AppWindow, startAppWindow } from './support/app-window';

let app: AppWindow;
let services: Services;
beforeAll(async () => {
  app = await startAppWindow();
  services = app.services;
  await app.signIn();
});
afterAll(() => app?.end());
afterEach(() => expect(app.faults.splice(0)).toEqual([]));
beforeEach(() => services.reset());

const dialog = () => app.main.locator('.dialog.modal-in');
const closeDialog = () => dialog().getByText('OK', { exact: true }).click();
const press = (name: string) => app.main.locator('.page-current').getByRole('button', { name, exact: true }).click();

/** Goes to a page that no button leads to from here. */
async function open(path: string, name: string): Promise<void> {
  await app.main.evaluate((address) => location.assign(address), `#!${path}`);
  await app.main.reload();
  await app.current(name).waitFor();
}

const ADVICE = 'Check your internet connection and try again.';

test.each([
  ['POST /auth/register', '/register', 'register', 'Create account', 'Taken'],
  ['PUT /account/a1/invite-user', '/invite/user', 'invite-user', 'Send invitation', 'Taken'],
  ['POST /user/bug-report', '/bug-report', 'bug-report', 'Submit', 'Taken'],
  ['POST /user/profile', '/profile', 'profile', 'Save', 'Request failed with status code 400'],
])(
  '%s: whatever goes wrong, the user is told, and nothing typed is lost',
  async (call, path, name, button, refused) => {
    await open(path, name);
    if (name === 'profile') await press('Edit');
    const fields = app.current(name).locator(':is(input:not([type=file], [type=radio]), textarea):enabled');
    const texts = (await fields.all()).map((_, index) =>
      name === 'profile' ? `Anna${index}` : `Text-number-${index}`,
    );
    if (name !== 'profile') texts[0] = 'somebody@example.org';
    if (name === 'register') texts[3] = texts[4] = 'Sleep-well-12';
    for (const [index, field] of (await fields.all()).entries()) await field.fill(texts[index] ?? '');
    if (name === 'register') {
      for (const document of ['Read the Terms of Service', 'Read the Privacy Policy']) {
        await app.main.getByText(document, { exact: true }).click();
        await app.main.locator('.legal-sheet.modal-in').getByText('Accept', { exact: true }).click();
        await app.main.locator('.legal-sheet.modal-in').waitFor({ state: 'detached' });
      }
    }
    const failures: [Parameters<Services['fail']>[1], string][] = [
      [{ status: 400, body: { message: 'Taken' } }, refused],
      [{ status: 400 }, 'Request failed with status code 400'],
      [{ end: 'closed' }, ADVICE],
    ];
    for (const [failure, text] of failures) {
      services.fail(call, failure);
      await press(button);
      await dialog().getByText(text).waitFor();
      await closeDialog();
      await dialog().waitFor({ state: 'detached' });
    }
    expect(await Promise.all((await fields.all()).map((field) => field.inputValue()))).toEqual(texts);

    // A second press finds the button covered, by mouse as by keyboard.
    services.fail(call, { delay: 1_000 });
    const before = app.calls(call).length;
    await press(button);
    await app.main.keyboard.press('Enter');
    await dialog().and(app.main.locator('.dialog-preloader')).waitFor();
    await app.main.keyboard.press('Enter');
    await app.main.locator('.dialog-preloader').waitFor({ state: 'detached' });
    expect(app.calls(call)).toHaveLength(before + 1);
  },
);

test('registration knows addresses that are taken or wait for their mail', async () => {
  await open('/register', 'register');
  const email = app.current('register').getByLabel('Email');
  const message = app.current('register').getByRole('alert');
  await email.fill('Ann@example.org');
  await message.getByText('An account with this email already exists.').waitFor();
  services.state.addUser({ email: 'new@example.org', firstName: 'New', lastName: 'Person' });

  // The answer for an address that is no longer there says nothing about the next one.
  services.fail('POST /auth/check-email', { delay: 1_500, times: 1 });
  await email.fill('ben@example.org');
  await expect.poll(() => app.calls('POST /auth/check-email').length).toBe(2);
  await email.fill('new@example.org');
  await message.getByText('Email not verified').waitFor();
  await press('Verify Email');
  await closeDialog();
  await app
    .current('register')
    .getByRole('button', { name: /^Verify Email \(\d+s\)$/ })
    .waitFor();
  await app.main.waitForTimeout(1_000);
  expect(await message.textContent()).toBe('Email not verified');
});

test('an invitation without its signature leads back', async () => {
  await open(`/invite/${services.state.invite('a2', 'ann@example.org').inviteId}`, 'invite');
  await dialog().getByText('Invite not found.').waitFor();
  await closeDialog();
  await app.current('monitor').waitFor();
});

test('a picture is cut out and saved; a late answer, or a file that is none, changes nothing', async () => {
  services.fail('GET /user/profile', { delay: 1_500 });
  await open('/profile', 'profile');
  await press('Edit');
  await app.main.getByLabel('First name').fill('Anna');
  const chooser = app.main.locator('.file-choice input');
  await chooser.setInputFiles('src/main/assets/tray-green.png');
  const canvas = app.main.locator('.crop-canvas');
  const draw = () => canvas.evaluate((element) => (element as HTMLCanvasElement).toDataURL());
  await app.main.getByRole('button', { name: 'Zoom in' }).click();
  const before = await draw();
  const { x, y, width } = (await canvas.boundingBox()) ?? { x: 0, y: 0, width: 0 };
  await app.main.mouse.move(x + width / 2, y + width / 2);
  await app.main.mouse.down();
  await app.main.mouse.move(x + width / 2 + 40, y + width / 2);
  await app.main.mouse.up();
  expect(await draw()).not.toBe(before);
  await app.main.getByRole('button', { name: 'Done' }).click();
  await app.main.locator('.crop-sheet.modal-in').waitFor({ state: 'detached' });

  await chooser.setInputFiles({ name: 'notes.png', mimeType: 'image/png', buffer: Buffer.from('no picture') });
  await dialog().getByText("This file can't be opened as a picture.").waitFor();
  await closeDialog();
  const avatar = await app.main.getByAltText('Your profile picture').last().getAttribute('src');
  await press('Save');
  await app.current('profile').getByRole('button', { name: 'Edit' }).waitFor();
  const { firstName, profileImage } = [...services.state.users.values()][0] ?? {};
  expect([firstName, profileImage]).toEqual(['Anna', avatar]);
  expect(avatar).toMatch(/^data:image\/png/);
});

test('a document that changes in mid-session closes the app until it is accepted, or the account deleted', async () => {
  await app.current('profile').or(app.current('monitor')).waitFor();
  services.set({
    legal: { terms: 'required', privacy: 'accepted' },
    legalVersions: { ...services.switches.legalVersions, terms: '2027-01-01' },
  });
  await app.main.reload();
  await app.main.getByTestId('legal-gate-delete').click();
  services.fail('DELETE /user/account', { status: 409, body: { message: 'Please cancel your plan first.' }, times: 1 });
  const confirm = async () => {
    await press('Permanently delete account');
    await closeDialog();
  };
  await app.main.getByText('I understand that this action is permanent').click();
  await confirm();
  await dialog().getByText('Please cancel your plan first.').waitFor();
  await closeDialog();
  await dialog().waitFor({ state: 'detached' });
  await confirm();
  await app.main.getByText('Account deleted', { exact: true }).waitFor();
  await expect.poll(app.stored).toEqual([]);
});
