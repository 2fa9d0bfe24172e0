// Everything that is fixed when the window is built. The version and the endpoints come from vite.config.ts, which
// takes them from the same places as the main process, since both must agree.
declare const __APP_VERSION__: string;
declare const __API_BASE__: string;
declare const __IDENTITY_BASE__: string;
declare const __COLLECTOR__: string;
declare const __WEB_SITE__: string;

export const APP_VERSION = __APP_VERSION__;
export const APP_BUILD = '21';
export const FULL_APP_VERSION = `${APP_VERSION}+${APP_BUILD}`;

export const apiBase = __API_BASE__;
export const wsBase = apiBase.replace(/^http/, 'ws');

export const IDENTITY_BASE_URL = __IDENTITY_BASE__;
export const OIDC_REALM = 'dormelo';
export const issuer = `${IDENTITY_BASE_URL}/realms/${OIDC_REALM}`;
export const oidcDiscoveryUrl = `${issuer}/.well-known/openid-configuration`;
export const CLIENT_ID = 'dormelo-desktop';
export const CALLBACK_PATH = '/auth/callback';
/** Where the phone builds get their sign-in's answer. */
export const authRedirectUrl = __WEB_SITE__ + CALLBACK_PATH;

export const DESKTOP_UPDATE_URL = `${__WEB_SITE__}/desktop`;
export const ANDROID_UPDATE_URL = `${__WEB_SITE__}/android`;

export const SUPPORT_EMAIL = 'support@dormelo.example';

export const TURN_HOST = 'turn.dormelo.example';
export const DEFAULT_TURN_URL = `turns:${TURN_HOST}:5349`;
export const STUN_URLS = ['stun:stun1.dormelo.example:19302', 'stun:stun2.dormelo.example:19302'];

export const wifiCamerasEnabled = true;
export const desktopLayout = true;

export const TELEMETRY_COLLECTOR_URL = `${__COLLECTOR__}/collect`;
export const TELEMETRY_APP_NAME = 'dormelo';
export const TELEMETRY_ENVIRONMENT = 'production';
/** Without an address nothing is recorded. */
export const RECORDING_UPLOAD_BASE: string = '';
