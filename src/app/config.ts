// Everything that is fixed when the window is built. The version comes from vite.config.ts, which takes it from
// package.json.
import { apiBase, collector, identityBase } from '../shared/built-for';
import { CLIENT_ID, REALM_PATH, STUN_URLS, SUPPORT_EMAIL, TURN_HOST, WEB_SITE } from '../shared/endpoints';
import { CALLBACK_PATH } from '../shared/sign-in';

export { apiBase, CLIENT_ID, STUN_URLS, SUPPORT_EMAIL, TURN_HOST };

declare const __APP_VERSION__: string;

export const APP_VERSION = __APP_VERSION__;
export const APP_BUILD = '21';
export const FULL_APP_VERSION = `${APP_VERSION}+${APP_BUILD}`;

export const wsBase = apiBase.replace(/^http/, 'ws');

export const IDENTITY_BASE_URL = identityBase;
export const issuer = IDENTITY_BASE_URL + REALM_PATH;
export const oidcDiscoveryUrl = `${issuer}/.well-known/openid-configuration`;
/** Where the phone builds get their sign-in's answer. */
export const authRedirectUrl = WEB_SITE + CALLBACK_PATH;

export const DESKTOP_UPDATE_URL = `${WEB_SITE}/desktop`;
export const ANDROID_UPDATE_URL = `${WEB_SITE}/android`;

export const DEFAULT_TURN_URL = `turns:${TURN_HOST}:5349`;

export const wifiCamerasEnabled = true;
export const desktopLayout = true;

export const TELEMETRY_COLLECTOR_URL = `${collector}/collect`;
export const TELEMETRY_APP_NAME = 'dormelo';
export const TELEMETRY_ENVIRONMENT = 'production';
/** Without an address nothing is recorded. */
export const RECORDING_UPLOAD_BASE: string = '';
