import type { CodedError } from '../shared/coded-error';

/** The message is for the log; people read the text of `i18nKey` in their language. */
export class SignInError extends Error implements CodedError {
  override name = 'SignInError';
  constructor(
    readonly code: string,
    message: string,
    readonly i18nKey: `errors.${string}`,
  ) {
    super(message);
  }
}
