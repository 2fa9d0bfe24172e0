// The service's public addresses and names, for window and tray host alike. What its owner has yet to give is called
// like "dormelo.example" or "STORE-PRODUCT", by which packing finds it.

export const API_BASE = 'https://api.dormelo.example';
export const IDENTITY_BASE = 'https://id.dormelo.example';
const OIDC_REALM = 'dormelo';
export const REALM_PATH = `/realms/${OIDC_REALM}`;
export const COLLECTOR = 'https://telemetry.dormelo.example';
export const TURN_HOST = 'turn.dormelo.example';
export const STUN_URLS = ['stun:stun1.dormelo.example:19302', 'stun:stun2.dormelo.example:19302'];
export const SUPPORT_EMAIL = 'support@dormelo.example';
/** The app's product id in the Microsoft Store. */
export const STORE_PRODUCT = 'STORE-PRODUCT';
/** The product's web site, with the pages for downloads and for the phones' sign-in. */
export const WEB_SITE = 'https://www.dormelo.example';

/** The app's name for the operating systems. Windows shows notifications only to a shortcut that carries it. */
export const APP_ID = 'app.dormelo.desktop';
/** What Windows starts when somebody clicks on an old notification. `packaging/installer.nsh` removes its entry. */
export const NOTIFICATION_ID = '{B1C60C80-683D-477C-8096-7049224749B7}';

/** The public OAuth client of the desktop app. */
export const CLIENT_ID = 'dormelo-desktop';

/**
 * The origin of the app's own pages. Each notification's id begins with it, and Windows takes 64 characters at most: a
 * much longer origin would silence the alarm's notifications without an error.
 */
export const RENDERER_ORIGIN = 'dormelo-desktop://app';
