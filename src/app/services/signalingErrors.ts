/** The codes with which the server ends a socket's business, and whether the account's cameras have changed with it. */
const CHANGES_CAMERAS: Record<string, boolean> = {
  'invalid-settings': false,
  forbidden: true,
  'already-registered': false,
  'access-revoked': true,
  'camera-deleted': true,
  'account-deleted': true,
  'viewer-limit': false,
  'premium-required': false,
  'relay-replaced': false,
};

const isKnown = (code: unknown): code is string => typeof code === 'string' && Object.hasOwn(CHANGES_CAMERAS, code);

/** The catalogue key of the text for the user. */
export const signalingErrorKey = (code: unknown): string => `signaling.errors.${isKnown(code) ? code : 'unknown'}`;

/** Whether the list of cameras must be read again. */
export const affectsCameraList = (code: unknown): boolean => isKnown(code) && CHANGES_CAMERAS[code] === true;

/** After these the server disconnects, and the socket comes back by itself. */
export const isIgnoredSignalingError = (code: unknown): boolean => code === 'token-expired' || code === 'server-error';
