// What a parent sees, hears and does on the Monitor page.
import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { SimulatedCamera } from '../../dev/services/simulated-camera';
import { readObjects } from './live-objects';

export const FAKE_DEVICES = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
/** For what takes several steps between the app and a camera. */
export const PATIENT = { timeout: 15_000 };

/** Its connections end first: where they only fail, the alarm waits for that as well. */
export async function endCamera(camera: SimulatedCamera): Promise<void> {
  await camera.drop();
  await camera.kill();
}

/** For two seconds an alarm takes no key, which may be meant for something else. */
export async function closeByKey(alarm: Locator): Promise<void> {
  await wait(2_500);
  await alarm.page().keyboard.press('Enter');
  await alarm.waitFor({ state: 'detached' });
}

export type Parent = ReturnType<typeof parentAt>;

export function parentAt(page: Page) {
  const tile = (name: string): Locator => page.locator('.camera-tile', { hasText: name });
  const alert = (text: string): Locator => page.locator('.dialog.modal-in', { hasText: text });

  async function close(text: string): Promise<void> {
    await alert(text).getByText('OK', { exact: true }).click();
    await alert(text).waitFor({ state: 'detached' });
  }

  /** Settles, for each tile whose picture moves and whose sound is heard, with the time since the next click. */
  const timeStarts = (count: number) =>
    page.evaluate(
      (tiles) =>
        new Promise<number[]>((resolve) => {
          const times: number[] = [];
          let start = 0;
          const note = () => {
            start = performance.now();
          };
          document.addEventListener('click', note, { capture: true, once: true });
          const listen = async ({ target }: Event) => {
            const context = new AudioContext();
            const ear = new AnalyserNode(context);
            const wave = new Float32Array(ear.fftSize);
            context.createMediaStreamSource((target as HTMLVideoElement).srcObject as MediaStream).connect(ear);
            while (Math.max(...wave) < 0.01) {
              await new Promise(requestAnimationFrame);
              ear.getFloatTimeDomainData(wave);
            }
            void context.close();
            if (times.push(performance.now() - start) === tiles) resolve(times);
          };
          document.addEventListener('playing', (event) => void listen(event), true);
        }),
      count,
    );

  return {
    page,
    tile,
    alert,
    /** Answers how many milliseconds each camera took to show and sound. */
    async watch(...names: string[]): Promise<number[]> {
      for (const name of names) await page.locator('.monitor-selection .camera-choice', { hasText: name }).click();
      const times = timeStarts(names.length);
      await page.locator('.watch-cameras').click();
      return times;
    },
    /** Waits until the picture moves, with nothing over it. */
    async expectPicture(name: string): Promise<void> {
      const frames = () =>
        tile(name)
          .locator('video')
          .evaluate((video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames);
      await tile(name).locator('.tile-splash').waitFor({ state: 'detached' });
      const before = await frames();
      await expect.poll(frames, PATIENT).toBeGreaterThan(before + 3);
    },
    close,
    /** Closes all alerts, of which each waits for the end of the one before. */
    async closeAll(): Promise<void> {
      const alerts = page.locator('.dialog.modal-in');
      while (await alerts.count()) await alerts.getByText('OK', { exact: true }).click();
    },
    /** How loud the alarm's beeps are, from 0 to 1. It listens for longer than their pauses are. */
    loudness: () =>
      readObjects(page, 'GainNode', async (outputs: GainNode[]) => {
        const ears = outputs.map((output) => {
          const ear = new AnalyserNode(output.context, { fftSize: 32_768 });
          output.connect(ear);
          return ear;
        });
        await new Promise((resolve) => setTimeout(resolve, 1_100));
        const peaks = ears.map((ear) => {
          const wave = new Float32Array(ear.fftSize);
          ear.getFloatTimeDomainData(wave);
          return Math.max(...wave);
        });
        for (const [index, output] of outputs.entries()) output.disconnect(ears[index] as AnalyserNode);
        return Math.max(0, ...peaks);
      }),
    /** At a computer that shares cameras, which the app mentions first. */
    async signOut(): Promise<void> {
      await page.locator('.desktop-sidebar-footer .button').click();
      await close('Family members will no longer see these cameras through this computer.');
    },
  };
}
