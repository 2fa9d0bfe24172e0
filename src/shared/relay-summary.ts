// The relay service's state at a glance. Tray, popover and window all take it from here, so that they never disagree.
import { type Translate, tEn } from './i18n';
import type { RelayStatus } from './relay-status';
import { overallLabel } from './status-text';

export type StatusColor = 'grey' | 'green' | 'amber' | 'red';

export const STATUS_HEX: Readonly<Record<StatusColor, string>> = {
  grey: '#8E8E93',
  green: '#34C759',
  amber: '#FF9F0A',
  red: '#FF3B30',
};

/** There is no status while the relay service can't be reached. */
export function trayColor(status?: RelayStatus | null): StatusColor {
  switch (status?.state) {
    case 'sharing':
      return status.power?.warnings?.length ? 'amber' : 'green';
    case 'partial':
    case 'connecting':
      return 'amber';
    case 'error':
      return 'red';
    default:
      return 'grey';
  }
}

/** What the relay service does, in one line. */
export function overallText(status?: RelayStatus | null, t: Translate = tEn): string {
  if (!status) return t('status.overall.notRunning');
  if (status.authError) return t('status.overall.signInAgain');
  const { state, cameras = [] } = status;
  if (state === 'sharing' || state === 'partial') {
    const shared = cameras.filter((camera) => camera.state === 'sharing').length;
    return t(`status.overall.${state}Count`, { shared, total: cameras.length });
  }
  // A newer relay service may know states that this app has no words for.
  return overallLabel(state, t) ?? t('status.overall.error');
}
