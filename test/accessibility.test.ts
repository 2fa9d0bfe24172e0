/*
 * Brings one app window into many situations and expects the search for accessibility barriers to
 * come back empty in each. The window, the parent's view of it and the Nursery camera are shared
 * by the tests, which therefore build on each other. Pages and what opens over them come first,
 * then the watched cameras, one of which is ended along the way. The later tests change or reset
 * the services and sign in or restart as they need.
 */
import { expect, onTestFinished, test } from 'vitest';
import { CRIB, NURSERY, quietSwitches } from '../dev/services';
import type { SimulatedCamera } from '../dev/services/simulated-camera';
import { type AppWindow, startAppWindow } from './support/app-window';
import { findBarriers } from './support/axe';
import { keepStarted } from './support/keep-started';
import { closeByKey, endCamera, FAKE_DEVICES, type Parent, parentAt } from './support/parent';

let app: AppWindow;
let parent: Parent;
let nursery: SimulatedCamera;

async function start(): Promise<void> {
  app = await startAppWindow({}, { args: FAKE_DEVICES });
  app.services.setRelayOnline(CRIB, true);
  // The results keep the order of the calls, so the first is the Nursery camera, which a later
  // test needs in order to end it.
  [nursery] = await Promise.all([
    app.services.startCamera({ camera: NURSERY }),
    app.services.startCamera({ camera: CRIB }),
    app.signIn(),
  ]);
  parent = parentAt(app.main);
}
// The window is undefined if the start failed before there was one, hence the optional call.
keepStarted(start, () => app?.end());

/**
 * One hour before and one hour after this line runs, so the maintenance notice has been announced
 * and hasn't ended yet.
 */
const [PAST, FUTURE] = [-1, 1].map((hours) => new Date(Date.now() + hours * 3_600_000).toISOString()) as [
  string,
  string,
];

/** Every page by its path. A new one is one more line. */
const PAGES = [
  '/monitor',
  '/cameras',
  '/camera-sharing/',
  '/ip-camera/add/',
  `/ip-camera/${CRIB}/edit/`,
  '/profile',
  '/settings',
  '/settings/language',
  '/settings/privacy-security',
  '/settings/monitor-alerting',
  '/legal',
  '/diagnostics/',
  '/diagnostics/logs/',
  '/bug-report',
  '/invite/user',
  '/register',
  '/delete-account',
];

/** What opens over a page, by the page's path and the buttons that lead there. Escape closes it. */
const COVERS = [
  ['/cameras', ['Options for Nursery']],
  ['/cameras', ['Options for Nursery', 'Delete']],
  ['/cameras', ['How it works']],
  ['/camera-sharing/', ['Change camera user name and password']],
  ['/settings', ['Options for Premium, annual', 'View payment history']],
] as const;

/** What the services can bring over every page. */
const NOTICES = [
  ['.update-available', { updateRecommended: true, recommendedVersion: '9.9.9' }],
  ['.update-required', { updateRequired: true }],
  ['.legal-notice', { legal: { terms: 'notice', privacy: 'accepted' } }],
  ['.legal-gate', { legal: { terms: 'required', privacy: 'required' } }],
  ['.promo-banner', { plan: { ...quietSwitches().plan, isActive: false } }],
  [
    '.maintenance-banner',
    { maintenance: { severity: 'warning', dismissible: true, announceAt: PAST, endsAt: FUTURE } },
  ],
] satisfies [string, Parameters<AppWindow['services']['set']>[0]][];

/** What opens over a watched camera, by the camera, the button that leads there, and what it brings. */
const SHEETS = [
  ['Nursery', 'Sleep sounds', '.sheet-modal.modal-in'],
  ['Nursery', 'Screen light', '.actions-modal.modal-in'],
  ['Nursery', 'Camera settings', '.sheet-modal.modal-in'],
  ['Crib', 'Show controls to move the camera', '.relay-ptz-pad'],
  ['Crib', 'Full screen', '.custom-fullscreen'],
] as const;

/**
 * Some of these controls are buttons and others are links, so both roles are tried. The exact name
 * keeps "Delete" from matching a longer name that contains it.
 */
const button = (name: string) =>
  app.main.getByRole('button', { name, exact: true }).or(app.main.getByRole('link', { name, exact: true }));

/**
 * Moves within the running app, without loading it anew. The page counts as open once the address
 * has changed and no placeholder is left on it; a search before that would judge a half-filled
 * page.
 */
async function open(path: string): Promise<void> {
  await app.main.evaluate((address) => {
    const link = Object.assign(document.createElement('a'), { href: address });
    document.querySelector('.view-main')?.append(link);
    link.click(); // the kit's router takes it from here
    link.remove();
  }, path);
  await app.main.waitForURL((url) => url.hash === `#!${path}`);
  await app.main.locator('.page-current .skeleton-text').first().waitFor({ state: 'detached' });
}
const expectNoBarrier = async () => expect(await findBarriers(app.main)).toEqual([]);

test.each(PAGES)('everyone can use %s', async (path) => {
  await open(path);
  await expectNoBarrier();
});

test.each(COVERS)('everyone can use what opens over %s with %j', async (path, buttons) => {
  // Registered before anything opens, so that a cover is closed even if a later step fails.
  onTestFinished(() => app.main.keyboard.press('Escape')); // also ahead of another try
  await open(path);
  // The order matters: a later button, such as "Delete", is reached through what the one before it
  // has opened.
  for (const name of buttons) await button(name).click();
  await expectNoBarrier();
});

