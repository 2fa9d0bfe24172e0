// What the session's store, its sign-out and its refresh share. It imports none of them, since they form a ring.
import type { AxiosInstance } from 'axios';
import { secureStoragePlugin } from '../platform/secureStoragePlugin';

export const TOKEN_KEYS = ['accessToken', 'refreshToken', 'idToken'] as const;
export type TokenKey = (typeof TOKEN_KEYS)[number];

/** The least time between a failed refresh and the next one, after 1, 2, 3, and 4 or more failures. */
export const REFRESH_RETRY_DELAYS_MS = [5_000, 15_000, 30_000, 60_000];
/** The same when the computer is back online or the window is back. */
export const REFRESH_RETRY_SOON_MS = 2_000;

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
  response?: { status?: number };
}

/** The identity provider no longer takes the refresh token; all else may pass. */
export function isRefreshRefusal(error: unknown): boolean {
  const { code, status, response } = (error ?? {}) as RequestFailure;
  const answered = status ?? response?.status;
  return code === 'invalid_grant' || answered === 400 || answered === 401;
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

export async function clearStoredTokens(): Promise<void> {
  await Promise.allSettled(TOKEN_KEYS.map((key) => secureStoragePlugin.remove({ key })));
}

/** One step of the sign-out: neither its failure nor its silence keeps the later ones from running. */
export async function logoutStep(name: string, step: () => unknown, maxMs = LOGOUT_STEP_MAX_MS): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error('No end within the time allowed')), maxMs);
  });
  try {
    await Promise.race([Promise.resolve().then(step), timeout]);
  } catch (error) {
    console.debug(`Error during logout (${name}):`, error);
  } finally {
    clearTimeout(timer);
  }
}

export interface LogoutOptions {
  /** The user asked for it, so the end of the streams is no surprise and needs no alarm. */
  byUser?: boolean;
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

export interface RefreshRetryHooks {
  instance: AxiosInstance;
  request: number;
  onOnline: () => void;
}

let refreshRetryHooks: RefreshRetryHooks | undefined;

/** At most one retry is installed; `install` runs only when there is none. */
export function keepRefreshRetry(install: () => RefreshRetryHooks): RefreshRetryHooks {
  refreshRetryHooks ??= install();
  return refreshRetryHooks;
}

export function removeRefreshRetry(): void {
  if (!refreshRetryHooks) return;
  const { instance, request, onOnline } = refreshRetryHooks;
  globalThis.removeEventListener?.('online', onOnline);
  instance.interceptors.request.eject(request);
  refreshRetryHooks = undefined;
}
