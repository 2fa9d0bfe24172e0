/*
 * Turns the status of the relay service into plain data for the tray: a text for the tooltip and a
 * list of menu items that name an action instead of handling a click. Both take warnings and the
 * sleep note from the same helper. No state is kept between calls, and the time and the translator
 * can be passed in. A status of null or undefined is shown as a service that does not run.
 */
import { type Translate, tEn } from '../shared/i18n';
import type { RelayCameraStatus, RelayStatus } from '../shared/relay-status';
import { overallText } from '../shared/relay-summary';
import { cameraLabel, powerTitle, sleepNote } from '../shared/status-text';

export type TrayAction =
  | 'open'
  | 'relaySettings'
  | 'pause'
  | 'resume'
  | 'signOut'
  | 'signIn'
  | 'installService'
  | 'toggleDarkScreenMode'
  | 'toggleLoginItem'
  | 'quit';

/**
 * Information lines have enabled set to false and no action; items that can be chosen leave
 * enabled out.
 */
export type TrayMenuItem =
  { type: 'separator' } | { type?: 'checkbox'; label: string; enabled?: false; checked?: boolean; action?: TrayAction };

export interface MenuOptions {
  openAtLogin?: boolean;
  /** Whether this installation can open at login at all. */
  loginItem?: boolean;
  /**
   * Matters while there is no status: false then brings the item that installs the service. Left
   * out, it counts as true.
   */
  serviceInstalled?: boolean;
  darkScreenMode?: boolean;
  now?: number;
  t?: Translate;
}

export function cameraLine({ name, state, viewers }: RelayCameraStatus, t: Translate = tEn): string {
  const status = cameraLabel(state, t);
  // No viewers and 0 viewers both take the plain line, so a count of 0 is not shown.
  return viewers
    ? t('tray.cameraLineViewers', { name, status, count: viewers })
    : t('tray.cameraLine', { name, status });
}

/** What may keep the computer from sharing: the warnings' titles, and the note of the last sleep. */
function powerLines(status: RelayStatus | null | undefined, now: number, t: Translate) {
  // Becomes a list of one line or none, so that spreading it leaves no blank line behind.
  const note = sleepNote(status?.power?.lastSleep, now, t);
  return {
    warnings: (status?.power?.warnings ?? []).map(({ code }) => powerTitle(code, t)),
    sleep: note ? [note] : [],
  };
}

export function tooltip(status?: RelayStatus | null, now: number = Date.now(), t: Translate = tEn): string {
  const { warnings, sleep } = powerLines(status, now, t);
  return ['Radadaz Ozoraro', overallText(status, t), ...warnings, ...sleep].join('\n');
}

export function menuItems(status?: RelayStatus | null, options: MenuOptions = {}): TrayMenuItem[] {
  const { openAtLogin = false, loginItem = true, darkScreenMode = true, now = Date.now(), t = tEn } = options;
  const { warnings, sleep } = powerLines(status, now, t);
  const information = [
    overallText(status, t),
    ...(status?.cameras ?? []).map((camera) => `  ${cameraLine(camera, t)}`),
    ...warnings.map((title) => `⚠ ${title}`),
    ...sleep,
  ];
  // An expired sign-in does not count against this: a status of "sharing" with an authError gets
  // the quit text about shared cameras, although sharingItems offers to sign in.
  const keepsSharing = status && !status.paused && status.state !== 'signed-out';
  const loginItems: TrayMenuItem[] = [
    { label: t('tray.startAtLogin'), type: 'checkbox', checked: openAtLogin, action: 'toggleLoginItem' },
  ];
  return [
    ...information.map((label) => ({ label, enabled: false as const })),
    { type: 'separator' },
    { label: t('tray.openApp'), action: 'open' },
    { label: t('tray.cameraSharingSettings'), action: 'relaySettings' },
    ...sharingItems(status, options.serviceInstalled ?? true, t),
    { type: 'separator' },
    { label: t('tray.darkScreenMode'), type: 'checkbox', checked: darkScreenMode, action: 'toggleDarkScreenMode' },
    ...(loginItem ? loginItems : []),
    { label: t(keepsSharing ? 'tray.quitKeepShared' : 'tray.quit'), action: 'quit' },
  ];
}

function sharingItems(status: RelayStatus | null | undefined, serviceInstalled: boolean, t: Translate): TrayMenuItem[] {
  // The order of the checks decides. An authError comes before paused, so a paused service with an
  // expired sign-in offers to sign in and not to resume.
  if (!status) return serviceInstalled ? [] : [{ label: t('tray.installService'), action: 'installService' }];
  if (status.state === 'signed-out' || status.authError) return [{ label: t('tray.signIn'), action: 'signIn' }];
  return [
    status.paused
      ? { label: t('common.resumeSharing'), action: 'resume' }
      : { label: t('common.pauseSharing'), action: 'pause' },
    { label: t('common.stopSharingSignOut'), action: 'signOut' },
  ];
}
