/*
 * Shows short tours that point at elements of the window, one step at a time, and remembers which
 * the user has seen. Each tour in `TOURS` ties its steps to a flag in the state and a key in the
 * preferences. A start checks the flag and puts a step into `activeCoachmark`; moving past the
 * last step or leaving the tour clears it and saves the flag. Call `loadState` first: until then
 * the flags are false, and a tour seen earlier would show again.
 */
import { defineStore } from 'pinia';
import { preferences } from '../platform/preferences';

type TourId = 'tabs' | 'cameraStart' | 'liveTile';
type SeenFlag = 'tabsSeen' | 'cameraStartSeen' | 'liveTileSeen';

interface Step {
  /** The element to point at. */
  targetSelector: string;
  titleKey: string;
  descKey: string;
  placement: 'top' | 'bottom';
}

/** The step that is shown now; steps count from 1. */
export interface Coachmark extends Step {
  id: TourId;
  step: number;
  total: number;
}

interface Tour {
  flag: SeenFlag;
  /** Its place in the preferences. */
  key: string;
  steps: Step[];
}

/**
 * Derives both text keys from the name: `monitorTab` gives `onboarding.monitorTabTitle` and
 * `onboarding.monitorTabDesc`. The details are spread last, so they override these defaults and
 * the placement.
 */
const step = (name: string, targetSelector: string, details: Partial<Step> = {}): Step => ({
  targetSelector,
  titleKey: `onboarding.${name}Title`,
  descKey: `onboarding.${name}Desc`,
  placement: 'bottom',
  ...details,
});

/**
 * The key names what is already saved on users' devices; after a change of key, a tour counts as
 * unseen again.
 */
const TOURS: Record<TourId, Tour> = {
  tabs: {
    flag: 'tabsSeen',
    key: 'onboarding_tabs_seen',
    steps: [
      step('monitorTab', '[href="/monitor"]', { placement: 'top' }),
      step('camerasTab', '[href="/cameras"]', { placement: 'top' }),
    ],
  },
  cameraStart: {
    flag: 'cameraStartSeen',
    key: 'onboarding_camera_start_seen',
    steps: [step('cameraStart', '.start-stream-button, [data-start-stream="true"]')],
  },
  liveTile: {
    flag: 'liveTileSeen',
    key: 'onboarding_live_tile_seen',
    steps: [
      step('liveTileControls', '.push-to-talk-button, .video-container'),
      step('backgroundAudio', '.video-container', { descKey: 'onboarding.backgroundAudioDescDesktop' }),
    ],
  },
};
/**
 * One fixed order, which `loadState` uses to match each saved value to its flag by index.
 */
const TOUR_LIST = Object.values(TOURS);

export const logOnboardingSaveFailure = (reason: unknown): void =>
  console.debug('[onboarding] could not save the choice:', reason);

/** The desktop window has no tab bar to explain. */
const hasTabs = (): boolean => !globalThis.document?.documentElement.classList.contains('dm-desktop');

/** The tours of the first days, each of which a user sees once. */
export const useOnboardingStore = defineStore('onboarding', {
  state: () => ({
    tabsSeen: false,
    cameraStartSeen: false,
    liveTileSeen: false,
    isLoaded: false,
    activeCoachmark: null as Coachmark | null,
    howItWorksOpen: false,
  }),
  getters: {
    isOverlayVisible: (state): boolean => state.activeCoachmark !== null,
  },
  actions: {
    async loadState(): Promise<void> {
      try {
        // One failed read rejects the whole group before a flag is touched, so the flags keep the
        // values they had.
        const saved = await Promise.all(TOUR_LIST.map(({ key }) => preferences.get({ key })));
        // A program that drives the window would only stumble over the tours.
        const unsaved = String(globalThis.navigator?.webdriver === true);
        // The default applies only where nothing was saved; a saved `false` stands even in a
        // driven browser. Text other than `true` counts as not seen.
        for (const [index, { flag }] of TOUR_LIST.entries()) this[flag] = (saved[index]?.value ?? unsaved) === 'true';
      } catch (error) {
        console.debug('[onboarding] could not read the choices:', error);
      }
      // Set after a failed read as well, so whoever waits for it isn't held up by missing
      // preferences.
      this.isLoaded = true;
    },

    setTabsSeen(seen = true): Promise<void> {
      return this._setSeen('tabs', seen);
    },
    setCameraStartSeen(seen = true): Promise<void> {
      return this._setSeen('cameraStart', seen);
    },
    setLiveTileSeen(seen = true): Promise<void> {
      return this._setSeen('liveTile', seen);
    },

    /** Never fails: until the window closes, what is in memory holds. */
    async _setSeen(id: TourId, seen: boolean): Promise<void> {
      const { flag, key } = TOURS[id];
      // Comes before the write, so a start right after a dismissal already finds the tour seen,
      // however long saving takes or if it fails.
      this[flag] = seen;
      await preferences.set({ key, value: String(seen) }).catch(logOnboardingSaveFailure);
    },

    async resetAll(): Promise<void> {
      // Resets only the flags and their saved values; a tour on display stays there.
      await Promise.all([this.setTabsSeen(false), this.setCameraStartSeen(false), this.setLiveTileSeen(false)]);
    },

    async replayAllCoachmarks(): Promise<void> {
      // The flags must be false first, or `_start` would refuse the tour. Only the tabs tour
      // begins here; the others wait until they are started themselves.
      await this.resetAll();
      this.startTabsTour();
    },

    openHowItWorks(): void {
      this.howItWorksOpen = true;
    },
    closeHowItWorks(): void {
      this.howItWorksOpen = false;
    },

    startTabsTour(): void {
      if (hasTabs()) this._start('tabs');
    },
    startCameraStartCoachmark(): void {
      this._start('cameraStart');
    },
    startLiveTileCoachmark(): void {
      this._start('liveTile');
    },

    _start(id: TourId): void {
      // Replaces a tour that is on display without marking it as seen, so it can come back later.
      // Starting the same tour again returns it to step 1.
      if (!this[TOURS[id].flag]) this._show(id, 1);
    },

    /** Answers false after the last step. */
    _show(id: TourId, number: number): boolean {
      const { steps } = TOURS[id];
      // Past the end this is undefined: with two steps, number 3 reads index 2. The active step is
      // then left alone, because `dismissCoachmark` still needs its id.
      const shown = steps[number - 1];
      if (shown) this.activeCoachmark = { id, step: number, total: steps.length, ...shown };
      return Boolean(shown);
    },

    nextCoachmarkStep(): void {
      const { activeCoachmark } = this;
      if (activeCoachmark && !this._show(activeCoachmark.id, activeCoachmark.step + 1)) this.dismissCoachmark();
    },

    /** A tour that was left early counts as seen, too. */
    dismissCoachmark(): void {
      const { activeCoachmark } = this;
      if (!activeCoachmark) return;
      // Cleared before saving, so the overlay goes at once. The save isn't awaited, which is fine
      // because `_setSeen` catches its own failure.
      this.activeCoachmark = null;
      void this._setSeen(activeCoachmark.id, true);
    },
  },
});
