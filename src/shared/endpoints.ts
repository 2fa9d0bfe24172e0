// The service's public addresses and names, for the tray host and for the build of the window alike.

export const API_BASE = 'https://api.dormelo.example';
export const IDENTITY_BASE = 'https://id.dormelo.example';
export const REALM_PATH = '/realms/dormelo';
export const COLLECTOR = 'https://telemetry.dormelo.example';
/** The product's web site, with the pages for downloads and for the phones' sign-in. */
export const WEB_SITE = 'https://www.dormelo.example';

/** The app's name for the operating systems. Windows shows notifications only to a shortcut that carries it. */
export const APP_ID = 'app.dormelo.desktop';

/** The public OAuth client of the desktop app. */
export const CLIENT_ID = 'dormelo-desktop';

/** The origin of the app's own pages. */
export const RENDERER_ORIGIN = 'dormelo-desktop://app';
