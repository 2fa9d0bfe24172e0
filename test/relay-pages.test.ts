/*
 * Drives the app's main window, and at times the popover and a second computer, as a user would,
 * against services that the test controls. `start` opens the window and signs in; before each test
 * the services are reset and the window is restarted, in this order, so that it loads the reset
 * data. Tests act on the pages and then check what these show or what the relay was asked to do,
 * which `relay.calls` records. `services.fail` makes requests fail, while `relay.switches.methods`
 * delays, drops or refuses calls to the relay.
 */
import { appendFile, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { ANN, BEN, CRIB, NURSERY, type Services } from '../dev/services';
import { createTranslator } from '../src/shared/i18n';
import { loadDictionary } from '../src/shared/i18n/load-dictionary';
import { CAMERA_STATES, RELAY_STATES } from '../src/shared/relay-status';
import { overallText } from '../src/shared/relay-summary';
import { type AppWindow, AUTHORIZE, startAppWindow } from './support/app-window';
import { desktopOf, WINDOW } from './support/desktop';
import { keepStarted } from './support/keep-started';
import { PATIENT, parentAt } from './support/parent';

let app: AppWindow;
let services: Services;
let relay: Services['relay'];
/**
 * Preferences that are stored as text. The first user gets them with the sign-in, the second user
 * in the test that starts another computer.
 */
const seen = { onboarding_camera_start_seen: 'true', onboarding_live_tile_seen: 'true' };

async function start(): Promise<void> {
  app = await startAppWindow();
  services = app.services;
  relay = services.relay;
  await app.signIn(seen);
}
// The helpers below read `app`, `services` and `relay` when they are called, so they work with
// whatever the latest start has assigned.
keepStarted(start, () => app?.end());
beforeEach(async () => {
  services.reset();
  await restart();
});
// Emptied while being read, so that a fault is charged to one test alone.
afterEach(() => expect(app.faults.splice(0)).toEqual([]));

/**
 * Limited to the current page, since pages beneath it may still be in the document. The name must
 * match exactly, or 'Save' would also find 'Save camera'.
 */
const button = (name: string) => app.main.locator('.page-current').getByRole('button', { name, exact: true });
/**
 * Matches a part of the text and ignores case, so callers can give a fragment of a sentence.
 */
const text = (content: string) => app.main.locator('.page-current').getByText(content);
/**
 * Dialogs are looked for in the whole window, because they need not lie inside the current page.
 */
const answer = (title: string, choice: string) =>
  app.main.getByRole('alertdialog', { name: title }).getByText(choice, { exact: true }).click();
/**
 * Filters the list anew on each call, which is what lets a poll see calls that arrive later.
 */
const callsOf = (method: string) => relay.calls.filter((call) => call.method === method);

/**
 * The language is stored before the restart because the app picks it up as it starts.
 */
async function restart(language = 'en'): Promise<void> {
  await app.main.evaluate((code) => localStorage.setItem('CapacitorStorage.app_language', code), language);
  await app.restart();
  await app.current('monitor').waitFor();
}

const goBack = () => app.main.getByRole('link', { name: 'Back' }).click();

/**
 * Waits until the page is the current one; otherwise `button` and `text` could still look at the
 * page before it.
 */
async function openPage(name: string): Promise<void> {
  await app.main.locator(`.desktop-sidebar-${name}`).click();
  await app.current(name).waitFor();
}

/** The text of what has the keyboard's focus. */
const focused = () => app.main.evaluate(() => document.activeElement?.textContent?.trim());

/**
 * Takes the way of pressing as a parameter, so the same path can be walked with the mouse or the
 * keyboard.
 */
async function openAddPage(press = (target: Locator) => target.click()): Promise<void> {
  await openPage('cameras');
  await press(button('Add a camera'));
  await app.current('ip-camera-add').waitFor();
}

/**
 * Returns without waiting for the outcome: some tests expect a refusal, and one leaves while the
 * check is still going on.
 */
async function checkCamera(password: string): Promise<void> {
  await app.main.getByLabel('User name').fill('ann');
  await app.main.getByLabel('Password').fill(password);
  await button('Test connection').click();
}

/** Tabs to the button as somebody without a mouse does, and presses it. */
async function pressByKey(target: Locator): Promise<void> {
  await target.waitFor();
  // Asks the page itself, so it holds wherever the focus has moved in the meantime.
  const hasFocus = () => target.evaluate((element) => element === document.activeElement);
  // Starts from wherever the focus is and presses no Tab if the target already has it. After 81
  // presses without success it gives up, so an unreachable button fails with a clear message
  // instead of looping until the timeout.
  for (let tabs = 0; !(await hasFocus()); tabs += 1) {
    if (tabs > 80) throw new Error(`The keyboard does not reach ${target}.`);
    await app.main.keyboard.press('Tab');
  }
  await app.main.keyboard.press('Enter');
}

test.each([
  ['the mouse', (target: Locator) => target.click()],
  ['the keyboard', pressByKey],
])(
  'with %s from no Wi-Fi camera to a moving picture',
  async (_, press) => {
    // The camera has to go from the account and from the relay, and the window has to start again,
    // before the app really knows of none.
    services.state.cameras.delete(CRIB);
    relay.setStatus({ cameras: [] });
    await restart();
    await openAddPage(press);
    const { keyboard } = app.main;
    await press(app.main.locator('.found-camera a', { hasText: 'Hallway' }));
    await keyboard.type('ann'); // the first empty field has the focus
    await keyboard.press('Tab');
    await keyboard.type('wrong');
    await press(button('Test connection'));
    await text('The camera refused the user name or password.').waitFor();
    // The answer must not take the focus away, or somebody at the keyboard would have to start
    // from the top again.
    expect(await focused()).toBe('Test connection');
    await app.main.getByLabel('Password').focus();
    // Selects the old password so that typing replaces it.
    await keyboard.press('ControlOrMeta+A');
    await keyboard.type('right');
    await press(button('Test connection'));

    await text('Connected to Example C200').waitFor();
    await app.main.getByRole('radio', { name: /^Main/ }).focus();
    // In a group of radio buttons the arrow key moves to the next one and selects it. The profile
    // 'small' checked below comes from this.
    await keyboard.press('ArrowDown');
    await app.main.getByLabel('Camera name').focus();
    await keyboard.press('ControlOrMeta+A');
    // Markup in a name has to appear as plain text wherever the name is shown; the waits below
    // look for it literally.
    await keyboard.type('<b>Bo</b>');
    await press(button('Save camera'));
    await app.main.getByText('<b>Bo</b> was added. Watch it on the Monitor page.').waitFor();
    await app.current('cameras').waitFor();
    expect(callsOf('cameraDetails').at(-1)?.params).toMatchObject({ profile: 'small' });

    // The picture needs the id under which the relay holds the camera, so its source can start
    // only after the save.
    const camera = await services.startCamera({ camera: relay.status().cameras[0]?.id });
    await openPage('monitor');
    const parent = parentAt(app.main);
    await parent.watch('<b>Bo</b>');
    await parent.expectPicture('<b>Bo</b>');
    await camera.close();
  },
  60_000,
);

test('a camera of the account is not offered again, and one can be typed in', async () => {
  await openAddPage();
  await app.main.locator('.found-camera').waitFor();
  // The search also turns up a camera that the account already has, which must be left out of the
  // offer.
  expect(await app.main.locator('.found-camera .item-title').allTextContents()).toEqual(['Hallway']);

  await button('Enter address').click();
  await app.main.getByLabel('IP address or host name').fill('192.168.1.99');
  await checkCamera('right');
  await text("Can't reach a camera at 192.168.1.99.").waitFor();
  await app.main.getByLabel('IP address or host name').fill('192.168.1.21');
  relay.switches.methods.checkCamera = { drop: true }; // the service ends in mid-check
  await button('Test connection').click();
  await text('needs Lanbridge running').waitFor();
  // Ends the dropping of connections. The next check must wait until the relay is connected again,
  // or it would fail for the same reason as the last.
  relay.switches.methods = {};
  await expect.poll(relay.connections, PATIENT).toBeGreaterThan(0);
  await button('Test connection').click();
  await text('Connected to Example C200').waitFor();
  // A typed address comes without the details that a search finds, and the relay is told so with
  // null.
  expect(callsOf('checkCamera').at(-1)?.params).toMatchObject({ deviceUrl: null, endpoint: null });
  // A name made of digits and dots has no letter in it and is refused before anything is saved.
  await app.main.getByLabel('Camera name').fill('192.168.1.21');
  await text('Camera names must contain letters').waitFor();
  await app.main.getByLabel('Camera name').fill('Example C200');
  await button('Save camera').click();
  await app.current('cameras').waitFor();
  await text('Example C200').waitFor();
});

test('the names of families and cameras may be long', async () => {
  // Changed in the services' data and loaded by the restart. The family name comes to 132
  // characters with blanks to wrap at; the camera name has 60 without a single one, so it has to
  // break inside the word.
  Object.assign(services.state.users.get(ANN) ?? {}, { lastName: 'von und zu Hohenstein '.repeat(6) });
  Object.assign(services.state.cameras.get(NURSERY) ?? {}, { name: 'Kinderzimmer'.repeat(5) });
  await restart('he');
  await openPage('cameras');
  const list = app.main.locator('.camera-list');
  // The width of the content beyond the visible box: zero means that no text is cut off.
  const cutOff = (part: Locator) => part.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth);
  const title = list.locator('.list-group-title').first();
  await title.getByText('Hohenstein').waitFor();
  expect(await cutOff(title)).toBe(0);

  await list.getByRole('button', { name: 'Kinderzimmer' }).click();
  // The button is found by its role alone, as its name is in Hebrew here.
  await list.getByRole('group', { name: 'Kinderzimmer' }).getByRole('button').click();
  const question = app.main.getByRole('alertdialog').getByText('Kinderzimmer');
  expect(await cutOff(question)).toBe(0);
});

