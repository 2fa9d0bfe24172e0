import { expect, test } from 'vitest';
import { answerRequests } from '../../../test/stand-ins/account-api';
import { apiBase } from '../config';
import { httpClient } from './httpClient';
import { exchangeAuthorizationCode, refreshTokens } from './OAuthService';

test.each<[string, number, () => Promise<unknown>]>([
  ['a question', 15, () => httpClient.get(apiBase)],
  ['a change', 120, () => httpClient.patch(apiBase)],
  ['a deletion', 120, () => httpClient.delete(apiBase)],
  ['a sign-in', 120, () => exchangeAuthorizationCode({ code: 'code', verifier: 'verifier', redirectUri: 'uri' })],
  ['a renewal of the session', 60, () => refreshTokens('token')],
])('%s waits %d seconds for a slow server', async (_, seconds, send) => {
  let timeout: number | undefined;
  answerRequests(httpClient, (_name, request) => {
    timeout = request.timeout;
    return {};
  });
  await send();
  expect(timeout).toBe(seconds * 1_000);
});
