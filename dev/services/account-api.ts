// The account REST API: finds the route of a call, checks who makes it, and answers as the routes say.

import { accountRoutes } from './api/account';
import { appRoutes, legalRoutes } from './api/app';
import { ApiError, type Call, type OpenCall, type Routes } from './api/call';
import { cameraRoutes } from './api/cameras';
import { registrationRoutes } from './api/registration';
import type { User } from './family';
import { type HttpCall, type HttpService, sendJson, startHttp } from './http';
import type { World } from './world';

/**
 * Each call runs through answer(), which settles it in a fixed order: the update check, the open
 * routes, the routes for a signed-in user, then the token. The two route tables are compiled once
 * at the start by finder() and then serve each call. Handlers return plain values or throw
 * ApiError, and the callback given to startHttp turns either into JSON. Switches and versions are
 * read from the shared world while a call is handled, so a change there needs no restart.
 */
const VERSIONS = 'x-app-config, x-maintenance-banner';
/** These answer an outdated app, too: it learns from them when it may go on. */
const ALWAYS = /^\/(app\/config|maintenance\/banner|dev\/\w+)$/;

export function startAccountApi(options: {
  world: World;
  port?: number;
  verify(token: string | undefined): Promise<User | undefined>;
}): Promise<HttpService> {
  const { world, verify } = options;
  const openRoute = finder<OpenCall>(appRoutes, registrationRoutes);
  const route = finder<Call>(legalRoutes, accountRoutes, cameraRoutes);
  // Without an Authorization header the optional chain hands undefined to verify. Both answer()
  // and the userid option below go through here.
  const caller = ({ request }: HttpCall) => verify(request.headers.authorization?.replace(/^Bearer /, ''));

  async function answer(http: HttpCall): Promise<unknown> {
    const { switches } = world;
    // Comes before routing, so even an unknown path gets 426 while an update is required.
    if (switches.updateRequired && !ALWAYS.test(http.path)) {
      return sendJson(http.response, 426, { message: 'Please update the app.', updateUrl: switches.updateUrl });
    }
    const { body, query, request } = http;
    // A Buffer goes to the handler as bytes with an empty body; anything else becomes the body,
    // with {} for none.
    const bytes = Buffer.isBuffer(body) ? body : undefined;
    const call = {
      world,
      apiBase: `http://${request.headers.host}`,
      query,
      bytes,
      body: (bytes ? {} : (body ?? {})) as Record<string, unknown>,
      type: request.headers['content-type'] ?? '',
    };
    const open = openRoute(http.name);
    // Open routes return before the token is looked at, so their handlers get no user.
    if (open) return open.handle({ ...call, params: open.params });
    const found = route(http.name);
    if (!found) throw new ApiError(404, 'There is no such call.');
    const user = await caller(http);
    if (!user) throw new ApiError(401, 'Please sign in.');
    return found.handle({ ...call, params: found.params, user });
  }

  return startHttp(
    world,
    {
      service: 'api',
      port: options.port ?? 0,
      methods: 'GET, POST, PUT, PATCH, DELETE',
      requestHeaders: 'Authorization, Content-Type, X-App-Version, X-App-Platform, X-App-OS',
      exposedHeaders: VERSIONS,
      headers: () => ({
        'x-app-config': String(world.configVersion),
        'x-maintenance-banner': String(world.bannerVersion),
      }),
      userid: async (http) => (await caller(http))?.userid,
    },
    async (http) => {
      try {
        const body = await answer(http);
        // The 426 branch has already sent its own answer; a second one must not follow.
        if (!http.response.headersSent) sendJson(http.response, 200, body);
      } catch (error) {
        if (!(error instanceof ApiError)) throw error;
        sendJson(http.response, error.status, { message: error.message });
      }
    },
  );
}

function finder<C>(...tables: Routes<C>[]) {
  // 'GET /account/:account/members' becomes ^GET /account/(?<account>[^/]+)/members$, so a
  // parameter is never empty and never spans a slash. The first matching route wins, in the order
  // of the tables.
  const routes = tables.flatMap(Object.entries).map(([name, handle]) => ({
    pattern: new RegExp(`^${name.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`),
    handle: handle as (call: C) => unknown,
  }));
  return (name: string) => {
    for (const { pattern, handle } of routes) {
      const match = pattern.exec(name);
      // Decoding follows the match, so a part written a%2Fb counts as one part and arrives as a/b.
      const params = Object.entries(match?.groups ?? {}).map(([key, value]) => [key, decodeURIComponent(value)]);
      if (match) return { handle, params: Object.fromEntries(params) as Record<string, string> };
    }
    return undefined;
  };
}
