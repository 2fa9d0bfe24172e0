import { defineStore } from 'pinia';
import type { PageName } from '../kit/navigation';
import { platformCore } from '../platform/platformCore';
import { isPlanActive } from '../services/plan';
import { useMaintenanceStore } from './maintenance';
import { useUserActionStore } from './userAction';

/** These pages have no top slot, and show the announcement of a maintenance all the same. */
const MAINTENANCE_SLOT_PAGES: readonly (PageName | '')[] = ['login', 'register'];

/** The strip below the navbar. Phones show ads there; here it holds the announcement of a maintenance. */
export const useAdMobStore = defineStore('adMob', {
  state: () => ({
    /** The page shown has no room for the strip. */
    adSlotHidden: true,
    /** What the last check of a free account has found, if it could tell. */
    adBlockDetected: false,
    adBlockCheckConclusive: false,
    /** Of the drawn banner, in pixels. */
    adBlockBannerHeight: 0,
  }),
  getters: {
    adSlotOccupant(state): 'maintenance' | 'adblock' | 'empty' | undefined {
      if (state.adSlotHidden) return undefined;
      if (useMaintenanceStore().slotBanner) return 'maintenance';
      const showsAds = platformCore.getPlatform() !== 'web' && !isPlanActive(useUserActionStore().subscription);
      return showsAds && state.adBlockDetected ? 'adblock' : 'empty';
    },
    maintenanceBannerShown(): boolean {
      if (this.adSlotOccupant === 'maintenance') return true;
      const onSlotPage = MAINTENANCE_SLOT_PAGES.includes(useUserActionStore().currentPage);
      return onSlotPage && useMaintenanceStore().slotBanner !== null;
    },
  },
  actions: {
    setAdSlotHidden(hidden: boolean): void {
      this.adSlotHidden = hidden;
    },
    setAdBlockBannerHeight(height: number): void {
      this.adBlockBannerHeight = height;
    },
  },
});
