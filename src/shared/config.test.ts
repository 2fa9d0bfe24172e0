/*
 * Checks desktopConfig with environment objects handed in as its argument, so the variables of the
 * running process play no part.
 */
import { expect, it } from 'vitest';
import { desktopConfig } from './config';

it('takes the endpoints from the environment without trailing slashes', () => {
  const env = { DM_API_BASE: 'http://127.0.0.1:81///', DM_KEYCLOAK_ISSUER: 'http://127.0.0.1:82/realms/dormelo/' };
  expect(desktopConfig(env)).toMatchObject({
    apiBase: 'http://127.0.0.1:81',
    authorizationEndpoint: 'http://127.0.0.1:82/realms/dormelo/protocol/openid-connect/auth',
    tokenEndpoint: 'http://127.0.0.1:82/realms/dormelo/protocol/openid-connect/token',
  });
});

it('counts an empty value as absent', () => {
  // Comparing with an empty environment spares the test from knowing the addresses written into
  // the build.
  expect(desktopConfig({ DM_API_BASE: '', DM_KEYCLOAK_CLIENT_ID: '', DM_COLLECTOR: '' })).toEqual(desktopConfig({}));
});
