// What the user learns when a network blocks the direct connection and the service's relay can't be used.
import { windowI18n } from '../../i18n';
import { openDialog } from '../../kit/dialogs';
import type { Subscription } from '../../services/accountApi';
import { isPlanActive } from '../../services/plan';
import type { PeerError } from './peer';
import { formatQuotaResetDate, formatRelayTime, isRelayQuotaExhausted, type RelayQuota } from './turnQuota';

/** The failures that mean that no path was found. */
export const NO_RELAY_ERROR_CODES: readonly string[] = ['ERR_ICE_CONNECTION_FAILURE', 'ERR_CONNECTION_FAILURE'];

/** A connection that had worked was not blocked; it was lost. */
export const isNoRelayFailure = (
  error: Partial<Pick<PeerError, 'code' | 'wasConnected'>>,
  hadCredentials: boolean,
): boolean => !hadCredentials && !error.wasConnected && NO_RELAY_ERROR_CODES.includes(error.code ?? '');

interface PlanSource {
  readonly subscription: Subscription | null;
  getUserSubscription(token: string): Promise<Subscription | null>;
}

/** Nothing when the plan can't be told. */
export async function lookUpPremium(store: PlanSource, token: string | null | undefined): Promise<boolean | undefined> {
  const plan = store.subscription ?? (token ? await store.getUserSubscription(token).catch(() => null) : null);
  return plan ? isPlanActive(plan) : undefined;
}

export function noRelayText(
  premium: boolean | undefined,
  quota: RelayQuota | undefined,
  translate: (key: string, values?: Record<string, unknown>) => string = (key, values) =>
    windowI18n.global.t(key, values ?? {}),
  locale: string = windowI18n.global.locale.value,
): string {
  if (premium) return translate('noRelay.textPremium');
  if (!isRelayQuotaExhausted(quota)) return translate('noRelay.text');
  return translate('relayQuota.exhaustedText', {
    limit: formatRelayTime(quota?.limitSeconds, translate),
    date: formatQuotaResetDate(quota?.resetsAt, locale),
  });
}

type CloseListener = (byUser?: boolean) => void;

/** Who waits for the end of the notice that is open. */
let waiting: CloseListener[] | undefined;

/** Answers false when nothing was shown, because a notice is open already. Its end counts for all who wanted one. */
export function showNoRelayNotice({
  premium,
  quota,
  onClosed = () => {},
  open = openDialog,
}: {
  premium?: boolean;
  quota?: RelayQuota;
  onClosed?: CloseListener;
  open?(dialog: { title: string; text: string; onClosed: CloseListener }): unknown;
} = {}): boolean {
  if (waiting) {
    waiting.push(onClosed);
    return false;
  }
  const listeners = [onClosed];
  const dialog = open({
    title: windowI18n.global.t('noRelay.title'),
    text: noRelayText(premium, quota),
    onClosed: (byUser) => {
      waiting = undefined;
      for (const listener of listeners) listener(byUser);
    },
  });
  waiting = dialog ? listeners : undefined;
  return Boolean(dialog);
}
