import { createHash, randomBytes } from 'node:crypto';
import { createRemoteJWKSet, decodeJwt, jwtVerify } from 'jose';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { SignInBrowser } from './browser';
import { type IdentityProvider, startIdentityProvider } from './identity-provider';
import { KEY_SET, REFRESH, REFUSED } from './switches';
import { World } from './world';

const world = new World();
let identity: IdentityProvider;
beforeAll(async () => {
  identity = await startIdentityProvider({ world });
});
beforeEach(() => world.reset());
afterAll(() => identity.close());

const REDIRECT = 'http://127.0.0.1:45678/auth/callback';
const endpoint = (name: string) => `${identity.issuer}/protocol/openid-connect/${name}`;
const post = async (name: string, form: Record<string, string>) => {
  const answer = await fetch(endpoint(name), {
    method: 'POST',
    body: new URLSearchParams({ client_id: 'dormelo-desktop', ...form }),
  });
  const text = await answer.text();
  return { status: answer.status, body: text.startsWith('{') ? JSON.parse(text) : text };
};
const refresh = (refresh_token: string) => post('token', { grant_type: 'refresh_token', refresh_token });

/** Goes through the sign-in in that browser, and gives the query of the callback with what redeems its code. */
async function authorize(browser: SignInBrowser, query: Record<string, string>, fields?: Record<string, string>) {
  const verifier = randomBytes(32).toString('base64url');
  const address = `${endpoint('auth')}?${new URLSearchParams({
    client_id: 'dormelo-desktop',
    response_type: 'code',
    redirect_uri: REDIRECT,
    scope: 'openid offline_access',
    state: 'state-1',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...query,
  })}`;
  const callback = await browser.open(address, { fields, stopAt: REDIRECT });
  const answer = Object.fromEntries(new URL(callback).searchParams);
  expect(answer.state).toBe('state-1');
  const redeem = () =>
    post('token', {
      grant_type: 'authorization_code',
      code: answer.code ?? '',
      redirect_uri: REDIRECT,
      code_verifier: verifier,
    });
  return { ...answer, redeem } as { code?: string; error?: string; redeem: typeof redeem };
}
type Tokens = Record<'access_token' | 'refresh_token' | 'id_token', string>;
const signIn = async (browser = new SignInBrowser(), fields?: Record<string, string>): Promise<Tokens> =>
  (await (await authorize(browser, { prompt: 'login' }, fields)).redeem()).body;

test('tokens verify, and refresh tokens rotate', async () => {
  const first = await signIn();
  const keys = createRemoteJWKSet(new URL(endpoint('certs')));
  const { payload } = await jwtVerify(first.access_token, keys, { issuer: identity.issuer });
  expect(payload).toMatchObject({
    azp: 'dormelo-desktop',
    sub: 'sub-1',
    account: 'a1',
    userid: 'u1',
    email: 'ann@example.org',
    name: 'Ann Example',
    given_name: 'Ann',
    family_name: 'Example',
    preferred_username: 'ann@example.org',
  });
  expect((payload.exp ?? 0) - Date.now() / 1000).toBeGreaterThan(7.9 * 3600);
  await jwtVerify(first.id_token, keys, { issuer: identity.issuer, audience: 'dormelo-desktop' });
  expect(decodeJwt(first.refresh_token).azp).toBe('dormelo-desktop');

  const second = (await refresh(first.refresh_token)).body;
  expect(second.refresh_token).not.toBe(first.refresh_token);
  expect(await refresh(first.refresh_token)).toMatchObject({ status: 400, body: { error: 'invalid_grant' } });
});

test.each([
  ['logout', 'id_token_hint', 'id_token', 200],
  ['logout', 'refresh_token', 'refresh_token', 200],
  ['revoke', 'token', 'refresh_token', 400],
] as const)(
  '%s with %s, the %s, ends that session; the other one of the user is answered %d',
  async (name, field, token, others) => {
    const other = await signIn();
    const ended = await signIn();
    expect((await post(name, { [field]: ended[token] })).status).toBeLessThan(300);
    expect((await refresh(ended.refresh_token)).status).toBe(400);
    expect((await refresh(other.refresh_token)).status).toBe(others);
  },
);

test('the browser stays signed in for the relay, whose sign-in outlives the logout of the window', async () => {
  const browser = new SignInBrowser();
  expect(await authorize(browser, { prompt: 'none' })).toMatchObject({ error: 'login_required' });
  const window = await signIn(browser);
  const relay = (await (await authorize(browser, { prompt: 'none' })).redeem()).body;
  expect(decodeJwt(relay.access_token).userid).toBe('u1');

  await post('logout', { id_token_hint: window.id_token });
  expect((await refresh(window.refresh_token)).status).toBe(400);
  expect((await refresh(relay.refresh_token)).status).toBe(200);
  expect(await authorize(browser, { prompt: 'none' })).toMatchObject({ error: 'login_required' });
});

test('another parent signs in with the same browser, by the form or at once by the hint', async () => {
  const browser = new SignInBrowser();
  await signIn(browser);
  expect(decodeJwt((await signIn(browser, { login: 'Ben@example.org ' })).access_token).userid).toBe('u2');
  await expect(signIn(browser, { login: 'nobody@example.org' })).rejects.toThrow('401');

  world.set({ signIn: 'at once' });
  const hinted = await authorize(new SignInBrowser(), { prompt: 'login', login_hint: 'ben@example.org' });
  expect(decodeJwt((await hinted.redeem()).body.access_token).userid).toBe('u2');
});

test('a sign-in ends in the error that was asked for, or by its cancel button', async () => {
  expect(await authorize(new SignInBrowser(), {}, { cancel: 'yes' })).toMatchObject({ error: 'access_denied' });
  world.set({ signIn: { error: 'temporarily_unavailable', description: 'Come back later' } });
  expect(await authorize(new SignInBrowser(), {})).toMatchObject({
    error: 'temporarily_unavailable',
    error_description: 'Come back later',
  });
});

test('switches change the tokens, refuse the refresh and break the key set', async () => {
  world.set({ accessTokenSeconds: 60, accessTokenClient: 'phone', refreshTokenClient: 'other' });
  const tokens = await signIn();
  const claims = decodeJwt(tokens.access_token);
  expect(claims.azp).toBe('phone');
  expect((claims.exp ?? 0) - (claims.iat ?? 0)).toBe(60);
  expect(decodeJwt(tokens.refresh_token).azp).toBe('other');

  world.set({ failures: { [REFRESH]: REFUSED, [KEY_SET]: { status: 500, times: 1 } } });
  expect(await refresh(tokens.refresh_token)).toMatchObject({ status: 400, body: { error: 'invalid_grant' } });
  expect((await fetch(endpoint('certs'))).status).toBe(500);
  expect((await fetch(endpoint('certs'))).status).toBe(200);
});