/** Also when the test before has left nothing watched, as a failed one does. */
async function watchBoth(): Promise<void> {
  // The Crib tile stands for both, as the two are watched together. The pictures are awaited in
  // either case.
  if (!(await parent.tile('Crib').count())) {
    await open('/monitor');
    await parent.watch('Nursery', 'Crib');
  }
  await Promise.all([parent.expectPicture('Nursery'), parent.expectPicture('Crib')]);
}

test('everyone can use the watched cameras', async () => {
  await watchBoth();
  await expectNoBarrier();
});

test.each(SHEETS)('everyone can use what comes over %s with "%s"', async (camera, name, sheet) => {
  // Waits until the sheet is gone, as some rows share a selector and the next one could otherwise
  // take the old sheet for its own.
  onTestFinished(async () => {
    await app.main.keyboard.press('Escape');
    await app.main.locator('.modal-in, .custom-fullscreen').waitFor({ state: 'detached' });
  });
  await watchBoth();
  // Looked for within the tile, so that a button of the same name on the other camera is not
  // meant.
  await parent.tile(camera).getByRole('button', { name, exact: true }).click();
  await app.main.locator(sheet).waitFor();
  await expectNoBarrier();
});

test('everyone can add a camera to those, and hears what became of one that has stopped', async () => {
  await watchBoth();
  await button('Add a camera').click();
  await app.main.locator('.add-camera-sheet.modal-in').waitFor();
  await expectNoBarrier();
  await app.main.keyboard.press('Escape');
  // Ends the camera for the rest of the file, so tests that need its picture have to come before
  // this one.
  await endCamera(nursery);
  const alarm = app.main.getByRole('alertdialog');
  await alarm.waitFor();
  await expectNoBarrier();
  await closeByKey(alarm);
});

test('everyone can use this computer as a camera', async () => {
  await open('/cameras');
  await app.main.getByRole('radio', { name: 'Playroom' }).press('Space');
  await button('Start camera').click();
  await button('Turn the screen dark').waitFor();
  await expectNoBarrier();
  await button('Turn the screen dark').click();
  const cover = app.main.locator('.dark-screen-cover');
  await cover.waitFor();
  await expectNoBarrier();
  // Each round presses a key and then counts the cover, so the poll goes on pressing until a key
  // has taken it away.
  const press = async () => {
    await app.main.keyboard.press('Shift');
    return cover.count();
  };
  await expect.poll(press).toBe(0); // the first keys count as those of the start
  // The window is shared, so the camera started here must not run on into the next tests.
  await button('Stop camera').click();
});

test.each(NOTICES)('everyone can use the %s', async (notice, change) => {
  app.services.reset();
  // The change is made ahead of the restart, so that the window finds the notice when it comes up.
  app.services.set({ signIn: 'at once', ...change });
  await app.restart();
  await app.main.locator(notice).waitFor();
  await expectNoBarrier();
});

test('everyone can use the tutorial', async () => {
  app.services.reset();
  await app.signIn({ onboarding_camera_start_seen: 'false' });
  await open('/cameras');
  await app.main.locator('.coachmark-card').waitFor();
  await expectNoBarrier();
});

test.each([
  ['de', '/monitor', '.onboarding-setup-cards .button'],
  ['hy', '/settings/monitor-alerting', '.segmented .button'],
  ['de', '/settings/monitor-alerting', 'h3 > bdi'],
])('everyone can read it enlarged and in a long language (%s, %s, %s)', async (language, path, selector) => {
  const { main, services } = app;
  services.reset();
  // The row for this page looks for the setup cards, and it is the one that runs with no cameras
  // at all.
  if (path === '/monitor') services.state.cameras.clear();
  await app.signIn({ app_language: language });
  const before = await main.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  // At 200 % a window of 960 by 830 leaves 480 by 415 for the page.
  await main.setViewportSize({ width: 480, height: 415 }); // the smallest window at 200 %
  await open(path);
  const texts = main.locator(`.page-current ${selector}`);
  await texts.first().waitFor();
  // A name that would fit on one line has as many boxes as lines.
  const cut = await texts.evaluateAll((all) =>
    all
      .filter((one) => one.scrollHeight > one.clientHeight || one.getClientRects().length > 1)
      .map((one) => one.textContent),
  );
  // Put back before the expectation, so that a text that is cut doesn't leave the next test with
  // the small window.
  await main.setViewportSize(before);
  expect(cut).toEqual([]);
});

test('everyone can sign in', async () => {
  // The refused sign-in gives two things to look at: first the alert, then the sign-in page after
  // Enter has closed it.
  app.services.set({ signIn: { error: 'access_denied' } });
  await app.startAnew();
  await app.main.getByRole('alertdialog').waitFor();
  await expectNoBarrier();
  await app.main.keyboard.press('Enter');
  await app.main.getByTestId('sign-in-shield-actions').waitFor();
  await expectNoBarrier();
  await app.main.setViewportSize({ width: 640, height: 553 }); // too narrow for the sidebar
  // One press of Tab has to lead to the sign-in button, with nothing else taking the focus before
  // it.
  await app.main.keyboard.press('Tab');
  expect(await app.main.locator('#sign-in-button:focus').count()).toBe(1);
});
