// The window, its page, the app's processes, the computer and its clock.
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { type Name, type Stage, sleep } from '../stage';
import { expectRecovery, expectRinging, expectSilence, expectWaking } from '../verdicts';
import { loss, repeat, type Trials } from './trial';

const HOUR = 3_600_000;

async function crash(stage: Stage): Promise<void> {
  const session = await stage.page.context().newCDPSession(stage.page);
  session.send('Page.crash').catch(() => {}); // nobody is left to answer
  await sleep(4);
  await stage.reattach();
}

export async function startCameraMode(page: Page, camera: Name): Promise<void> {
  await page.locator('.desktop-sidebar-cameras').click();
  await page.locator('.page-current .start-stream-button').waitFor();
  await page.locator('.page-current').getByText(camera, { exact: true }).click();
  await page.getByText('Start camera', { exact: true }).click();
}

/** The computer is short of memory, and the window does nothing for a while. */
export const hang = (page: Page, seconds: number): Promise<void> =>
  page.evaluate((milliseconds) => {
    const end = performance.now() + milliseconds;
    while (performance.now() < end);
  }, seconds * 1_000);

const minimize = (stage: Stage) => stage.desktop.windowCard.getByRole('button', { name: 'Minimize' }).click();

/** The computer sleeps: nothing runs, and the clock on the wall goes on. */
export async function fallAsleep(stage: Stage, meanwhile: () => unknown = () => {}): Promise<void> {
  await stage.happens('Suspend');
  if (stage.setting.movesClock) await stage.moveClock(HOUR); // seen by nobody before the computer is awake again
  stage.signalApp('SIGSTOP');
  await sleep(30);
  await meanwhile();
  await sleep(30);
  stage.signalApp('SIGCONT');
  await stage.happens('Resume');
}

/** The driver lets every page believe that it has the focus. */
const setFocus = (stage: Stage, focused: boolean) =>
  stage.page.evaluate((has) => {
    Object.defineProperty(document, 'hasFocus', { value: () => has, configurable: true });
    window.dispatchEvent(new Event(has ? 'focus' : 'blur'));
  }, focused);

