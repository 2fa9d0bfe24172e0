import type { CodedError } from '../shared/coded-error';
import { type Translate, tEn } from '../shared/i18n';
import { IpcError } from '../shared/ipc-client';

/** The words for what the relay service answers and for what its client runs into. */
const CODE_KEYS = new Map([
  ['invalid', 'errors.invalid'],
  ['unknown-camera', 'errors.unknownCamera'],
  ['unavailable', 'errors.logUnavailable'],
  ['tapo-refused', 'errors.tapoRefused'],
  ['failed', 'errors.relayFailed'],
  ['not-running', 'errors.notRunning'],
  ['connect-failed', 'errors.notRunning'],
  ['disconnected', 'errors.disconnected'],
  ['timeout', 'errors.timeout'],
  ['not-authentic', 'errors.notAuthentic'],
  ['no-key', 'errors.noKey'],
]);

/** What the system says of a file that can't be written, by its own codes. */
const FILE_KEYS = new Map([
  ['ENOSPC', 'errors.diskFull'],
  ['EDQUOT', 'errors.diskFull'],
  ['EACCES', 'errors.fileBlocked'],
  ['EBUSY', 'errors.fileBlocked'],
  ['EPERM', 'errors.fileBlocked'],
]);

function keyOf(error: Partial<CodedError & NodeJS.ErrnoException>): string | undefined {
  if (error.i18nKey) return error.i18nKey;
  // Other errors have codes of their own that may sound alike, such as the secure store's "unavailable".
  if (error instanceof IpcError) return CODE_KEYS.get(error.code);
  return error.syscall?.startsWith('spawn') ? undefined : FILE_KEYS.get(error.code ?? '');
}

/** The error in the user's language, if the dictionary has words for it. */
export function errorText(err: unknown, t: Translate = tEn): string | undefined {
  const error = (err ?? {}) as Partial<CodedError>;
  const key = keyOf(error);
  if (!key) return undefined;
  const text = t(key, error.i18nParams);
  return text === key ? undefined : text;
}

/** All that a page learns of an error: its message may name paths. */
export function pageErrorText(err: unknown, t?: Translate): string {
  const error = (err ?? {}) as Partial<CodedError>;
  return errorText(err, t) || error.publicMessage || String(error.code || 'failed');
}

/** What the tray host's own dialogs say of an error. */
export function dialogErrorText(err: unknown, t: Translate = tEn): string {
  const error = (err ?? {}) as Partial<CodedError>;
  return errorText(err, t) || error.publicMessage || error.message || t('common.didNotWork');
}
