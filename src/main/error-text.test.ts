import { expect, it } from 'vitest';
import { createTranslator } from '../shared/i18n';
import { IpcError } from '../shared/ipc-client';
import { dialogErrorText, errorText, pageErrorText } from './error-text';

const coded = (fields: object) => Object.assign(new Error('no /home/ann'), fields);

it.each([
  {
    title: 'an error of the relay client',
    error: new IpcError('connect-failed', 'no /home/ann'),
    page: 'The relay service is not running',
    dialog: 'The relay service is not running',
  },
  {
    title: 'a key that says it better than the code',
    error: Object.assign(new IpcError('timeout', ''), { i18nKey: 'errors.signInExpired' }),
    page: 'The sign-in took too long',
    dialog: 'The sign-in took too long',
  },
  {
    title: 'a code of the relay service at another error',
    error: coded({ code: 'unavailable' }),
    page: 'unavailable',
    dialog: 'no /home/ann',
  },
  { title: 'a system error', error: coded({ code: 'ENOENT' }), page: 'ENOENT', dialog: 'no /home/ann' },
  {
    title: 'a key without a text',
    error: coded({ i18nKey: 'errors.noSuchKey', publicMessage: 'Try later' }),
    page: 'Try later',
    dialog: 'Try later',
  },
  { title: 'an error without anything', error: new Error(), page: 'failed', dialog: 'That did not work' },
  { title: 'no error', error: undefined, page: 'failed', dialog: 'That did not work' },
])('words for $title', ({ error, page, dialog }) => {
  expect(pageErrorText(error)).toBe(page);
  expect(dialogErrorText(error)).toBe(dialog);
});

it("speaks the user's language", () => {
  const spanish = createTranslator({ locale: 'es' });
  const text = errorText(new IpcError('timeout', ''), spanish.t);
  expect(text).toBe(spanish.t('errors.timeout'));
  expect(text).not.toBe(errorText(new IpcError('timeout', '')));
});
