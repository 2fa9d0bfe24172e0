import type { CodedError } from '../shared/coded-error';

/** The message is for the log; people read the text of `i18nKey` in their language. */
export class SignInError extends Error implements CodedError {
  override name = 'SignInError';
  readonly code: string;
  readonly i18nKey: `errors.${string}`;
  constructor(code: string, message: string, i18nKey: `errors.${string}`) {
    super(message);
    this.code = code;
    this.i18nKey = i18nKey;
  }
}
