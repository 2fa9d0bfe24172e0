/** An error whose `code` the edge turns into words for people. */
export interface CodedError extends Error {
  code?: string;
  /** A key of the desktop dictionary that says it better than the code does. */
  i18nKey?: string;
  /** The values that the text of `i18nKey` names. */
  i18nParams?: Record<string, string | number>;
  /** A text that may be shown as it is. */
  publicMessage?: string;
}

/** For what no page of this app would ask for. */
export const invalidRequest = (message: string): CodedError =>
  Object.assign(new Error(message), { code: 'invalid', i18nKey: 'errors.invalid' });