test('from right to left, the way back points to the right', async () => {
  await restart('he');
  await openPage('cameras');
  // Found by its class, because the label is translated.
  await app.main.locator('.page-current .add-button').click();
  await app.current('ip-camera-add').waitFor();
  const arrow = app.main.locator('#main-navbar .icon-back');
  // The arrow is drawn by a pseudo-element, which is not part of the document's text, so its
  // computed style is read.
  expect(await arrow.evaluate((icon) => getComputedStyle(icon, '::after').content)).toContain('arrow_right');
});

test('a check that the user leaves ends without a trace', async () => {
  await openAddPage();
  // The delay keeps the check open while the user goes back twice; its answer then meets no page
  // that waits for it.
  relay.switches.methods.checkCamera = { delay: 1_500 };
  await app.main.locator('.found-camera a').click();
  await checkCamera('right');
  await goBack();
  await app.main.locator('.found-camera').waitFor();
  await goBack();
  await app.current('cameras').waitFor();
  // The setup behind the late answer has to be given up, once, so that the relay keeps nothing of
  // it.
  await expect.poll(() => callsOf('discardCameraSetup').length, PATIENT).toBe(1);
  // The late answer must not open the next page over the one where the user is now.
  expect(await app.current('cameras').count()).toBe(1);
});

