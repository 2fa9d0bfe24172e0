import { isAxiosError } from 'axios';
import { defineStore } from 'pinia';
import { describeFailure } from '../services/httpClient';
import { fetchLegalStatus, type LegalRecord, postLegalAcceptance } from '../services/legalApi';
import { followSession } from '../services/sessionGeneration';
import { isRecent } from '../util/timers';

/** The least time between two checks that nobody forces, while nothing waits to be accepted. */
export const LEGAL_CHECK_INTERVAL_MS = 600_000;

/** The check under way, and for whom. */
let running: { token: string; check: Promise<void> } | undefined;
let generation = 0;
/** How many were recorded: a status that was asked for before the latest one knows nothing of it. */
let acceptances = 0;

async function recordAcceptance(token: string, document: LegalRecord): Promise<void> {
  const { id, version } = document;
  await postLegalAcceptance(token, id, version);
  acceptances += 1;
  Object.assign(document, { accepted: version, acceptedAt: new Date().toISOString() });
}

/** Turns false with the next reset or sign-out. */
function followStore(): () => boolean {
  const mine = generation;
  const isSession = followSession();
  return () => mine === generation && isSession();
}

const pick = (documents: LegalRecord[], ids: string[]): LegalRecord[] =>
  ids.flatMap((id) => documents.find((document) => document.id === id) ?? []);

/** What the user still has to accept of the service's legal documents, or is told about. */
export const useLegalStore = defineStore('legal', {
  state: () => ({
    documents: [] as LegalRecord[],
    required: [] as string[],
    notices: [] as string[],
    /** When the last answer came. */
    lastCheck: 0,
    accepting: false,
    acceptError: false,
  }),
  getters: {
    gateOpen: (state): boolean => state.required.length > 0,
    requiredDocuments: (state): LegalRecord[] => pick(state.documents, state.required),
    noticeDocuments: (state): LegalRecord[] => pick(state.documents, state.notices),
  },
  actions: {
    /** Never fails. Returns nothing when there is nothing to ask. */
    check(token: string | null | undefined, { force = false } = {}): Promise<void> | undefined {
      if (!token) return undefined;
      if (running?.token === token) return running.check;
      if (!force && !this.gateOpen && isRecent(this.lastCheck, LEGAL_CHECK_INTERVAL_MS)) return undefined;
      const mine = { token, check: this._check(token) };
      running = mine;
      void mine.check.then(() => {
        if (running === mine) running = undefined;
      });
      return mine.check;
    },

    async _check(token: string): Promise<void> {
      const isCurrent = followStore();
      const before = acceptances;
      try {
        const { documents, required, notices } = await fetchLegalStatus(token);
        if (!isCurrent()) return;
        if (before !== acceptances) return await this._check(token);
        this.documents = documents ?? [];
        this.required = required ?? [];
        this.notices = notices ?? [];
        this.lastCheck = Date.now();
      } catch (error) {
        console.warn('Legal status check failed:', describeFailure(error));
      }
    },

    resetState(): void {
      generation += 1;
      running = undefined;
      this.$reset();
    },

    /** One after the other; answers whether all were recorded. */
    async acceptRequired(token: string): Promise<boolean> {
      const isCurrent = followStore();
      this.accepting = true;
      this.acceptError = false;
      try {
        for (const document of this.requiredDocuments) {
          await recordAcceptance(token, document);
          if (!isCurrent()) return false;
          this.required = this.required.filter((id) => id !== document.id);
        }
        if (!this.gateOpen) return true;
        // What is left has no record to show or to accept; perhaps the server knows more by now.
        await this.check(token, { force: true });
        if (isCurrent()) this.acceptError = this.gateOpen;
        return !this.gateOpen;
      } catch (error) {
        console.warn('Legal acceptance failed:', describeFailure(error));
        if (!isCurrent()) return false;
        this.acceptError = true;
        // A newer version applies meanwhile.
        if (isAxiosError(error) && error.response?.status === 409) await this.check(token, { force: true });
        return false;
      } finally {
        if (isCurrent()) this.accepting = false;
      }
    },

    /** Hides the notices at once; what can't be recorded comes back with the next check. */
    async dismissNotices(token: string): Promise<void> {
      const isCurrent = followStore();
      const dismissed = this.noticeDocuments;
      this.notices = [];
      await Promise.all(
        dismissed.map(async (document) => {
          try {
            await recordAcceptance(token, document);
            // A status from before may have brought it back meanwhile.
            if (isCurrent()) this.notices = this.notices.filter((id) => id !== document.id);
          } catch (error) {
            console.warn('Legal notice dismissal not recorded:', describeFailure(error));
          }
        }),
      );
    },
  },
});
