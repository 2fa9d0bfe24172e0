import type { PowerSaveBlocker } from 'electron';
import type { Logger } from '../shared/log';

export interface WakeLockOptions {
  powerSaveBlocker: Pick<PowerSaveBlocker, 'start' | 'stop'> & Partial<Pick<PowerSaveBlocker, 'isStarted'>>;
  log: Pick<Logger, 'warn'>;
  /** For the log. */
  purpose: string;
  /** The display, too, which may else go dark. */
  withDisplay?: boolean;
}

/** Keeps the computer from falling asleep by itself. */
export class WakeLock {
  readonly #options: WakeLockOptions;
  #blocker: number | undefined;

  constructor(options: WakeLockOptions) {
    this.#options = options;
  }

  hold(): void {
    const { powerSaveBlocker, log, purpose, withDisplay } = this.#options;
    if (this.#blocker !== undefined && powerSaveBlocker.isStarted?.(this.#blocker) !== false) return;
    this.#blocker = undefined;
    try {
      this.#blocker = powerSaveBlocker.start(withDisplay ? 'prevent-display-sleep' : 'prevent-app-suspension');
    } catch (error) {
      log.warn(`${purpose}: could not keep the app awake (${(error as Error).message})`);
    }
  }

  release(): void {
    if (this.#blocker === undefined) return;
    try {
      this.#options.powerSaveBlocker.stop(this.#blocker);
    } catch {
      // It had been stopped already.
    }
    this.#blocker = undefined;
  }
}
