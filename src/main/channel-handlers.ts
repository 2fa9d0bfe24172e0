// What the main process does for a page that may ask for it.
import { type CodedError, invalidRequest } from '../shared/coded-error';
import { STORE_PRODUCT } from '../shared/endpoints';
import { isPlainObject } from '../shared/plain-object';
import type { RelayMethod } from '../shared/relay-status';
import type { Handlers } from './channels';
import type { DesktopController } from './controller';

/** Not among them: `signIn`, whose tokens no page sees, and `restartForUpdate`. */
export const WINDOW_RELAY_METHODS: readonly RelayMethod[] = [
  'pause',
  'resume',
  'refresh',
  'setCameraLogin',
  'forgetCameraLogin',
  'setTapoPassword',
  'forgetTapoPassword',
  'setCameraEnabled',
  'setKeepAwake',
  'powerCheck',
  'signOut',
  'setDebugLogging',
  'readLogs',
  'discoverCameras',
  'checkCamera',
  'cameraDetails',
  'discardCameraSetup',
  'adoptCameraLogin',
  'cameraDeleted',
];

/** In characters; an identity provider's tokens have a few thousand. */
const LONGEST_SECRET = 65_536;

/** The app's page in the Store app, and on the Store's web site. */
export const MICROSOFT_STORE_APP_URL = `ms-windows-store://pdp/?ProductId=${STORE_PRODUCT}`;
export const MICROSOFT_STORE_WEB_URL = `https://apps.microsoft.com/detail/${STORE_PRODUCT}`;

export function ipcHandlers(controller: DesktopController): Handlers {
  const { desktopShell, secureStore, windowSignIn, displayPower, relay, keptWatch } = controller;

  async function openWebPage(address: unknown): Promise<void> {
    const text = String(address);
    const url = URL.canParse(text) ? new URL(text) : undefined;
    if (url?.protocol !== 'https:') throw new Error('Only https links open outside');
    await desktopShell.openExternal(url.href);
  }

  /** The file appears with the service's first line. */
  async function showLogs(): Promise<true> {
    const { logFile, logDir } = controller;
    if (desktopShell.fs.existsSync(logFile)) {
      desktopShell.showItemInFolder(logFile);
      return true;
    }
    const failure = await desktopShell.openPath(logDir);
    if (failure) throw new Error(`No log location: ${failure}`);
    return true;
  }

  return {
    'oauth:prepare': () => windowSignIn.prepare(),
    'oauth:open': (url) => windowSignIn.open(String(url)),
    'oauth:cancel': () => windowSignIn.cancel(),

    'secure:get': (key) => {
      try {
        return { value: secureStore.get(String(key)) };
      } catch (error) {
        if ((error as CodedError).code === 'not-found') return { value: null, missing: true };
        throw error;
      }
    },
    'secure:set': (key, value) => {
      if (typeof key !== 'string' || typeof value !== 'string' || value.length > LONGEST_SECRET) {
        throw invalidRequest('Not a token');
      }
      secureStore.set(key, value);
    },
    'secure:remove': (key) => secureStore.remove(String(key)),
    'secure:keys': () => secureStore.keys(),
    'secure:clear': () => secureStore.clear(),

    'relay:status': () => controller.status,
    'relay:call': (method, params) => {
      const wanted = WINDOW_RELAY_METHODS.find((name) => name === String(method));
      if (!wanted) throw new Error('Not a relay method for pages');
      if (params && !isPlainObject(params)) throw invalidRequest('Not the parameters of a relay method');
      return relay.call<string>(wanted, params || {});
    },
    'relay:signIn': (params) => {
      const hint = (params as { loginHint?: unknown } | null | undefined)?.loginHint;
      return controller.signInRelay(hint ? String(hint) : undefined);
    },
    'relay:install': () => controller.installService(),
    'relay:uninstall': () => controller.uninstallService(),

    'app:info': () => ({
      version: controller.version,
      platform: controller.platform,
      serviceInstalled: controller.serviceInstalled(),
      openAtLogin: Boolean(controller.loginItemSettings().openAtLogin),
      loginItem: controller.loginItemSupported,
      microsoftStore: controller.microsoftStore,
      language: controller.i18n.locale,
      dir: controller.i18n.dir,
    }),
    'app:isFullScreen': () => controller.window?.isFullScreen() ?? false,
    'app:isAttended': () => controller.attention?.check() ?? true,
    'app:idleSeconds': () => controller.attention?.idleSeconds() ?? 0,
    'app:openExternal': openWebPage,
    'app:openUpdate': (url) => {
      if (!controller.microsoftStore) return openWebPage(url);
      return desktopShell
        .openExternal(MICROSOFT_STORE_APP_URL)
        .catch(() => desktopShell.openExternal(MICROSOFT_STORE_WEB_URL));
    },
    'app:openMain': (route) => {
      controller.popover?.hide();
      controller.showWindow(typeof route === 'string' && route.startsWith('/') ? route : undefined);
    },
    'app:setOpenAtLogin': (enabled) => {
      if (!controller.loginItemSupported) return false;
      controller.setOpenAtLogin(Boolean(enabled));
      controller.refreshTray();
      return Boolean(controller.loginItemSettings().openAtLogin); // the system may not have taken it
    },
    'app:setLanguage': (language) => controller.setLanguage(String(language)),
    'app:showLogs': showLogs,
    'app:quit': () => {
      controller.quit();
      return true;
    },
    'app:windowReady': () => controller.onWindowReady(),
    'app:sessionsEnded': () => {
      controller.onSessionsEnded();
      return true;
    },

    'watch:keep': (cameras) => void keptWatch.keep(cameras),
    'watch:kept': () => keptWatch.cameras,

    'display:sleep': async () => (await displayPower?.sleep()) ?? { off: false },
    'display:wake': async () => (await displayPower?.wake()) ?? { on: false },
    'display:release': () => {
      displayPower?.release();
      return true;
    },
    'display:darkScreenMode': () => ({ enabled: controller.darkScreenMode() }),

    'popover:fit': (height) => controller.fitPopover(height),
    'popover:hide': () => controller.popover?.hide(),
  };
}
