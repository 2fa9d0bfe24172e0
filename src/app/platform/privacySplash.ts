import { ref } from 'vue';
import { platformCore } from './platformCore';

/** Phones show a picture while an app starts; the desktop has none. */
export const splashScreen = { show: async (): Promise<void> => {}, hide: async (): Promise<void> => {} };

interface NativeOverlay {
  show?(): Promise<void>;
  hide?(): Promise<void>;
  setLocked?(options: { locked: boolean }): Promise<void>;
}

/** Whether the window is covered with the logo. */
export const isPrivacySplashVisible = ref(false);

let count = 0;
let overlay: NativeOverlay | undefined | null = null;

const nativeOverlay = (): NativeOverlay | undefined => {
  if (overlay === null) overlay = platformCore.registerPlugin('SplashPrivacy');
  return overlay;
};

const inBackground = (work: Promise<void> | undefined, complaint: string): void => {
  work?.catch((error: unknown) => console.debug(complaint, error));
};

/** Hides the picture of the baby while nobody should see it. Each `show` needs a `hide`; a forced one ends them all. */
export const privacySplash = {
  async show(): Promise<void> {
    count += 1;
    isPrivacySplashVisible.value = true;
    inBackground(splashScreen.show(), 'Failed to show native splash screen:');
    inBackground(nativeOverlay()?.show?.(), 'Failed to show SplashPrivacy overlay:');
  },
  async hide(force = false): Promise<void> {
    count = force ? 0 : Math.max(0, count - 1);
    if (force) await privacySplash.setLocked(false);
    if (count > 0) return;
    isPrivacySplashVisible.value = false;
    inBackground(splashScreen.hide(), 'Failed to hide native splash screen:');
    inBackground(nativeOverlay()?.hide?.(), 'Failed to hide SplashPrivacy overlay:');
  },
  async setLocked(locked: boolean): Promise<void> {
    inBackground(nativeOverlay()?.setLocked?.({ locked }), 'Failed to set SplashPrivacy lock state:');
  },
  isVisible: (): boolean => count > 0 || isPrivacySplashVisible.value,
  resetState(): void {
    count = 0;
    isPrivacySplashVisible.value = false;
  },
};