test('a save goes on without its page, and takes nobody away from another', async () => {
  await openAddPage();
  await app.main.locator('.found-camera a').click();
  await checkCamera('right');
  // Set after the check has passed, so that it is the save that takes long and is still going on
  // when the user changes the page.
  relay.switches.methods.cameraDetails = { delay: 1_500 };
  await button('Save camera').click();
  await openPage('monitor');
  await app.main.getByText('Hallway was added. Watch it on the Monitor page.').waitFor();
  await app.main.locator('.camera-choice', { hasText: 'Hallway' }).waitFor();
  // The login is adopted once and the setup is not discarded: leaving the page is no cancellation
  // after the save has begun.
  expect([callsOf('adoptCameraLogin').length, callsOf('discardCameraSetup').length]).toEqual([1, 0]);
  expect(await app.current('monitor').count()).toBe(1);
});

test('a camera that the account refuses leaves nothing half-added', async () => {
  await openAddPage();
  await app.main.locator('.found-camera a').click();
  await checkCamera('right');
  // Fails one request alone. The angle brackets show that the server's message is displayed as
  // text.
  services.fail('POST /account/a1/ip-camera', { status: 403, body: { message: 'No more <cameras>' }, times: 1 });
  await button('Save camera').click();
  await text('No more <cameras>').waitFor();
  // The refused form lies three steps away from the list of cameras.
  await goBack();
  await goBack();
  await goBack();
  await app.current('cameras').waitFor();
  // Leaving several pages must still discard the setup just once.
  await expect.poll(() => callsOf('discardCameraSetup').length).toBe(1);
  // No login was adopted, and the relay still has the one camera it had before.
  expect([callsOf('adoptCameraLogin').length, relay.status().cameras.length]).toEqual([0, 1]);
  expect([...services.state.cameras.values()].filter(({ ip }) => ip)).toHaveLength(1);
});

