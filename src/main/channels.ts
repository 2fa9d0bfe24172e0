// The one gate between the pages and the main process.
import type { IpcMain, IpcMainInvokeEvent, WebContents } from 'electron';
import { BRIDGE, type Channel, type Channels, type Question } from '../shared/bridge';
import type { Translate } from '../shared/i18n';
import { pageErrorText } from './error-text';
import { isAppUrl } from './renderer-protocol';

const questionsOf = (table: object): Question<Channel>[] =>
  Object.values(table).flatMap((entry) => {
    if ('channel' in entry) return [entry];
    return 'message' in entry ? [] : questionsOf(entry);
  });
const QUESTIONS = questionsOf(BRIDGE);
const channelsOf = (user: Question['user']) =>
  QUESTIONS.filter((question) => question.user === user).map(({ channel }) => channel);

export const CHANNELS: readonly Channel[] = QUESTIONS.map(({ channel }) => channel);
export const MAIN_WINDOW_ONLY = channelsOf('main window');
export const POPOVER_ONLY = channelsOf('popover');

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
  const mayUse = (user: Question['user'], event: Sender): boolean => {
    if (!fromOurPage(event)) return false;
    if (user === 'main window') return event.sender === getMainPage();
    if (user === 'popover') return event.sender === getPopoverPage();
    return true;
  };
  for (const { channel, user } of QUESTIONS) {
    const handler = handlers[channel] as (...values: unknown[]) => unknown;
    ipcMain.handle(channel, async (event, ...values) => {
      if (!mayUse(user, event)) throw new Error('Not allowed');
      try {
        return await handler(...values);
      } catch (error) {
        throw new Error(pageErrorText(error, t)); // nothing else of it reaches the page
      }
    });
  }
}
