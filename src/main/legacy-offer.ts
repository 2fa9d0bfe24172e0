import type { MessageBoxOptions } from 'electron';
import type { StateStore } from '../service/state-store';
import type { Translate } from '../shared/i18n';
import type { Logger } from '../shared/log';
import { errorReason } from './error-reason';
import { LEGACY_NAME, type LegacyInstall } from './legacy-cleanup';
import type { ServiceControl } from './service-control';

export interface LegacyOfferOptions {
  legacyInstall?: LegacyInstall;
  serviceControl: Pick<ServiceControl, 'isInstalled'>;
  settings: StateStore;
  /** Answers the number of the button. */
  showBox: (box: MessageBoxOptions) => Promise<number>;
  log: Pick<Logger, 'info' | 'warn'>;
  platform: string;
  t: Translate;
}

/** Offers to remove the app's install under its former name. */
export class LegacyOffer {
  readonly #options: LegacyOfferOptions;
  #offeringLegacyCleanup = false;

  constructor(options: LegacyOfferOptions) {
    this.#options = options;
  }

  /** Answers whether the old install was removed. Never fails. */
  async offerLegacyCleanup(): Promise<boolean> {
    const { legacyInstall, serviceControl, log } = this.#options;
    if (!legacyInstall || !this.#isWanted()) return false;
    try {
      // Installing this app's service has stopped the old one, so that removing that never ends the sharing.
      if (!(await serviceControl.isInstalled())) return false;
      if (!(await legacyInstall.find()).found) return false;
      if (!this.#isWanted()) return false; // another offer came first
      this.#offeringLegacyCleanup = true;
      try {
        return (await this.#ask()) && (await this.#remove(legacyInstall));
      } finally {
        this.#offeringLegacyCleanup = false;
      }
    } catch (error) {
      log.warn(`Old install cleanup failed: ${errorReason(error)}`);
      return false;
    }
  }

  #isWanted(): boolean {
    return !this.#offeringLegacyCleanup && !this.#options.settings.get('legacyCleanupDeclined');
  }

  async #ask(): Promise<boolean> {
    const { showBox, settings, platform, t } = this.#options;
    const answer = await showBox({
      type: 'question',
      buttons: [t('legacy.remove'), t('legacy.notNow'), t('legacy.dontAsk')],
      defaultId: 0,
      cancelId: 1,
      message: t('legacy.title'),
      detail: t(platform === 'win32' ? 'legacy.detailWindows' : 'legacy.detail'),
    });
    if (answer === 2) settings.set('legacyCleanupDeclined', true);
    return answer === 0;
  }

  async #remove(legacyInstall: LegacyInstall): Promise<boolean> {
    const { showBox, log, t } = this.#options;
    const { failed } = await legacyInstall.remove();
    log.info(`Old ${LEGACY_NAME} install removed${failed.length ? `, except ${failed.length} item(s)` : ''}`);
    if (failed.length) {
      await showBox({
        type: 'warning',
        message: t('legacy.failedTitle'),
        detail: [t('legacy.failedDetail'), ...failed].join('\n'),
      });
    }
    return true;
  }
}