test('a reloaded window calls no camera new before it knows those of the account', async () => {
  await openAddPage();
  // Without `times` the failure lasts until it is taken back below, so the reloaded window cannot
  // learn the account's cameras.
  services.fail('GET /user/ip-cameras', { status: 503 });
  await app.main.reload();
  await text('Check your internet connection').waitFor();
  // A camera found now might already belong to the account, so none may be offered as new yet.
  expect(await app.main.locator('.found-camera').count()).toBe(0);
  services.fail('GET /user/ip-cameras', null);
  await button('Search again').click();
  await app.main.locator('.found-camera').waitFor();
  expect(await app.main.locator('.found-camera').count()).toBe(1);
});

test('the way to a phone camera leads there from every page', async () => {
  await openPage('diagnostics');
  // Opens the add page straight from diagnostics, without the list of cameras that usually
  // precedes it.
  await app.main.evaluate(() => dormeloDesktop?.openMain('/ip-camera/add/'));
  await text('Add a phone camera').click();
  await app.main.getByLabel('Enter a name for the new camera').waitFor();
});

/** The colour and these texts of each row. */
const readRows = (rows: Element[], parts: string[]) =>
  rows.map((row) => [
    row.querySelector<HTMLElement>('.dot, .status-dot')?.style.backgroundColor,
    ...parts.map((part) => row.querySelector(part)?.textContent),
  ]);

test.each(['en', 'he'])('popover and page say the same of every state (%s)', async (language) => {
  // The translator in Node gives the title expected in this language.
  const { t, setLocale } = createTranslator({ loadDictionary });
  await setLocale(language);
  await restart(language);
  await openPage('camera-sharing');
  const popover = await desktopOf(app.computer).openPopover();
  // `readRows` is sent into both windows, so the same reading is applied to either side.
  const here = (selector: string, ...parts: string[]) => app.main.locator(selector).evaluateAll(readRows, parts);
  const there = (selector: string, ...parts: string[]) => popover.locator(selector).evaluateAll(readRows, parts);

  // One camera for each known state. The unclosed tag in the name would swallow text if it were
  // taken for markup.
  const cameras = CAMERA_STATES.map((state) => ({ id: state, name: `<i>${state}`, state }));
  for (const state of RELAY_STATES) {
    const title = overallText(relay.setStatus({ state, cameras }), t);
    // The windows receive a status in their own time. The popover is awaited first, and its colour
    // and title then become what the page has to show.
    await expect.poll(() => there('header', 'strong')).toEqual([[expect.any(String), title]]);
    const shown = await there('header', 'strong');
    await expect.poll(() => here('.relay-state li:first-child', '.item-title')).toEqual(shown);
  }
  const shown = await here('.relay-camera', 'bdi', '.item-subtitle');
  const same = await there('[data-camera]', 'bdi', 'small');
  // `arrayContaining` below disregards order and surplus rows, so the number of rows is checked on
  // its own.
  expect(shown).toHaveLength(cameras.length);
  const [disabled] = same.splice(
    cameras.findIndex(({ state }) => state === 'disabled'),
    1,
  );
  expect(shown).toEqual(
    expect.arrayContaining([...same, [expect.not.stringMatching(String(disabled?.[0])), ...(disabled ?? []).slice(1)]]),
  );
});

