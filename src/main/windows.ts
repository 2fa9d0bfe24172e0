import type * as Electron from 'electron';
import { RENDERER_ORIGIN } from '../shared/config';
import type { Logger } from '../shared/log';
import { errorReason } from './error-reason';
import { applyContentMinimum, mainWindowSize, popoverWindowOptions } from './geometry';
import { isAppUrl } from './renderer-protocol';

export interface WindowOptions {
  BrowserWindow: typeof Electron.BrowserWindow;
  screen: Pick<Electron.Screen, 'getPrimaryDisplay'>;
  /** The script that runs ahead of both pages. */
  preload: string;
  openExternal: (url: string) => Promise<void>;
  log: Pick<Logger, 'warn'>;
}

/** Makes the app's two windows; neither is shown yet. */
export function windowFactories({ BrowserWindow, screen, preload, openExternal, log }: WindowOptions) {
  const webPreferences: Electron.WebPreferences = {
    preload,
    contextIsolation: true,
    sandbox: true,
    nodeIntegration: false,
    webSecurity: true,
    spellcheck: false,
  };

  /** Without waiting: a page that fails to load leaves its window open and empty. */
  function load(window: Electron.BrowserWindow, path: string, name: string): void {
    window.loadURL(RENDERER_ORIGIN + path).catch((error: Error) => {
      log.warn(`the ${name} did not load`, { error: error.message });
    });
  }

  /** Keeps the window on the app's own pages; links to the web open in the system's browser. */
  function lockDown({ webContents }: Electron.BrowserWindow): void {
    webContents.on('will-navigate', (event, url) => {
      if (!isAppUrl(url)) event.preventDefault();
    });
    webContents.setWindowOpenHandler(({ url }) => {
      if (/^https:\/\//i.test(url)) {
        openExternal(url).catch((error) => log.warn(`A link did not open: ${errorReason(error)}`));
      }
      return { action: 'deny' };
    });
  }

  return {
    createMainWindow(): Electron.BrowserWindow {
      const workArea = screen.getPrimaryDisplay()?.workAreaSize;
      const size = mainWindowSize(workArea);
      const window = new BrowserWindow({
        ...size,
        show: false,
        title: 'Dormelo',
        backgroundColor: '#2E063D',
        // Streams and their alarm go on while the window is hidden.
        webPreferences: { ...webPreferences, backgroundThrottling: false },
      });
      applyContentMinimum(window, size, workArea);
      lockDown(window);
      load(window, '/', 'window');
      return window;
    },

    createPopoverWindow(): Electron.BrowserWindow {
      const window = new BrowserWindow(popoverWindowOptions(webPreferences));
      lockDown(window);
      load(window, '/popover.html', 'popover');
      return window;
    },
  };
}

/** What the app's own pages may use. The shell checks some of it, requests some, and does both for most. */
const GRANTED: readonly string[] = [
  'media',
  'notifications', // a lost stream shows one
  'clipboard-sanitized-write',
  'fullscreen',
  'automatic-fullscreen', // a room that gets dark, without a click
  // Cameras stream directly within the home.
  'local-network',
  'local-network-access',
  'loopback-network',
];

export function guardPermissions(
  session: Pick<Electron.Session, 'setPermissionCheckHandler' | 'setPermissionRequestHandler'>,
): void {
  session.setPermissionRequestHandler((_page, permission, answer, { requestingUrl }) =>
    answer(GRANTED.includes(permission) && isAppUrl(requestingUrl)),
  );
  session.setPermissionCheckHandler(
    (_page, permission, requestingOrigin) => GRANTED.includes(permission) && isAppUrl(requestingOrigin),
  );
}
