// The one gate between the pages and the main process.
import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron';
import type { Channel, Channels } from '../shared/bridge';
import type { Translate } from '../shared/i18n';
import { pageErrorText } from './error-text';
import { isAppUrl } from './renderer-protocol';

/** Who may use each channel. */
const USERS: Readonly<Record<Channel, 'any page' | 'main window' | 'popover'>> = {
  'oauth:prepare': 'any page',
  'oauth:open': 'any page',
  'oauth:cancel': 'any page',
  'secure:get': 'any page',
  'secure:set': 'any page',
  'secure:remove': 'any page',
  'secure:keys': 'any page',
  'secure:clear': 'any page',
  'relay:status': 'any page',
  'relay:call': 'any page',
  'relay:signIn': 'any page',
  'relay:install': 'any page',
  'relay:uninstall': 'any page',
  'app:info': 'any page',
  'app:isFullScreen': 'any page',
  'app:isAttended': 'any page',
  'app:idleSeconds': 'any page',
  'app:openExternal': 'any page',
  'app:openUpdate': 'any page',
  'app:openMain': 'any page',
  'app:setOpenAtLogin': 'any page',
  'app:setLanguage': 'main window',
  'app:showLogs': 'any page',
  'app:quit': 'any page',
  'app:windowReady': 'main window',
  'app:sessionsEnded': 'main window',
  'display:sleep': 'main window',
  'display:wake': 'main window',
  'display:release': 'main window',
  'display:darkScreenMode': 'main window',
  'popover:fit': 'popover',
};

export const CHANNELS = Object.keys(USERS) as readonly Channel[];
export const MAIN_WINDOW_ONLY = CHANNELS.filter((channel) => USERS[channel] === 'main window');
export const POPOVER_ONLY = CHANNELS.filter((channel) => USERS[channel] === 'popover');

/** A page can send anything in the place of each argument. */
type Unchecked<Values extends unknown[]> = { [Index in keyof Values]?: unknown };
type Handler<Name extends Channel> = (
  ...values: Unchecked<Parameters<Channels[Name]>>
) => ReturnType<Channels[Name]> | Promise<ReturnType<Channels[Name]>>;
export type Handlers = { readonly [Name in Channel]: Handler<Name> };

type Sender = Pick<IpcMainInvokeEvent, 'sender' | 'senderFrame'>;

export interface GateOptions {
  ipcMain: Pick<IpcMain, 'handle'>;
  handlers: Handlers;
  /** The page of the current main window, if there is one. */
  getMainPage: () => WebContents | undefined;
  getPopoverPage: () => WebContents | undefined;
  t: Translate;
}

/** Whether the request comes from a page of the app, and not from a foreign frame inside it. */
export const fromOurPage = ({ senderFrame }: Pick<Sender, 'senderFrame'>): boolean => isAppUrl(senderFrame?.url);

export function registerChannels({ ipcMain, handlers, getMainPage, getPopoverPage, t }: GateOptions): void {
  const mayUse = (channel: Channel, event: Sender): boolean => {
    if (!fromOurPage(event)) return false;
    if (USERS[channel] === 'main window') return event.sender === getMainPage();
    if (USERS[channel] === 'popover') return event.sender === getPopoverPage();
    return true;
  };
  for (const channel of CHANNELS) {
    const handler = handlers[channel] as (...values: unknown[]) => unknown;
    ipcMain.handle(channel, async (event, ...values) => {
      if (!mayUse(channel, event)) throw new Error('Not allowed');
      try {
        return await handler(...values);
      } catch (error) {
        throw new Error(pageErrorText(error, t)); // nothing else of it reaches the page
      }
    });
  }
}
