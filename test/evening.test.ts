// A parent's evening without a mouse.
import type { Locator, Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { CRIB, NURSERY } from '../dev/services';
import en from '../src/app/i18n/locales/en';
import he from '../src/app/i18n/locales/he';
import { type AppWindow, SIGN_IN_PAGE, startAppWindow } from './support/app-window';
import { keepStarted } from './support/keep-started';
import { closeByKey, endCamera, FAKE_DEVICES, PATIENT, parentAt } from './support/parent';

vi.setConfig({ testTimeout: 60_000 });

let app: AppWindow;
async function start(): Promise<void> {
  app = await startAppWindow({}, { args: FAKE_DEVICES });
  app.services.setRelayOnline(CRIB, true);
  await app.services.startCamera({ camera: CRIB });
}
keepStarted(start, () => app?.end());

const hasFocus = (target: Locator) => target.evaluate((element) => element === document.activeElement);

/** Goes on with Tab until the one that is meant has the focus. */
async function tabTo(page: Page, target: Locator): Promise<void> {
  await target.waitFor({ state: 'attached' });
  for (let steps = 0; steps < 80; steps += 1) {
    if (await hasFocus(target)) return;
    await page.keyboard.press('Tab');
  }
  throw new Error(`The Tab key doesn't lead to ${target}.`);
}

test.each([
  ['en', en],
  ['he', he],
])('a whole evening by keyboard alone (%s)', async (language, texts) => {
  const nursery = await app.services.startCamera({ camera: NURSERY });
  const seen = { onboarding_camera_start_seen: 'true', onboarding_live_tile_seen: 'true' };
  await app.closeBrowser();
  await app.startAnew({ ...seen, app_language: language });
  const page = app.main;
  const { keyboard } = page;
  const parent = parentAt(page);
  const press = async (target: Locator, key = 'Enter') => {
    await tabTo(page, target);
    await keyboard.press(key);
  };
  const button = (name: string, within: Page | Locator = page) => within.getByRole('button', { name, exact: true });

  // Signs in.
  const browser = await app.computer.page(SIGN_IN_PAGE);
  await tabTo(browser, browser.getByLabel('Email'));
  await browser.keyboard.type('ann@example.org');
  await browser.keyboard.press('Tab');
  await browser.keyboard.type('any');
  await browser.keyboard.press('Enter');

  // Chooses two cameras.
  await press(page.getByRole('checkbox', { name: 'Nursery' }), 'Space');
  await press(page.getByRole('checkbox', { name: 'Crib' }), 'Space');
  await press(button(texts.monitor.viewCameras));
  await Promise.all([parent.expectPicture('Nursery'), parent.expectPicture('Crib')]);
  const tile = parent.tile('Nursery');

  // Talks.
  await tabTo(page, button(texts.monitor.pushToTalk, tile));
  await keyboard.down('Space');
  await tile.getByRole('img', { name: texts.monitor.talkingIndicator }).waitFor();
  await keyboard.up('Space');
  await tile.getByRole('img', { name: texts.monitor.talkingIndicator }).waitFor({ state: 'detached' });

  // Mutes one camera.
  await press(button(texts.monitor.soundOff, tile));
  await expect.poll(() => tile.locator('video').evaluate((video: HTMLVideoElement) => video.muted)).toBe(true);

  // Plays rain.
  await press(button(texts.sleepSounds.title, tile));
  const sheet = page.getByRole('dialog', { name: texts.sleepSounds.title });
  await press(button(texts.sleepSounds.sounds.rain, sheet));
  await tile.getByText(`♪ ${texts.sleepSounds.sounds.rain}`).waitFor();
  await keyboard.press('Escape');
  await sheet.waitFor({ state: 'hidden' });
  await expect.poll(() => hasFocus(button(texts.sleepSounds.title, tile))).toBe(true);

  // Looks closer.
  const width = () => tile.locator('video').evaluate((video) => video.clientWidth);
  await page.setViewportSize({ width: 1000, height: 700 });
  await expect.poll(width).toBeLessThan(400);
  await page.setViewportSize({ width: 1800, height: 1000 });
  await expect.poll(width).toBeGreaterThan(700);
  await press(button(texts.monitor.fullScreen, tile));
  await page.locator('.custom-fullscreen').waitFor();
  await keyboard.press('Escape');
  await page.locator('.custom-fullscreen').waitFor({ state: 'detached' });

  // Acknowledges an alarm. The key does nothing to the button that had the focus before.
  const mute = button(texts.monitor.soundOff, parent.tile('Crib'));
  await tabTo(page, mute);
  await endCamera(nursery);
  const alarm = page.getByRole('alertdialog');
  await alarm.waitFor(PATIENT);
  await closeByKey(alarm);
  await expect.poll(() => hasFocus(mute)).toBe(true);

  // Stops both cameras, also the one that would be welcome back, and is back at the choice.
  for (const name of ['Crib', 'Nursery']) await press(button(texts.cameras.stopStream, parent.tile(name)));
  await expect.poll(() => page.locator('.monitor-selection input:focus').count()).toBe(1);
});
