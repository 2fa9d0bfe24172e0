// What the session's store, its sign-out and its refresh share. It imports none of them, since they form a ring.
import { settleWithin } from '../../shared/settle-within';
import { secureStoragePlugin } from '../platform/secureStoragePlugin';

export const TOKEN_KEYS = ['accessToken', 'refreshToken', 'idToken'] as const;
export type TokenKey = (typeof TOKEN_KEYS)[number];

const LOGOUT_STEP_MAX_MS = 20_000;

const VERIFICATION_CODES = new Set([
  'ERR_JWT_EXPIRED',
  'ERR_JWT_CLAIM_VALIDATION_FAILED',
  'ERR_JWT_INVALID',
  'ERR_JWS_INVALID',
  'ERR_JWS_SIGNATURE_VERIFICATION_FAILED',
  'ERR_JWKS_NO_MATCHING_KEY',
  'ERR_JWKS_MULTIPLE_MATCHING_KEYS',
  'ERR_JOSE_ALG_NOT_ALLOWED',
  'ERR_JOSE_NOT_SUPPORTED',
]);

interface RequestFailure {
  code?: string;
  status?: number;
}

/** Codes that say nothing about the session. */
const OUTAGE_CODES = new Set([
  'token_request_failed', // no reason given, as by a gateway in between
  'invalid_client', // the app itself is switched off, perhaps for minutes only
  'unauthorized_client',
]);
const OAUTH_CODE = /^[a-z_]+$/;

/** The identity provider no longer takes the refresh token; all else may pass. */
export function isRefreshRefusal(error: unknown): boolean {
  const { code = '', status } = (error ?? {}) as RequestFailure;
  if (code === 'invalid_grant') return true;
  return (status === 400 || status === 401) && OAUTH_CODE.test(code) && !OUTAGE_CODES.has(code);
}

/** The token itself is bad, as against keys that cannot be had. */
export const isTokenVerificationFailure = (error: unknown): boolean =>
  VERIFICATION_CODES.has((error as RequestFailure | undefined)?.code ?? '');

/** Null when nothing is stored; undefined when something may be there but can't be read now. */
export async function readStoredToken(key: TokenKey): Promise<string | null | undefined> {
  try {
    return (await secureStoragePlugin.get({ key })).value || null;
  } catch (error) {
    return (error as { code?: string }).code === 'not-found' ? null : undefined;
  }
}

/** Null for a value that is missing, empty or unreadable. */
export const readSecureValue = async (key: TokenKey): Promise<string | null> => (await readStoredToken(key)) ?? null;

/** Answers what to do when a token is still stored in the end. */
export async function clearStoredTokens(): Promise<string | undefined> {
  const removals = await Promise.allSettled(TOKEN_KEYS.map((key) => secureStoragePlugin.remove({ key })));
  const failed = removals.find((removal) => removal.status === 'rejected');
  return (failed?.reason as Error | undefined)?.message;
}

/** One step of the sign-out: neither its failure nor its silence keeps the later ones from running. */
export async function logoutStep(name: string, step: () => unknown, maxMs = LOGOUT_STEP_MAX_MS): Promise<void> {
  const ended = Promise.resolve()
    .then(step)
    .then(() => undefined);
  const fault = await settleWithin(ended, maxMs, 'no end within the time allowed').catch((error: unknown) => error);
  if (fault) console.debug(`Error during logout (${name}):`, fault);
}

export interface LogoutOptions {
  /** The user asked for it, so the end of the streams is no surprise and needs no alarm. */
  byUser?: boolean;
  /** The window stays where it is, for example because another user has signed in. */
  keepPage?: boolean;
  /** Runs when the session is gone, just before the sign-in page shows. */
  beforeNavigate?(): unknown;
}

let performLogout: ((options: LogoutOptions) => Promise<void>) | undefined;
let running: Promise<void> | undefined;

/** The sequence uses stores that can sign out themselves, so it is handed over at start-up. */
export function setLogoutSequence(sequence: typeof performLogout): void {
  performLogout = sequence;
}

/** Everyone who asks while a sign-out runs gets that one. */
export function logoutOnce(options: LogoutOptions = {}): Promise<void> {
  running ??= Promise.resolve()
    .then(() => performLogout?.(options))
    .finally(() => {
      running = undefined;
    });
  return running;
}

/** Settles when no sign-out runs any more. */
export const signOutEnded = async (): Promise<void> => running?.catch(() => {});
