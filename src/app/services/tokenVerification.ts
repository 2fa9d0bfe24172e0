import { createRemoteJWKSet, decodeJwt, type JWTPayload, jwtVerify } from 'jose';
import { settleWithin } from '../../shared/settle-within';
import { CLIENT_ID, issuer, oidcDiscoveryUrl } from '../config';
import { describeFailure, httpClient } from './httpClient';
import { serverNow } from './serverClock';
import { isTokenVerificationFailure } from './session';

/** How long the keys may take. A provider that keeps silent must not hold up a start. */
const KEYS_PATIENCE_MS = 3_000;

/** What the window relies on in an access token. */
export interface UserClaims extends JWTPayload {
  azp?: string;
  account?: string;
  userid?: string;
  email?: string;
  name?: string;
  given_name?: string;
  family_name?: string;
  preferred_username?: string;
  username?: string;
}

type KeySet = ReturnType<typeof createRemoteJWKSet>;
let cachedJwks: KeySet | undefined;

/** The identity provider's keys; asked for again after a failure, and kept after that for the page's life. */
export async function fetchJWKS(): Promise<KeySet> {
  if (cachedJwks) return cachedJwks;
  try {
    const { data } = await httpClient.get<{ jwks_uri: string }>(oidcDiscoveryUrl);
    cachedJwks = createRemoteJWKSet(new URL(data.jwks_uri));
    return cachedJwks;
  } catch (error) {
    console.log('Failed to fetch JWKS', describeFailure(error));
    throw new Error('Unable to fetch public keys');
  }
}

/** Fails with a code of the JWT library's when the token is bad, and otherwise when the keys can't be had. */
export async function verifyAccessToken(token: string): Promise<UserClaims> {
  const { payload } = await jwtVerify<UserClaims>(token, await fetchJWKS(), {
    issuer,
    currentDate: new Date(serverNow()),
  });
  if (payload.azp !== CLIENT_ID) {
    throw Object.assign(new Error('Token was issued to another client'), { code: 'ERR_JWT_CLAIM_VALIDATION_FAILED' });
  }
  return payload;
}

/** The claims of a token of ours, unverified. */
export function readStoredClaims(token: string): UserClaims | undefined {
  try {
    const claims = decodeJwt<UserClaims>(token);
    return claims.iss === issuer && claims.azp === CLIENT_ID ? claims : undefined;
  } catch {
    return undefined;
  }
}

/** The claims of an access token, unverified while the keys can't be had. Fails for a bad token. */
export async function readAccessToken(token: string): Promise<UserClaims> {
  try {
    const claims = await settleWithin(verifyAccessToken(token), KEYS_PATIENCE_MS, undefined);
    if (claims) return claims;
    console.log('The keys take too long; the token counts by its claims');
  } catch (error) {
    if (isTokenVerificationFailure(error)) throw error;
    console.log('Token could not be verified (keys unavailable), using its stored claims:', describeFailure(error));
  }
  const claims = readStoredClaims(token);
  if (!claims) throw new Error('The access token was issued to another client');
  return claims;
}

export async function verifyIdToken(token: string): Promise<JWTPayload> {
  return (await jwtVerify(token, await fetchJWKS(), { issuer, audience: CLIENT_ID })).payload;
}
