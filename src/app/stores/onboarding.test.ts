/*
 * Takes the onboarding store through its tours and checks both what is shown and what is
 * remembered. A map takes the place of `localStorage`, so tests can save a choice beforehand and
 * read what the store wrote. The later cases change the surroundings: a desktop window, a browser
 * under a program's control, and no storage at all.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { useOnboardingStore } from './onboarding';

const LIVE_TILE = 'CapacitorStorage.onboarding_live_tile_seen';
let saved: Map<string, string>;

beforeEach(() => {
  saved = new Map();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => saved.get(key) ?? null,
    setItem: (key: string, value: string) => saved.set(key, value),
  });
  setActivePinia(createPinia());
});

/**
 * Gives the tour as `liveTile 1/2`, or undefined when none is shown.
 */
const shown = (store: ReturnType<typeof useOnboardingStore>) => {
  const { id, step, total } = store.activeCoachmark ?? {};
  return id && `${id} ${step}/${total}`;
};

test('a tour goes step by step, once', async () => {
  const store = useOnboardingStore();
  // A saved `false` counts as not seen, so the tour may start after loading.
  saved.set(LIVE_TILE, 'false');
  await store.loadState();
  store.startLiveTileCoachmark();
  expect([shown(store), store.isOverlayVisible]).toEqual(['liveTile 1/2', true]);
  store.nextCoachmarkStep();
  expect(shown(store)).toBe('liveTile 2/2');
  // There is no third step, so moving on from 2/2 ends the tour and marks it as seen.
  store.nextCoachmarkStep();
  expect([shown(store), saved.get(LIVE_TILE)]).toEqual([undefined, 'true']);
  // The flag is set, so nothing starts, and the next step has no tour to move.
  store.startLiveTileCoachmark();
  store.nextCoachmarkStep();
  expect(store.isOverlayVisible).toBe(false);
});

test('a tour that is replaced comes again, one that is left does not', () => {
  const store = useOnboardingStore();
  store.startLiveTileCoachmark();
  // Takes the place of the running tour without marking it, so that one can start again from its
  // first step.
  store.startCameraStartCoachmark();
  expect(shown(store)).toBe('cameraStart 1/1');
  store.startLiveTileCoachmark();
  expect(shown(store)).toBe('liveTile 1/2');
  // Leaving at step 1 of 2 is enough to count as seen.
  store.dismissCoachmark();
  store.startLiveTileCoachmark();
  expect([shown(store), store.cameraStartSeen]).toEqual([undefined, false]);
});

test.each([
  [true, undefined],
  [false, 'tabs 1/2'],
])('the tutorial again, in the desktop window: %s', async (isDesktop, tour) => {
  vi.stubGlobal('document', { documentElement: { classList: { contains: () => isDesktop } } });
  const store = useOnboardingStore();
  await store.setCameraStartSeen();
  await store.replayAllCoachmarks();
  // The three flags are reset in either window; only the start of the tabs tour depends on there
  // being tabs.
  expect([shown(store), store.cameraStartSeen, [...saved.values()]]).toEqual([tour, false, Array(3).fill('false')]);
});

test('a browser that a program drives sees no tour, unless it was asked for', async () => {
  vi.stubGlobal('navigator', { webdriver: true });
  saved.set(LIVE_TILE, 'false');
  const store = useOnboardingStore();
  await store.loadState();
  // Only the saved choice is kept as it is; the two without one default to seen.
  expect([store.tabsSeen, store.cameraStartSeen, store.liveTileSeen]).toEqual([true, true, false]);
});

test('without its preferences it shows the tours, and remembers them while the window is open', async () => {
  vi.stubGlobal('localStorage', undefined);
  const debug = vi.spyOn(console, 'debug').mockImplementation(() => {});
  const store = useOnboardingStore();
  await store.loadState();
  expect([store.isLoaded, store.liveTileSeen]).toEqual([true, false]);
  store.startLiveTileCoachmark();
  store.dismissCoachmark();
  // Dismissing doesn't wait for the save, so its failure is logged later and has to be polled for.
  await expect.poll(() => debug.mock.calls.at(-1)?.[0]).toBe('[onboarding] could not save the choice:');
  expect(store.liveTileSeen).toBe(true);
  debug.mockRestore();
});
