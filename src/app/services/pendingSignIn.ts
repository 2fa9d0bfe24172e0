import { SIGN_IN_MAX_AGE_MS } from '../../shared/sign-in';
import { preferences } from '../platform/preferences';

const KEY = 'oauth_pending';

/** The one sign-in that waits for its answer from the browser. */
export interface PendingSignIn {
  state: string;
  /** The secret behind the request's challenge. */
  verifier: string;
  redirectUri: string;
  returnTo?: string;
  createdAt: number;
}

export const savePendingSignIn = (pending: PendingSignIn): Promise<void> =>
  preferences.set({ key: KEY, value: JSON.stringify(pending) });

export async function readPendingSignIn(): Promise<PendingSignIn | undefined> {
  try {
    return JSON.parse((await preferences.get({ key: KEY })).value ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

export const clearPendingSignIn = (): Promise<void> => preferences.remove({ key: KEY });

export const isExpired = ({ createdAt }: Pick<PendingSignIn, 'createdAt'>, now: number): boolean =>
  now - (createdAt || 0) > SIGN_IN_MAX_AGE_MS;

export async function hasPendingSignIn(now = Date.now()): Promise<boolean> {
  const pending = await readPendingSignIn();
  if (!pending) return false;
  if (pending.state && !isExpired(pending, now)) return true;
  await clearPendingSignIn().catch(() => {}); // its secret is of no use any more
  return false;
}
