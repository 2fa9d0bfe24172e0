import { windowI18n } from '../i18n';
import { isServerOrNetworkError } from '../kit/apiError';
import { serverMessage } from '../services/httpClient';

/** A failed request for people: what happened, and what the server says about it or else what may help. */
export function failureText(error: unknown, reason = serverMessage(error)): string {
  const advice = isServerOrNetworkError(error) ? windowI18n.global.t('apiError.text') : '';
  return [(error as Error).message, reason || advice].filter(Boolean).join('<br/>');
}
