import { isRecent } from '../util/timers';
import { biometricPlugin } from './biometricPlugin';
import { preferences } from './preferences';
import { privacySplash } from './privacySplash';

const ENABLED = 'biometric_enabled';
const VERIFIED = 'biometric_verified';
const USERNAME = 'biometric_username';
/** Says what the saved credential holds. */
const SECRET = 'biometric_secret';
const HOLDS_REFRESH_TOKEN = 'refresh_token';
const PROMPT_RECENT_MS = 3500;

const initialFlags = () => ({
  promptActive: false,
  userDismissed: false,
  justLoggedOut: false,
  appLocked: false,
  lastPromptAt: 0,
});
let flags = initialFlags();

const readFlag = async (key: string): Promise<boolean> => {
  try {
    return (await preferences.get({ key })).value === 'true';
  } catch (error) {
    console.debug(`Error reading ${key}:`, error);
    return false;
  }
};

const guarded = async (complaint: string, step: () => Promise<unknown>): Promise<void> => {
  try {
    await step();
  } catch (error) {
    console.debug(complaint, error);
  }
};

/**
 * Biometric sign-in, and with it what every platform needs: whether the user has just signed out, and whether the app
 * is locked. Without hardware no credential is ever saved, so nothing locks the app or asks for a finger here.
 */
export const biometricAuth = {
  setUserDismissed(dismissed: boolean): void {
    flags.userDismissed = dismissed;
  },
  hasUserDismissed: (): boolean => flags.userDismissed,

  setJustLoggedOut(loggedOut: boolean): void {
    flags.justLoggedOut = loggedOut;
    if (loggedOut) flags.userDismissed = true;
  },
  hasJustLoggedOut: (): boolean => flags.justLoggedOut,

  setAppLocked(locked: boolean): void {
    flags.appLocked = locked;
    if (locked) Object.assign(flags, { lastPromptAt: 0, userDismissed: false });
    void privacySplash.setLocked(locked).catch(() => {});
  },
  isAppLocked: (): boolean => flags.appLocked,

  wasPromptRecent: (spanMs = PROMPT_RECENT_MS): boolean => isRecent(flags.lastPromptAt, spanMs),
  isPromptActive: (): boolean => flags.promptActive,
  resetState(): void {
    flags = initialFlags();
  },

  async isHardwareAvailable(): Promise<boolean> {
    try {
      return (await biometricPlugin.isAvailable()).isAvailable;
    } catch (error) {
      console.debug('Biometric hardware check failed:', error);
      return false;
    }
  },
  isBiometricsEnabled: (): Promise<boolean> => readFlag(ENABLED),
  isBiometricsVerified: (): Promise<boolean> => readFlag(VERIFIED),

  async setBiometricsVerified(verified: boolean): Promise<void> {
    try {
      await preferences.set({ key: VERIFIED, value: String(verified) });
    } catch (error) {
      console.error('Error setting biometric verified preference:', error);
    }
  },
  async setBiometricsEnabled(enabled: boolean): Promise<void> {
    try {
      await preferences.set({ key: ENABLED, value: String(enabled) });
      if (enabled) return;
      await biometricAuth.setBiometricsVerified(false);
      await biometricAuth.deleteCredentials();
    } catch (error) {
      console.error('Error setting biometric preference:', error);
    }
  },

  holdsRefreshToken: async (): Promise<boolean> =>
    (await preferences.get({ key: SECRET })).value === HOLDS_REFRESH_TOKEN,
  async hasSavedCredentials(): Promise<boolean> {
    try {
      return (await biometricAuth.holdsRefreshToken()) && (await biometricPlugin.isCredentialsSaved()).isSaved;
    } catch (error) {
      console.debug('Error checking saved credentials:', error);
      return false;
    }
  },
  canAuthenticate: async (): Promise<boolean> =>
    (await biometricAuth.isHardwareAvailable()) &&
    (await biometricAuth.isBiometricsEnabled()) &&
    (await biometricAuth.isBiometricsVerified()) &&
    (await biometricAuth.hasSavedCredentials()),

  /** Keeps a new refresh token in the saved credential; false when there is none and it must be kept elsewhere. */
  async updateRefreshToken(token?: string): Promise<boolean> {
    if (!token || !(await biometricAuth.hasSavedCredentials())) return false;
    const { username } = await biometricPlugin.getCredentials();
    await biometricPlugin.setCredentials({ username, password: token });
    return true;
  },

  async deleteCredentials(): Promise<void> {
    await guarded('Error deleting biometric credentials:', () => biometricPlugin.deleteCredentials());
    await guarded('Error removing biometric secret marker:', () => preferences.remove({ key: SECRET }));
    await guarded('Error removing biometric username:', () => preferences.remove({ key: USERNAME }));
    await guarded('Error resetting biometric verified state:', () =>
      preferences.set({ key: VERIFIED, value: 'false' }),
    );
  },
  clearCredentials: (): Promise<void> => biometricAuth.deleteCredentials(),

  /** Earlier versions saved a password in the credential. Answers whether one was deleted. */
  async migrateLegacyCredentials(): Promise<boolean> {
    if (await biometricAuth.holdsRefreshToken()) return false;
    if (!(await biometricPlugin.isCredentialsSaved()).isSaved) return false;
    await biometricPlugin.deleteCredentials();
    return true;
  },
};
