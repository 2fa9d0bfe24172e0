import { isAxiosError, isCancel } from 'axios';
import type { Dialog } from 'framework7/types';
import { windowI18n } from '../i18n';
import { openDialog } from './dialogs';

/** Whether the service can't be reached or fails by itself, as against a request that it refuses. */
export function isServerOrNetworkError(error: unknown): boolean {
  const { code, response, status } = (error ?? {}) as {
    code?: string;
    response?: { status?: unknown };
    status?: unknown;
  };
  if (!error || isCancel(error) || code === 'ERR_CANCELED') return false;
  if (isAxiosError(error) && !response) return true;
  const answered = response ? response.status : status;
  return typeof answered === 'number' && answered >= 500 && answered <= 599;
}

let opened: Dialog.Dialog | undefined;

/** Says that the service can't be reached; false when that is on the screen already, or the kit isn't there. */
export function showApiErrorDialog(open = openDialog): boolean {
  if (opened) return false;
  const { t } = windowI18n.global;
  opened = open({
    title: t('apiError.title'),
    text: t('apiError.text'),
    onClosed: () => {
      opened = undefined;
    },
  });
  return Boolean(opened);
}

/** False when the caller has to tell of the failure itself. */
export const showApiErrorIfUnreachable = (error: unknown, open = openDialog): boolean =>
  isServerOrNetworkError(error) && showApiErrorDialog(open);
