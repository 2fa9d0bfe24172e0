/*
 * Checks how the app window signs in and out, renews its session, rejoins the account socket and
 * sends telemetry. The tests script how the simulated services answer, act in the window, and then
 * look at the calls those services received. One window and one set of services serve the whole
 * run, so the hooks reset the services and close the browser before each test.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { REFRESH, type Services } from '../dev/services';
import { type AppWindow, LOGOUT, SIGN_IN_PAGE, startAppWindow } from './support/app-window';
import { WINDOW } from './support/desktop';
import { keepStarted } from './support/keep-started';
import { parentAt } from './support/parent';

let app: AppWindow;
let services: Services;
async function start(): Promise<void> {
  app = await startAppWindow();
  services = app.services;
}
keepStarted(start, () => app?.end());
// `splice(0)` empties the list while returning it, so a fault fails the test that caused it and
// not the ones after it.
afterEach(() => expect(app.faults.splice(0)).toEqual([]));
beforeEach(async () => {
  // The tests leave their scripted answers in place when they end, so each one relies on this
  // reset.
  services.reset();
  await app.closeBrowser();
});

test('signed out, only the open pages show', async () => {
  // With sign-in refused the window stays signed out, and the dialog about it has to be closed
  // before the page beneath can be used.
  services.set({ signIn: { error: 'access_denied' } });
  await app.startAnew();
  const { main, current } = app;
  await main.locator('.dialog.modal-in').getByText('OK', { exact: true }).click();
  await main.getByRole('button', { name: 'Create account' }).click();
  await current('register').waitFor();
  await main.locator('.desktop-sidebar-settings').click();
  await current('login').waitFor();

  // `replaceState` changes the address without a navigation event, so it is the reload that makes
  // the app start on the settings address. It must still end on the login page.
  await main.evaluate(() => history.replaceState(null, '', '#!/settings'));
  await main.reload();
  await current('login').waitFor();
  await main.getByRole('button', { name: 'Create account' }).click();
  await current('register').waitFor();
});

test('two clicks sign out once, in time although the provider never answers', async () => {
  await app.signIn();
  // Set after the sign-in above, so that the sign-in page opened by the sign-out stays there for
  // the check below.
  services.set({ signIn: 'form' });
  services.fail(LOGOUT, { end: 'silent' });
  const start = Date.now();
  await app.main.locator('.desktop-sidebar-footer .button').dblclick();
  await app.main.getByRole('alertdialog', { name: 'Stop sharing?' }).getByText('OK', { exact: true }).click();
  await expect.poll(app.stored).toEqual([]); // a window that closes now stays signed out
  await app.current('login').waitFor({ timeout: 30_000 });
  // The clock started before the double click, so the limit covers the dialog too. The 60 seconds
  // for the whole test leave room for the sign-in before it.
  expect(Date.now() - start).toBeLessThan(30_000);
  await app.computer.page(SIGN_IN_PAGE);
  expect([await app.stored(), app.calls(LOGOUT).length]).toEqual([[], 1]);
}, 60_000);

test("a sign-out ends this computer's session alone", async () => {
  await app.signIn();
  // Read before the second sign-in, which puts another refresh token in its place.
  const other = await app.main.evaluate(() => dormeloDesktop?.secureStorage.get('refreshToken'));
  await app.signIn(); // as on a second computer
  services.set({ signIn: 'form' });
  await parentAt(app.main).signOut();
  await app.current('login').waitFor();
  // Uses the first session's token after the second session has signed out. Status 200 shows that
  // the first still lives; a sign-out of all sessions would have it refused.
  const answer = await fetch(`${services.addresses.issuer}/protocol/openid-connect/token`, {
    method: 'POST',
    body: new URLSearchParams({
      client_id: 'dormelo-desktop',
      grant_type: 'refresh_token',
      refresh_token: other?.value ?? '',
    }),
  });
  expect([answer.status, app.calls(LOGOUT).length]).toEqual([200, 1]);
});

test('a quit while the session is being renewed does not end it', async () => {
  services.set({ signIn: 'at once' });
  // Both starts share this folder, so the second finds whatever session the first left behind.
  const folder = await mkdtemp(join(tmpdir(), 'app-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const start = async () => {
    const computer = await app.world.startComputer({ folder });
    const window = await computer.page(WINDOW);
    return { ...computer, window, nursery: window.locator('.camera-choice', { hasText: 'Nursery' }) };
  };
  const first = await start();
  await first.nursery.waitFor();
  services.fail(REFRESH, { delay: 500, times: 1 }); // longer than a quit takes, and shorter than a start
  // With the access token gone and the refresh token kept, the reload has to renew the session.
  await first.window.evaluate(() => dormeloDesktop?.secureStorage.remove('accessToken'));
  await first.window.reload();
  // Waits until the renewal has reached the service, so the quit falls within its delay of 500 ms.
  await expect.poll(() => app.calls(REFRESH).length).toBe(1);
  await first.clean();

  // From here a sign-in would need the form, which nobody fills in, so the camera can only appear
  // through the stored session.
  services.set({ signIn: 'form' });
  const second = await start();
  await second.nursery.waitFor();
  await second.clean();
});

test('the first answer can already ask for an update', async () => {
  await app.signIn();
  // The configuration request fails, which leaves the 426 on a user request as the one answer that
  // asks for an update.
  services.fail('GET /app/config', { status: 500 });
  services.fail('GET /user/*', { status: 426, body: {}, times: 1 });
  await app.restart();
  await app.main.getByTestId('update-required').waitFor();
});

test('the account socket joins again, however it was lost, with the cameras that came meanwhile', async () => {
  await app.signIn();
  // Counts every join since the test began, so the expected number rises by one with each
  // reconnection, from 1 to 4.
  const joined = (count: number) =>
    expect.poll(() => app.calls('account-member-joined'), { timeout: 10_000 }).toHaveLength(count);
  await joined(1);
  services.dropSockets({ mode: 'account' });
  await joined(2);

  // Set before the sockets drop, so that the next attempt meets the refusal. The telemetry entry
  // then proves that one was refused.
  services.set({ refuseSockets: 'busy' });
  services.dropSockets({ mode: 'account' });
  const refusals = () => services.telemetry.filter(({ values }) => values.reason === 'busy');
  await expect.poll(refusals, { timeout: 10_000 }).toHaveLength(1);
  // Added while the socket is refused, so the window has to fetch it when it joins again.
  services.state.cameras.set('attic', { id: 'attic', name: 'Attic', account: 'a1', preview: '' });
  services.set({ refuseSockets: null });
  await joined(3);
  await app.main.locator('.camera-choice', { hasText: 'Attic' }).waitFor();

  services.sendSocketError('server-error', { mode: 'account' });
  await joined(4);

  // Unless this version is too old.
  services.set({ refuseSockets: 'upgrade-required' });
  services.dropSockets({ mode: 'account' });
  await app.main.getByTestId('update-required').waitFor();
});

test('telemetry leaves with the consent of the user and the switch of the service alone', async () => {
  const sent = () => app.calls('POST /collect');
  const counts: number[] = [];
  // Signs in with one pair of consent and switch, notes how many batches had left by then, and
  // clicks enough to fill another.
  const start = async (consent: boolean, allowed: boolean) => {
    services.set({ flags: { 'client-telemetry': allowed } });
    services.fail('GET /app/config', { held: true }); // before its answer nothing of this page leaves
    // Registered before the sign-in that triggers it, since a message logged earlier would be
    // missed. The wait for the configuration answer below follows the same order.
    const started = app.main.waitForEvent('console', (message) => message.text() === 'Telemetry started');
    await app.signIn({ telemetry_consent: String(consent) });
    await started;
    counts.push(sent().length); // with the last words of the page before
    const answered = app.main.waitForResponse('**/app/config');
    services.fail('GET /app/config', null);
    await answered;
    await app.main.locator('.camera-choice', { hasText: 'Nursery' }).click();
    // A full batch leaves at once.
    await app.main.evaluate(() => {
      for (let count = 0; count < 60; count++) document.body.click();
    });
  };
  await start(false, true);
  await start(true, false);
  await start(true, true);
  const [before] = counts;
  // Each count is taken at the start of a run and so shows what the run before it sent. If the
  // first is 2, the list must be 2, 2, 2: neither consent alone nor the switch alone sent
  // anything. The third run, with both, is checked below.
  expect(counts).toEqual([before, before, before]);
  await expect.poll(() => services.telemetry.map(({ name }) => name)).toContain('user_identified');
  // Waiting for masked text first ensures there is something sent to search for names, addresses
  // and tokens.
  await expect.poll(() => JSON.stringify(sent())).toContain('[masked]');
  expect(JSON.stringify(sent().slice(before))).not.toMatch(/Nursery|ann@example|eyJ/);
});
