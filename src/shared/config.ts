import * as builtFor from './built-for';
import { CLIENT_ID, REALM_PATH } from './endpoints';

export { CLIENT_ID, RENDERER_ORIGIN } from './endpoints';

export interface DesktopConfig {
  apiBase: string;
  issuer: string;
  clientId: string;
  authorizationEndpoint: string;
  tokenEndpoint: string;
  /** The origin that the window's telemetry is sent to. */
  collector: string;
}

function withoutTrailingSlashes(address: string): string {
  let end = address.length;
  while (address[end - 1] === '/') end--;
  return address.slice(0, end);
}

/** The endpoints from the environment, where an empty value counts as absent, else those of the build. */
export function desktopConfig(env: NodeJS.ProcessEnv = process.env): DesktopConfig {
  const issuer = withoutTrailingSlashes(env.DM_KEYCLOAK_ISSUER || builtFor.identityBase + REALM_PATH);
  return {
    apiBase: withoutTrailingSlashes(env.DM_API_BASE || builtFor.apiBase),
    issuer,
    clientId: env.DM_KEYCLOAK_CLIENT_ID || CLIENT_ID,
    authorizationEndpoint: `${issuer}/protocol/openid-connect/auth`,
    tokenEndpoint: `${issuer}/protocol/openid-connect/token`,
    collector: withoutTrailingSlashes(env.DM_COLLECTOR || builtFor.collector),
  };
}
