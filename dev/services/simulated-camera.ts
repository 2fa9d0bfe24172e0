// A camera that really streams, from a page in headless Chromium.

import { createRequire } from 'node:module';
import { type Browser, chromium } from 'playwright-core';
import { COSTLY_FEATURES, findChromium } from '../../scripts/setup.mjs';
import { ANN, CRIB, type Family } from './family';
import { runCamera, type ViewerEvent } from './simulated-camera-page';
import { createDevice } from './simulated-device';

/** Ready-made, so that the page needs no build. */
const SCRIPTS = ['socket.io-client/dist/socket.io.js', 'simple-peer/simplepeer.min.js'];
/** Nobody serves it; the signaling server accepts pages of this origin. */
const PAGE = 'http://localhost/camera';

export interface SimulatedCameraOptions {
  services: { addresses: { apiBase: string }; state: Family; issueToken(): Promise<string> };
  /** The id in the account, which also says whether it is a phone; the family's Wi-Fi camera unless given. */
  camera?: string;
  /** One that several cameras share; it stays open. */
  browser?: Browser;
}

export type SimulatedCamera = Awaited<ReturnType<typeof startSimulatedCamera>>;

function launch(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('No Chromium was found. Install it or set CHROMIUM_PATH.');
  return chromium.launch({
    executablePath,
    args: [
      '--autoplay-policy=no-user-gesture-required',
      '--allow-loopback-in-peer-connection',
      `--disable-features=${COSTLY_FEATURES}`,
    ],
    // Whoever started the camera closes it.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  });
}

async function openPage(shared?: Browser) {
  const browser = shared ?? (await launch());
  try {
    // With the first permission, connections use the real address in place of a name that not every network resolves;
    // with the second, the page reaches the signaling server on this machine.
    const page = await browser.newPage({ permissions: ['microphone', 'local-network-access'] });
    return { page, close: () => (shared ? page : browser).close() };
  } catch (error) {
    if (!shared) await browser.close();
    throw error;
  }
}

export async function startSimulatedCamera({ services, camera = CRIB, browser }: SimulatedCameraOptions) {
  const { addresses, state } = services;
  const [owner, found] = [state.users.get(ANN), state.cameras.get(camera)];
  if (!owner || !found) throw new Error(`No camera is called '${camera}'.`);

  const { page, close } = await openPage(browser);
  try {
    page.on('pageerror', (error) => console.error(`Simulated camera ${found.name}:`, error));
    await page.route(PAGE, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
    await page.goto(PAGE);
    const { resolve } = createRequire(import.meta.url);
    for (const script of SCRIPTS) await page.addScriptTag({ path: resolve(script) });

    await page.exposeFunction('issueToken', () => services.issueToken());
    await page.exposeFunction('report', (event: ViewerEvent) => device.hear(event));
    const film = await page.evaluateHandle(runCamera, {
      url: addresses.apiBase.replace('http', 'ws'),
      record: state.cameraRecord(owner, found),
    });
    const device = createDevice({
      camera,
      isPhone: !found.ip,
      send(message, viewer) {
        const sent = film.evaluate((running, [text, to]) => running.send(text, to), [
          JSON.stringify(message),
          viewer,
        ] as const);
        sent.catch(() => {}); // the camera was switched off meanwhile
      },
    });

    return {
      ...device,
      /** Stops the picture, while the connections stay. */
      freeze: (on: boolean) => film.evaluate((running, frozen) => running.freeze(frozen), on),
      /** Films so many frames a second. */
      setRate: (frames: number) => film.evaluate((running, rate) => running.setRate(rate), frames),
      /** Loses its socket; it comes back by itself. */
      drop: () => film.evaluate((running) => running.loseSocket()),
      /** Ends at once and without a word to anybody, as in a power cut. */
      async kill(): Promise<void> {
        device.stop();
        const gone = new Promise((settle) => page.once('crash', settle));
        const session = await page.context().newCDPSession(page);
        session.send('Page.crash').catch(() => {}); // nobody is left to answer
        await gone;
        await close();
      },
      async close(): Promise<void> {
        device.stop();
        await close();
      },
    };
  } catch (error) {
    await close();
    throw error;
  }
}