test('gives a camera its login and its speaker password, and says what was refused', async () => {
  const name = '<b>Hall</b>';
  relay.setStatus({ cameras: [{ id: 'hall', name, state: 'needs-login', tapo: { password: 'none' } }] });
  // Emptied in place, so the count below starts with the opening of the page.
  relay.calls.length = 0;
  await openPage('camera-sharing');
  await expect.poll(() => callsOf('refresh').length).toBe(1);

  const { main } = app;
  // Fills in the fields by their labels and sends them with Enter. It then waits for the input to
  // go, not the dialog, since a refusal can come in another dialog with the same title.
  const enter = async (title: string, words: Record<string, string>) => {
    const dialog = main.getByRole('alertdialog', { name: title });
    // The question has to name its camera, with the markup in the name shown as text.
    await dialog.getByText(name, { exact: false }).waitFor();
    for (const [label, word] of Object.entries(words)) await dialog.getByLabel(label).fill(word);
    await main.keyboard.press('Enter');
    await dialog.locator('input').first().waitFor({ state: 'detached' });
  };
  const login = 'Camera user name and password';
  await button('Enter camera user name and password').click();
  await enter(login, { 'User name': 'ann', Password: 'wrong' });
  await text('The camera refused the user name or password').waitFor();
  await button('Enter camera user name and password').click();
  // Blanks can belong to a password. The call checked below must carry them unchanged.
  await enter(login, { 'User name': 'ann', Password: ' right ' });
  await app.main.getByText('Shared', { exact: true }).waitFor();
  expect(callsOf('setCameraLogin').at(-1)?.params).toEqual({ camera: 'hall', username: 'ann', password: ' right ' });

  const tapo = 'TP-Link account password';
  await button(`Set the Tapo speaker password of ${name}`).click();
  await enter(tapo, { Password: 'wrong' });
  // A refused speaker password is reported in a dialog of its own, which has to be closed before
  // the next attempt.
  await main.getByRole('alertdialog', { name: tapo }).getByText(`${name} didn't accept the password`).waitFor();
  await answer(tapo, 'OK');
  await button(`Set the Tapo speaker password of ${name}`).click();
  await enter(tapo, { Password: 'right' });
  await text('Speaker password saved ••••••••').waitFor();
  await button(`Remove the Tapo speaker password of ${name}`).click();
  await answer('Remove the speaker password?', 'OK');
  await button(`Set the Tapo speaker password of ${name}`).waitFor();
});

