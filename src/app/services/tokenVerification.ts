import { createRemoteJWKSet, decodeJwt, type JWTPayload, jwtVerify } from 'jose';
import { CLIENT_ID, issuer, oidcDiscoveryUrl } from '../config';
import { describeFailure, httpClient } from './httpClient';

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
  const { payload } = await jwtVerify<UserClaims>(token, await fetchJWKS(), { issuer });
  if (payload.azp !== CLIENT_ID) {
    throw Object.assign(new Error('Token was issued to another client'), { code: 'ERR_JWT_CLAIM_VALIDATION_FAILED' });
  }
  return payload;
}

/** The claims of a token of ours, unverified, for the time in which the keys can't be had. */
export function readStoredClaims(token: string): UserClaims | undefined {
  try {
    const claims = decodeJwt<UserClaims>(token);
    return claims.iss === issuer && claims.azp === CLIENT_ID ? claims : undefined;
  } catch {
    return undefined;
  }
}

export async function verifyIdToken(token: string): Promise<JWTPayload> {
  return (await jwtVerify(token, await fetchJWKS(), { issuer, audience: CLIENT_ID })).payload;
}
