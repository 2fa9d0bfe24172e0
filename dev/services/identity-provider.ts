// A real OpenID provider under a realm's paths.

import { jwtVerify } from 'jose';
import Provider, { type Configuration, interactionPolicy } from 'oidc-provider';
import { ANN } from './family';
import { type HttpCall, startHttp } from './http';
import { signInPage } from './sign-in-page';
import { createTokens } from './tokens';
import { World } from './world';

const REALM = '/realms/dormelo';
const CLIENT_ID = 'dormelo-desktop';
const SCOPE = 'openid offline_access';
const SIGN_IN = '/sign-in/';
const REVOKE = '/protocol/openid-connect/revoke';
const LOGOUT = '/protocol/openid-connect/logout';

type Form = Record<string, string | undefined>;
type SignIn = { idToken: string; grantId: string; sessionUid: string; accountId?: string };

export type IdentityProvider = Awaited<ReturnType<typeof startIdentityProvider>>;

export async function startIdentityProvider({ world = new World(), port = 0 } = {}) {
  const http = await startHttp(
    world,
    { service: 'identity', port, base: REALM, methods: 'GET, POST', requestHeaders: 'Content-Type' },
    (call) => answer(call),
  );
  const issuer = http.origin + REALM;
  const tokens = await createTokens(world, issuer);
  /** The sign-ins that a logout can still end, once for each of their ID tokens. */
  let signIns: SignIn[] = [];

  // Without this, a page asking for consent follows every sign-in.
  const policy = interactionPolicy.base();
  policy.get('consent')?.checks.remove('native_client_prompt');

  const configuration: Configuration = {
    interactions: { policy, url: (_ctx, interaction) => REALM + SIGN_IN + interaction.uid },
    jwks: { keys: [tokens.jwk] } as Configuration['jwks'],
    cookies: { keys: ['local'] },
    clients: [
      {
        client_id: CLIENT_ID,
        application_type: 'native',
        token_endpoint_auth_method: 'none',
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        redirect_uris: ['http://127.0.0.1/auth/callback'], // a native client may add any port
      },
    ],
    scopes: ['openid', 'offline_access'],
    routes: {
      authorization: '/protocol/openid-connect/auth',
      token: '/protocol/openid-connect/token',
      jwks: '/protocol/openid-connect/certs',
      end_session: LOGOUT,
      userinfo: '/protocol/openid-connect/userinfo',
    },
    pkce: { required: () => true },
    clientBasedCORS: () => true,
    rotateRefreshToken: true,
    // Both are needed because 'prompt=login' removes 'offline_access' from the scope.
    issueRefreshToken: async () => true,
    expiresWithSession: async () => false,
    ttl: {
      AccessToken: () => world.switches.accessTokenSeconds,
      RefreshToken: 30 * 86_400,
      Session: 30 * 86_400,
      Grant: 30 * 86_400,
      Interaction: 600,
      IdToken: 300,
    },
    findAccount: (_ctx, sub) => (tokens.userBySub(sub) ? { accountId: sub, claims: async () => ({ sub }) } : undefined),
    extraTokenClaims: async (_ctx, token) => {
      const user = 'accountId' in token ? tokens.userBySub(token.accountId) : undefined;
      return user && tokens.claims(user);
    },
    async loadExistingGrant(ctx) {
      const { session, client, provider } = ctx.oidc;
      if (!session || !client) return undefined;
      const grant = new provider.Grant({ clientId: client.clientId, accountId: session.accountId });
      grant.addOIDCScope(SCOPE);
      grant.addResourceScope(issuer, SCOPE);
      await grant.save();
      return grant;
    },
    features: {
      devInteractions: { enabled: false },
      rpInitiatedLogout: { enabled: true },
      resourceIndicators: {
        enabled: true,
        defaultResource: () => issuer,
        useGrantedResource: () => true,
        getResourceServerInfo: () => ({
          scope: SCOPE,
          audience: 'account',
          accessTokenFormat: 'jwt',
          jwt: { sign: { alg: 'RS256' } },
        }),
      },
    },
  };
  const provider = new Provider(issuer, configuration);
  provider.use(async (ctx, next) => {
    await next();
    const body = ctx.body as { refresh_token?: string; id_token?: string } | undefined;
    if (ctx.oidc?.route !== 'token' || !body?.refresh_token) return;
    const { grantId, sessionUid, accountId } = ctx.oidc.entities.RefreshToken ?? {};
    if (body.id_token && grantId && sessionUid) {
      signIns.push({ idToken: body.id_token, grantId, sessionUid, accountId });
    }
    ctx.body = { ...body, refresh_token: await tokens.wrap(body.refresh_token) };
  });
  const callback = provider.callback();

  async function endSignIn({ grantId, sessionUid }: SignIn): Promise<void> {
    signIns = signIns.filter((other) => other.grantId !== grantId);
    await (await provider.Session.findByUid(sessionUid))?.destroy();
    await provider.RefreshToken.revokeByGrantId(grantId);
  }

  /**
   * Ends the sign-in that the refresh token or the hint belongs to. The provider's own logout wants a cookie and a
   * confirmation.
   */
  async function logout({ refresh_token: refreshToken, id_token_hint: hint = '' }: Form): Promise<number> {
    if (refreshToken) {
      const token = await provider.RefreshToken.find(refreshToken);
      const ended = signIns.find(({ grantId }) => grantId === token?.grantId);
      if (!ended) return 400;
      await endSignIn(ended);
      return 204;
    }
    const expired = { currentDate: new Date(0) }; // an old hint is as good as a new one
    const valid = await jwtVerify(hint, tokens.publicKey, { issuer, ...expired }).catch(() => undefined);
    if (!valid) return 400;
    const ended = signIns.findLast(({ idToken }) => idToken === hint); // those of one second are alike
    if (ended) await endSignIn(ended);
    return 204;
  }

  /** Ends all sign-ins of the token's user, as many versions of the real provider do. */
  async function revoke({ token = '' }: Form): Promise<number> {
    const { accountId } = (await provider.RefreshToken.find(token)) ?? {};
    for (const signIn of signIns) if (signIn.accountId === accountId) await endSignIn(signIn);
    return 200;
  }

  /** Shows the sign-in page, or ends the sign-in as the form or the switch says. */
  async function signIn({ method, body, request, response }: HttpCall): Promise<void> {
    const mode = world.switches.signIn;
    const { params } = await provider.interactionDetails(request, response);
    const hinted = typeof params.login_hint === 'string' ? params.login_hint : '';
    const form = (body ?? {}) as Record<string, string | undefined>;
    const end = (result: Parameters<typeof provider.interactionFinished>[2]) =>
      provider.interactionFinished(request, response, result, { mergeWithLastSubmission: false });

    if (typeof mode === 'object') return end({ error: mode.error, error_description: mode.description });
    if (form.cancel) return end({ error: 'access_denied', error_description: 'The sign-in was cancelled' });
    const posted = method === 'POST';
    const email = posted ? (form.login ?? '') : hinted || (world.family.users.get(ANN)?.email ?? '');
    const user = world.family.userByEmail(email);
    if (user && (posted || mode === 'at once')) {
      user.emailVerified = true; // no mail arrives here, so this stands for the link in it
      return end({ login: { accountId: user.sub } });
    }
    const problem = posted ? 'Nobody has this email address.' : '';
    const page = signInPage([...world.family.users.values()], email, problem);
    response.writeHead(problem ? 401 : 200, { 'Content-Type': 'text/html' }).end(page);
  }

  async function answer(call: HttpCall): Promise<void> {
    const { path, request, response } = call;
    if (path.startsWith(SIGN_IN)) return signIn(call);
    const form: Form = { ...(call.body as Form) };
    if (form.refresh_token) form.refresh_token = await tokens.unwrap(form.refresh_token);
    if (form.token) form.token = await tokens.unwrap(form.token);
    const end = call.method === 'POST' && { [LOGOUT]: logout, [REVOKE]: revoke }[path];
    if (end) return void response.writeHead(await end(form)).end();
    Object.assign(request, { originalUrl: request.url, url: request.url?.slice(REALM.length), body: form });
    await callback(request, response);
  }

  return {
    issuer,
    origin: http.origin,
    tokens,
    /** The names of the calls so far. */
    get calls(): string[] {
      return world.log.filter(({ service }) => service === 'identity').map(({ name }) => name);
    },
    close: http.close,
  };
}
