import { defineStore } from 'pinia';
import type { PageName } from '../kit/navigation';
import { useMaintenanceStore } from './maintenance';
import { useUserActionStore } from './userAction';

/** These pages have no top slot, and show the announcement of a maintenance all the same. */
const MAINTENANCE_SLOT_PAGES: readonly (PageName | '')[] = ['login', 'register'];

/** The strip below the navbar. Phones show ads there; here it only ever holds the announcement of a maintenance. */
export const useAdMobStore = defineStore('adMob', {
  state: () => ({
    /** The page shown has no room for the strip. */
    adSlotHidden: true,
  }),
  getters: {
    adSlotOccupant(state): 'maintenance' | 'empty' | undefined {
      if (state.adSlotHidden) return undefined;
      return useMaintenanceStore().slotBanner ? 'maintenance' : 'empty';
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
  },
});
