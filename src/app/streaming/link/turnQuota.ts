import { dateStyle } from '../../../shared/i18n/date-style';
import { callApi } from '../../services/accountApi';

/** How long the service's relay may still be used this month. */
export interface RelayQuota {
  unlimited?: boolean;
  limitSeconds?: number;
  usedSeconds?: number;
  exhausted?: boolean;
  resetsAt?: string;
}
type Translate = (key: string, values?: Record<string, unknown>) => string;

export const fetchRelayQuota = (token: string): Promise<RelayQuota> =>
  callApi<RelayQuota>('GET', '/user/relay-quota', { token });

const hasLimit = (quota: RelayQuota): boolean => Number(quota.limitSeconds) > 0;

/** Whether there is an allowance worth showing. */
export const hasRelayQuota = (quota: RelayQuota | null | undefined): quota is RelayQuota =>
  Boolean(quota) && typeof quota === 'object' && (quota?.unlimited === true || hasLimit(quota as RelayQuota));

export const isRelayQuotaExhausted = (quota: RelayQuota | null | undefined): boolean =>
  quota?.exhausted === true && quota.unlimited !== true && hasLimit(quota);

export function formatRelayTime(seconds: unknown, translate: Translate): string {
  const total = Math.floor(Math.max(0, Number(seconds) || 0) / 60);
  const hours = Math.floor(total / 60);
  const minutes = total % 60;
  if (hours === 0) return translate('relayQuota.minutes', { minutes });
  return minutes === 0
    ? translate('relayQuota.hours', { hours })
    : translate('relayQuota.hoursMinutes', { hours, minutes });
}

/** The month and the day, the same everywhere on earth; empty for a date that is none. */
export function formatQuotaResetDate(date: string | undefined, locale: string): string {
  const time = new Date(date ?? Number.NaN);
  if (Number.isNaN(time.getTime())) return '';
  const tag = { '': 'en-US', en: 'en-US', es: 'es-ES' }[locale] ?? locale;
  return time.toLocaleDateString(...dateStyle(tag, { month: 'long', day: 'numeric', timeZone: 'UTC' }));
}

export const relayQuotaUsageText = (quota: RelayQuota, translate: Translate): string =>
  quota.unlimited
    ? translate('relayQuota.unlimited')
    : translate('relayQuota.usage', {
        used: formatRelayTime(quota.usedSeconds, translate),
        limit: formatRelayTime(quota.limitSeconds, translate),
      });
