// What window and tray host must agree on for a sign-in in the system browser.

/** The end of the address that the identity provider sends the browser back to. */
export const CALLBACK_PATH = '/auth/callback';
/** After this the provider's page has been left alone, and its answer is no longer taken. */
export const SIGN_IN_MAX_AGE_MS = 600_000;