export const appTrials: Trials = {
  'page-crashed-twice': {
    async run(stage) {
      const since = Date.now();
      await crash(stage);
      await expectWaking(stage, { name: 'page-crashed', how: "the window's page crashes", since, from: 'since' });
      await sleep(5);
      await crash(stage);
      await sleep(10);
      await expectRinging(stage, 10, {
        name: 'page-crashed-twice',
        how: 'it crashes once more while the alarm sounds, before anybody came',
      });
    },
  },
  'page-hangs': loss(
    "the window's page hangs in an endless loop",
    ({ page }) => {
      page.evaluate('for (;;);').catch(() => {}); // it never answers
    },
    { from: 'since' },
  ),
  'page-hangs-again-and-again': loss(
    "the camera films no more frames; the window's page hangs for 40 s, works for 5 s, and so on",
    async ({ cameras, page }) => {
      await cameras.Nursery.freeze(true);
      void repeat(5, () => hang(page, 40));
    },
    { from: 'since' },
  ),
  minimized: {
    async run(stage) {
      await minimize(stage);
      await sleep(20);
      await stage.cut('all');
      await expectWaking(stage, { how: 'window minimized, 20 s later all packets are dropped', from: 'since' });
    },
  },
  'hidden-and-other-page': {
    async run(stage) {
      await stage.page.locator('.desktop-sidebar-settings').click();
      await sleep(10);
      await stage.cameras.Nursery.freeze(true);
      const how = 'the Settings page shows in place of the tiles; the camera films no more frames';
      await expectWaking(stage, { how, from: 'since' });
    },
  },
  'gpu-process-killed': loss(
    "SIGKILL for the browser's GPU process",
    (stage) => stage.signalApp('SIGKILL', '--type=gpu-process'),
    { mayStay: true },
  ),
  'network-process-killed': loss(
    "SIGKILL for the browser's network process",
    (stage) => stage.signalApp('SIGKILL', 'network.mojom.NetworkService'),
    { mayStay: true },
  ),
  'main-process-hangs': {
    async run(stage) {
      process.kill(stage.computer.pid, 'SIGSTOP');
      await stage.cameras.Nursery.freeze(true);
      const how = "the app's main process hangs, which the window asks for much; the camera films no more frames";
      await expectWaking(stage, { how, from: 'since' });
    },
  },
  'screen-locked': loss(
    'the screen is locked; the camera films no more frames',
    async (stage) => {
      await stage.happens('Lock screen');
      await stage.cameras.Nursery.freeze(true);
    },
    { from: 'since' },
  ),
  'own-alert-open': {
    args: [], // no webcam
    async run(stage) {
      stage.page.on('dialog', (dialog) => stage.log(`the browser shows: ${dialog.message()}`)); // and nobody answers
      startCameraMode(stage.page, 'Playroom').catch((error) => stage.log(String(error).slice(0, 300)));
      await sleep(8);
      await stage.cameras.Nursery.freeze(true);
      const how = 'camera mode has failed without a webcam, and its message still stands; then no more frames come';
      await expectWaking(stage, { how, from: 'since' });
    },
  },
  'camera-mode-too': {
    async run(stage) {
      await startCameraMode(stage.page, 'Playroom');
      await sleep(8);
      await stage.cameras.Nursery.freeze(true);
      const how = 'the computer is a camera itself; the watched camera films no more frames';
      await expectWaking(stage, { how, from: 'since' });
    },
  },

  'asleep-camera-lost': {
    movesClock: true,
    async run(stage) {
      await fallAsleep(stage, () => stage.signalCameras('SIGSTOP'));
      const how = 'the computer sleeps, its clock an hour ahead afterwards; the camera was lost meanwhile';
      await expectWaking(stage, { how, from: 'since', patience: 260 });
    },
  },
  'asleep-camera-frozen': {
    movesClock: true,
    async run(stage) {
      await stage.cameras.Nursery.freeze(true);
      await sleep(60);
      await fallAsleep(stage);
      const how = 'the camera films no more frames; 60 s later the computer sleeps. Counted from its waking';
      await expectWaking(stage, { how, from: 'since', patience: 260 });
    },
  },
  'asleep-camera-there': {
    movesClock: true,
    async run(stage) {
      const since = Date.now();
      await fallAsleep(stage);
      await stage.reattach(); // the driver's connection does not survive the sleep
      await expectWaking(stage, { how: 'the computer sleeps, and the camera is still there', since });
    },
  },
  'clock-back-1h': {
    movesClock: true,
    async run(stage) {
      const since = Date.now();
      await stage.cameras.Nursery.freeze(true);
      await sleep(30);
      await stage.moveClock(-HOUR);
      const how = 'the camera films no more frames, 30 s later the clock is set back by an hour';
      await expectWaking(stage, { how, since, from: 'since', patience: 330 });
    },
  },
  'clock-ahead-1h': {
    movesClock: true,
    async run(stage) {
      const since = Date.now();
      await stage.cameras.Nursery.freeze(true);
      await sleep(30);
      await stage.moveClock(HOUR);
      const how = 'the camera films no more frames, 30 s later the clock is set ahead by an hour';
      await expectWaking(stage, { how, since, from: 'since', patience: 330 });
    },
  },
  restarted: loss('the computer restarts by itself, and the camera is there', (stage) => stage.restart(), {
    mayStay: true, // it can be back within three seconds
  }),
  'restarted-camera-lost': loss(
    'the computer restarts by itself, and the camera is lost meanwhile',
    (stage) => stage.restart(() => stage.signalCameras('SIGSTOP')),
    { from: 'since' },
  ),
  'restarted-without-network': {
    async run(stage) {
      const since = Date.now();
      await stage.restart(() => stage.cut('all'));
      await expectWaking(stage, { how: 'the computer restarts by itself, and finds no network', since, from: 'since' });
      await stage.mend();
      const how = 'the network is back, and nobody has come';
      await expectRecovery(stage, 120, { name: 'restarted, network late', how });
    },
  },
  'restarted-signed-out': loss(
    'the computer restarts by itself, and the session is gone',
    (stage) =>
      stage.restart(async (folder) => {
        stage.services.set({ signIn: 'form' });
        await rm(join(folder, 'Radadaz Ozoraro/secure-store.json'));
      }),
    { from: 'since' },
  ),
  'restarted-and-crashed': {
    async run(stage) {
      await stage.restart(() => stage.signalCameras('SIGSTOP'));
      await sleep(20);
      const since = Date.now();
      await crash(stage);
      const how =
        "the computer restarts by itself, the camera is lost meanwhile, and 20 s later the window's page crashes";
      await expectWaking(stage, { how, since, from: 'since' });
    },
  },
  'kept-awake': {
    async run(stage) {
      const isKeptAwake = async () => /Kept awake/.test(await stage.computer.panel.locator('main').innerText());
      await sleep(20); // the main process asks every 15 s whether a picture moves
      await stage.cameras.Nursery.freeze(true);
      for (let minute = 1; minute <= 2; minute += 1) {
        await sleep(60);
        await stage.report({
          name: `kept awake, ${minute} min after the loss`,
          how: 'no video plays that would keep the system awake until the alarm',
          verdict: (await isKeptAwake()) ? 'kept' : 'BROKEN',
        });
      }
    },
  },

  'focus-without-parent': {
    async run(stage) {
      await setFocus(stage, false);
      await stage.cameras.Nursery.freeze(true);
      const name = 'another program has the focus';
      await expectWaking(stage, { name, how: 'the camera films no more frames', from: 'since' });
      await sleep(10);
      await setFocus(stage, true);
      await sleep(3);
      await expectRinging(stage, 15, {
        name: 'the focus comes back without the parent',
        how: 'the other program ends by itself, so the system gives the focus to the next window',
      });
    },
  },
  'notification-taken-away': {
    async run(stage) {
      await setFocus(stage, false);
      await stage.cameras.Nursery.freeze(true);
      const name = 'the alarm notifies, too';
      await expectWaking(stage, { name, how: 'the camera films no more frames', from: 'since' });
      await sleep(5);
      const notices = stage.computer.panel.getByRole('status');
      stage.log(`notifications: ${JSON.stringify(await notices.allInnerTexts())}`);
      for (const notice of await notices.all()) await notice.getByRole('button').last().click();
      await sleep(3);
      await expectRinging(stage, 15, {
        name: "the alarm's notification goes without the parent",
        how: 'the system takes it away after a while',
      });
    },
  },
  'app-started-again': {
    async run(stage) {
      await minimize(stage);
      await stage.cameras.Nursery.freeze(true);
      await expectWaking(stage, { name: 'minimized, frozen', how: 'no more frames come', from: 'since' });
      await sleep(5);
      await stage.computer.runAgain(['--hidden']);
      await expectRinging(stage, 15, {
        name: 'the app is started a second time, hidden, as at login',
        how: 'while the alarm sounds',
      });
    },
  },
  'language-changed': loss(
    "the camera stops, then the system's language changes to Hebrew",
    async (stage) => {
      const session = await stage.page.context().newCDPSession(stage.page);
      stage.signalCameras('SIGSTOP');
      await session.send('Emulation.setLocaleOverride', { locale: 'he-IL' });
      await stage.page.evaluate(() => void window.dispatchEvent(new Event('languagechange')));
    },
    { from: 'since' },
  ),

  'page-reloaded': {
    async run(stage) {
      await stage.page.reload();
      await expectSilence(stage, { how: 'the page is loaded again', why: 'a reload ends the watching' });
    },
  },
  'window-closed': {
    async run(stage) {
      await stage.desktop.windowCard.getByRole('button', { name: 'Close' }).click();
      const how = 'the parent closes the window, the app stays in the tray';
      await expectSilence(stage, { how, why: 'it ends the watching' });
    },
  },
  'quit-asked': {
    async run(stage) {
      stage.signalCameras('SIGSTOP');
      await sleep(60);
      await stage.desktop.choose('Quit').catch(() => {}); // the browser goes away under it
      const how = "the picture is lost, 60 s later somebody quits the app in the tray's menu";
      await expectSilence(stage, { how, why: 'who quits has seen the window' });
    },
  },
};
