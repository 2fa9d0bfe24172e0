import { APP_VERSION, FULL_APP_VERSION } from '../config';

export type DesktopOs = 'macos' | 'windows' | 'linux';

export const getAppPlatform = () => 'desktop' as const;

export function detectDesktopOs(
  platform: string = getAppPlatform(),
  userAgent: string = globalThis.navigator?.userAgent ?? '',
): DesktopOs | undefined {
  if (platform !== 'desktop') return undefined;
  if (/Macintosh|Mac OS X/.test(userAgent)) return 'macos';
  if (userAgent.includes('Windows')) return 'windows';
  if (/Linux|X11/.test(userAgent)) return 'linux';
  return undefined;
}

/** What the signaling server wants to know of this app. */
export function appInfo(): { appVersion: string; appPlatform: string; appOs?: DesktopOs } {
  const appOs = detectDesktopOs();
  return { appVersion: FULL_APP_VERSION, appPlatform: getAppPlatform(), ...(appOs && { appOs }) };
}

/** The same for the account API. */
export function appHeaders(): Record<string, string> {
  const { appVersion, appPlatform, appOs } = appInfo();
  return { 'X-App-Version': appVersion, 'X-App-Platform': appPlatform, ...(appOs && { 'X-App-OS': appOs }) };
}

const MAX_TAG_LENGTH = 100;

/** Says with which app a legal document was accepted. */
export const legalClientTag = (version = APP_VERSION): string => `desktop/${version}`.slice(0, MAX_TAG_LENGTH);
