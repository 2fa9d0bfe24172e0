// Tokens end by the clock of their issuer. This computer's may be wrong by hours, or be changed at any time.
import { decodeJwt } from 'jose';

let msAhead = 0;

/** The time as the issuer of the last new token sees it. */
export const serverNow = (): number => Date.now() - msAhead;

/** Reads the time in a token that was issued just now. */
export function setServerClock(newToken: string): void {
  const { iat } = decodeJwt(newToken);
  if (iat) msAhead = Date.now() - iat * 1000;
}