test('a login for a camera is sent when it was typed, and the page says what the camera makes of it', async () => {
  const { main } = app;
  await openPage('camera-sharing');
  await button('Change camera user name and password').click();
  // Confirms the dialog with its fields untouched, which must send nothing.
  await answer('Camera user name and password', 'OK');
  await openPage('cameras');
  await button('Edit Crib').click();
  await text('Shared').waitFor();
  // Enter in an empty password field must send nothing either.
  await main.getByLabel('Password').press('Enter');
  await main.getByLabel('Password').fill('wrong');
  await main.keyboard.press('Enter');
  await text('The camera refused the user name or password').waitFor();
  // The whole list is compared: the two empty attempts before have left no call, just the one with
  // a typed password.
  expect(callsOf('setCameraLogin').map(({ params }) => params)).toEqual([
    { camera: CRIB, username: '', password: 'wrong' },
  ]);

  // The delay lets the user leave before the error arrives. With the page gone, the error has to
  // come as a dialog.
  relay.switches.methods.setCameraLogin = { delay: 1_000, error: { code: 'failed', message: '' } };
  await main.getByLabel('Password').fill('right');
  await main.keyboard.press('Enter');
  await goBack();
  await main.getByRole('alertdialog').getByText('The user name and password were not saved.').waitFor();
  await answer('Change camera user name and password', 'OK');
});

test('pauses, resumes and signs out and in; a sign-in without an end holds nothing up', async () => {
  await openPage('camera-sharing');
  // The relay's own message must stay hidden behind the page's general text.
  relay.switches.methods.pause = { error: { code: 'failed', message: 'never shown' } };
  await button('Pause sharing').click();
  await app.main.getByRole('alertdialog').getByText('The relay could not do that').waitFor();
  await answer('Camera sharing', 'OK');
  relay.switches.methods = {};
  await text('Keeping the computer awake').waitFor();
  await button('Pause sharing').press('Enter');
  // The pressed button gives way to its counterpart, which must take over the focus so that the
  // keyboard can go on from there.
  await expect.poll(focused).toBe('Resume sharing');
  expect(await text('Keeping the computer awake').count()).toBe(0);
  await button('Resume sharing').click();
  await expect.poll(focused).toBe('Pause sharing');
  await button('Stop sharing and sign the relay out').click();
  // Cancelling must leave the button as it was, which the next click relies on.
  await answer('Stop sharing?', 'Cancel');
  await button('Stop sharing and sign the relay out').click();
  await answer('Stop sharing?', 'OK');
  await expect.poll(focused).toBe("Share this computer's cameras");
  // The first sign-in gets no answer at all, and that once.
  services.fail(AUTHORIZE, { end: 'silent', times: 1 });
  await button("Share this computer's cameras").click();
  // Waits until the silent request has used up its one failure; a second click before that could
  // meet the silence itself.
  await expect.poll(() => services.switches.failures[AUTHORIZE]?.times).toBe(0);
  await button("Share this computer's cameras").click();
  await text('Signed in as ann@example.org').waitFor();
});

test('shows the camera for which another page has sent the user, once', async () => {
  // Thirty rows are too many for the window, so the camera with index 25 comes into view only by
  // scrolling.
  const cameras = Array.from({ length: 30 }, (_, index) => ({
    id: `c${index}`,
    name: `Camera ${index}`,
    state: 'sharing' as const,
  }));
  relay.setStatus({ cameras });
  await app.main.evaluate(() => dormeloDesktop?.openMain('/camera-sharing/?camera=c25'));
  const row = app.main.locator('.camera-focused');
  const place = () => row.evaluate((element) => Math.round(element.getBoundingClientRect().top));
  await expect.poll(place).toBeLessThan(700);
  expect(await row.getAttribute('data-camera')).toBe('c25');
  // Scrolls away as a user might; the next status must not pull the page back to the camera.
  await row.evaluate((element) => element.closest('.page-content')?.scrollTo(0, 0));
  const top = await place();
  relay.setStatus({ cameras: cameras.map((camera) => ({ ...camera, viewers: 1 })) });
  // The new text proves that the status has been drawn, so the place is measured after the redraw
  // and not before it.
  await row.getByText('1 watching').waitFor();
  expect(await place()).toBe(top);
});

