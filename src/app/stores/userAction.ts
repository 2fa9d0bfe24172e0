import { defineStore } from 'pinia';
import type { PageName } from '../kit/navigation';
import {
  fetchSubscription,
  fetchUserProfile,
  type Subscription,
  saveUserProfile,
  type UserProfile,
} from '../services/accountApi';
import { describeFailure } from '../services/httpClient';
import { followSession } from '../services/sessionGeneration';

/** How many profiles were saved: an answer that was asked for before the last one is out of date. */
let saves = 0;

/** What the user looks at, and who the user is to the service. */
export const useUserActionStore = defineStore('userAction', {
  state: () => ({
    /** The page shown; empty until there is one. */
    currentPage: '' as PageName | '',
    profile: null as UserProfile | null,
    subscription: null as Subscription | null,
    profileError: null as unknown,
  }),
  actions: {
    setCurrentPage(name: PageName): void {
      this.currentPage = name;
    },

    async getUserProfile(token: string): Promise<UserProfile | null> {
      const isCurrent = followSession();
      const before = saves;
      try {
        const profile = await fetchUserProfile(token);
        if (!isCurrent()) return null;
        if (before !== saves) return this.profile;
        this.profileError = null;
        this.profile = profile;
        return profile;
      } catch (error) {
        console.log('Error fetching user profile:', describeFailure(error));
        if (isCurrent()) this.profileError = error;
        return null;
      }
    },

    /** Gives the profile as it is afterwards, and nothing only when it could not be saved. */
    async updateUserProfile(token: string, changes: UserProfile): Promise<UserProfile | null> {
      const isCurrent = followSession();
      try {
        await saveUserProfile(token, changes);
      } catch (error) {
        console.log('Error updating user profile:', describeFailure(error));
        if (isCurrent()) this.profileError = error;
        return null;
      }
      if (!isCurrent()) return null;
      saves += 1;
      this.profileError = null;
      this.profile = { ...this.profile, ...changes };
      await this.getUserProfile(token);
      return this.profile;
    },

    async getUserSubscription(token: string | null | undefined, force = false): Promise<Subscription | null> {
      if (!token) return null;
      if (this.subscription && !force) return this.subscription;
      const isCurrent = followSession();
      try {
        const subscription = await fetchSubscription(token);
        if (!isCurrent()) return null;
        this.subscription = subscription;
        return subscription;
      } catch (error) {
        console.log('Error fetching user subscription:', describeFailure(error));
        return null;
      }
    },
  },
});
