// Runs ahead of both pages, in their sandbox: all that they ever get of the main process.
import { contextBridge, ipcRenderer } from 'electron';
import type { Channel, Channels, DesktopBridge, Listener, Message, Messages, Operation } from '../shared/bridge';

const operation =
  <Name extends Channel>(channel: Name): Operation<Name> =>
  async (...args: Parameters<Channels[Name]>) => {
    try {
      return await ipcRenderer.invoke(channel, ...args);
    } catch (error) {
      // Pages show the text to people, and the shell puts words of its own before it.
      throw new Error((error as Error).message.replace(`Error invoking remote method '${channel}': Error: `, ''));
    }
  };

const listener =
  <Name extends Message>(message: Name): Listener<Name> =>
  (callback) => {
    const handler = (_event: unknown, payload: Messages[Name]) => callback(payload);
    ipcRenderer.on(message, handler);
    return () => {
      ipcRenderer.off(message, handler);
    };
  };

const bridge: DesktopBridge = {
  platform: 'desktop',
  oauth: {
    prepareRedirect: operation('oauth:prepare'),
    open: operation('oauth:open'),
    cancel: operation('oauth:cancel'),
  },
  secureStorage: {
    get: operation('secure:get'),
    set: operation('secure:set'),
    remove: operation('secure:remove'),
    keys: operation('secure:keys'),
    clear: operation('secure:clear'),
  },
  relay: {
    status: operation('relay:status'),
    call: operation('relay:call'),
    signIn: operation('relay:signIn'),
    installService: operation('relay:install'),
    uninstallService: operation('relay:uninstall'),
    onStatus: listener('relay:status'),
  },
  info: operation('app:info'),
  fitPopover: operation('popover:fit'),
  openMain: operation('app:openMain'),
  showLogs: operation('app:showLogs'),
  quit: operation('app:quit'),
  windowReady: operation('app:windowReady'),
  sessionsEnded: operation('app:sessionsEnded'),
  isFullScreen: operation('app:isFullScreen'),
  isAttended: operation('app:isAttended'),
  idleSeconds: operation('app:idleSeconds'),
  display: {
    sleep: operation('display:sleep'),
    wake: operation('display:wake'),
    release: operation('display:release'),
    darkScreenMode: operation('display:darkScreenMode'),
    onDarkScreenMode: listener('display:dark-screen-mode'),
  },
  setLanguage: operation('app:setLanguage'),
  onLanguage: listener('app:language'),
  setOpenAtLogin: operation('app:setOpenAtLogin'),
  openExternal: operation('app:openExternal'),
  openUpdate: operation('app:openUpdate'),
  onAppUrlOpen: listener('app:url-open'),
  onAppState: listener('app:state'),
  onNavigate: listener('app:navigate'),
  onEndSessions: listener('app:end-sessions'),
  onFullScreen: listener('app:fullscreen'),
  onAttention: listener('app:attention'),
  onShown: listener('app:shown'),
};
contextBridge.exposeInMainWorld('dormeloDesktop', bridge);