test('the log opens and filters at once, grows, and costs nothing out of sight', async () => {
  const { main, world, computer } = app;
  const file = join(world.home, 'logs/relay.log');
  // Lines whose number divides by ten are warnings, the others plain information: 3990 and 4000
  // are warnings, 3999 is not.
  const line = (index: number) =>
    `2026-11-20T08:00:00.000Z ${index % 10 ? 'INFO' : 'WARN'} [relay] Sharing camera ${CRIB}, picture ${index}\n`;
  // Starts without a log, so that the first visit meets the message for a missing one.
  await rm(file, { force: true });
  const lines = main.locator('.logs-line');
  const view = main.locator('#logs-view');
  // Allows two pixels, since the scroll position can be a fraction while the heights are whole
  // numbers.
  const isAtEnd = () =>
    view.evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight < 2);

  const session = await main.context().newCDPSession(main);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  /** The seconds that the page has worked; other programs only make it wait. */
  const work = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    // A missing metric becomes NaN, which fails the comparison further down instead of passing as
    // no work.
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
  };
  await openPage('diagnostics');
  await main.locator('#desktop-view-logs a').click();
  await text('The log is not available').waitFor();
  // A missing log must not look like a filter without matches.
  expect(await text('No log lines match.').count()).toBe(0);
  // The lines come to more than 256 KB, so the page has to leave out the oldest ones and say so.
  await writeFile(file, Array.from({ length: 4_000 }, (_, index) => line(index)).join(''));
  await goBack();
  const start = await work();
  await main.locator('#desktop-view-logs a').click();
  await lines.getByText('picture 3999').waitFor();
  expect((await work()) - start).toBeLessThan(2);
  await text('Showing the last 256 KB of the log.').waitFor();
  await expect.poll(isAtEnd).toBe(true);
  // The lines name the camera by its id; the choice adds the name and keeps the first part of the
  // id.
  expect(await main.locator('#logs-camera option').allTextContents()).toEqual(['All cameras', 'Crib (c0000000)']);

  await main.getByLabel('Log level').selectOption('warn');
  // Ignores case. Among the lines with 'picture 399' the level leaves 3990 alone, as 3991 to 3999
  // are no warnings.
  await main.getByLabel('Search').fill(' PICTURE 399');
  // Read once without polling, so the filter has to work at once.
  expect(await lines.allTextContents()).toEqual([expect.stringMatching(/picture 3990$/)]);
  // Turns the outcome into a word, so that a denied clipboard shows up here and not as a failed
  // copy later.
  const write = () =>
    navigator.clipboard.writeText('').then(
      () => 'granted',
      () => 'refused',
    );
  expect(await main.evaluate(write)).toBe('granted');
  await button('Copy').click();
  await main.getByRole('status').getByText('Copied', { exact: true }).waitFor();
  await main.getByLabel('Search').focus();
  await main.keyboard.press('ControlOrMeta+A');
  // Pasting into the search field reveals what was copied, without reading the clipboard from
  // script. It must be the one line that the filter let through.
  await main.keyboard.press('ControlOrMeta+V');
  expect(await main.getByLabel('Search').inputValue()).toMatch(/^2026.* picture 3990$/);
  await main.getByLabel('Search').fill('');
  // Number 4000 is a warning, so it passes the level that is still chosen.
  await appendFile(file, line(4_000));
  await lines.getByText('picture 4000').waitFor();
  // The view was at its end and has to follow the log as it grows.
  await expect.poll(isAtEnd).toBe(true);

  const reads = () => callsOf('readLogs').length;
  const expectQuiet = async () => {
    const before = reads();
    await main.waitForTimeout(4_500); // longer than the pause between two reads
    expect(reads()).toBe(before);
  };
  const { windowCard } = desktopOf(computer);
  await windowCard.getByRole('button', { name: 'Minimize' }).click();
  // The reads are counted after the window is known to be minimized; one shortly before would
  // spoil the comparison.
  await windowCard.getByText('minimized').waitFor();
  await expectQuiet();
  const before = reads();
  await windowCard.getByRole('button', { name: 'Restore' }).click();
  // Once the window is visible again, reading has to resume by itself.
  await expect.poll(reads).toBeGreaterThan(before);
  await openPage('monitor');
  await expectQuiet();
});

test('debug logging goes on and off, and its switch shows what is', async () => {
  await openPage('diagnostics');
  const toggle = app.main.getByRole('checkbox', { name: 'Debug logging' });
  await toggle.press('Space');
  await text('60 min left.').waitFor();
  // The switch is updated with the new status and must keep the focus meanwhile.
  expect(await toggle.evaluate((element) => element === document.activeElement)).toBe(true);
  relay.switches.methods.setDebugLogging = { error: { code: 'failed', message: '' } };
  await toggle.press('Space');
  await answer('Diagnostics', 'OK');
  // After the refusal the switch returns to what the relay really does, which is still logging.
  await expect.poll(() => toggle.isChecked()).toBe(true);
  relay.switches.methods = {};
  await toggle.press('Space');
  // The relay is asked first, so the switch is compared with a state that has really changed.
  await expect.poll(() => relay.status().debugLogging?.enabled).toBe(false);
  await expect.poll(() => toggle.isChecked()).toBe(false);
});

test('a camera is renamed, unshared and deleted while somebody else watches it', async () => {
  const { main, world } = app;
  // Accepts the invitation directly in the services' data; the steps of accepting are not part of
  // this test.
  services.state.invite('a1', 'ben@example.org').status = 'accepted';
  const home = await mkdtemp(join(tmpdir(), 'relay-'));
  const [other, camera] = await Promise.all([world.startComputer({ home }), services.startCamera()]);
  // Runs even if the test fails. The second computer ends before its home folder is removed from
  // under it.
  onTestFinished(async () => {
    await Promise.all([other.clean(), camera.close()]);
    await rm(home, { recursive: true, force: true });
  });
  const page = await other.page(WINDOW);
  // Stores the preferences and the token ahead of the next load, so the app starts there with the
  // second user signed in. They go in as one tuple because `evaluate` takes a single argument.
  await page.evaluate(
    async ([token, preferences]) => {
      for (const [name, value] of Object.entries(preferences)) localStorage.setItem(`CapacitorStorage.${name}`, value);
      await dormeloDesktop?.secureStorage.set('accessToken', token);
    },
    [await services.issueToken(BEN), seen] as const,
  );
  await page.goto(new URL('/', page.url()).href);
  const ben = parentAt(page);
  await ben.watch('Crib');
  await ben.expectPicture('Crib');

  const edit = async () => {
    await openPage('cameras');
    // The camera changes its name during the test, so either name leads to its page.
    await button('Edit Crib').or(button('Edit Cot')).click();
    await app.current('ip-camera-edit').waitFor();
  };
  await edit();
  await main.getByLabel('Camera name').fill('123');
  await text('Camera names must contain letters').waitFor();
  // The blanks around the name are to be gone when the second user sees it.
  await main.getByLabel('Camera name').fill(' Cot ');
  await button('Save').click();
  await app.current('cameras').waitFor();
  // The picture goes on under the new name, without being opened again.
  await ben.expectPicture('Cot');

  await edit();
  await main.getByRole('checkbox', { name: /^Share with family members/ }).press('Space');
  await button('Save').click();
  // Ending the sharing closes the view of somebody who is watching, with the reason.
  await ben.close('Your access to this camera was removed.');
  await edit();
  await main.getByRole('checkbox', { name: /^Share with family members/ }).press('Space');
  // Sharing again asks for a confirmation, which ending it did not.
  await answer('Where family members can watch', 'OK');
  await button('Save').click();
  // The closed view does not come back by itself, so the second user opens the camera again.
  await ben.watch('Cot');
  await ben.expectPicture('Cot');

  await edit();
  await button('Delete').click();
  await answer('Delete Wi-Fi camera', 'Delete');
  await app.current('cameras').waitFor();
  await ben.close('This camera was deleted.');
  // The relay learns of the deletion after the account does, hence the poll.
  await expect.poll(() => relay.status().cameras).toEqual([]);
}, 60_000);
