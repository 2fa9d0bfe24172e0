import { delayAfter } from '../../shared/delay';
import { settleWithin } from '../../shared/settle-within';

/** The least time between a failed refresh and the next one, after 1, 2, 3, and 4 or more failures. */
const RETRY_DELAYS_MS = [5_000, 15_000, 30_000, 60_000];
/** The same when the network or the window is back. */
const RETRY_SOON_MS = 2_000;
/** How long anyone waits for an answer. One that comes later still counts. */
const PATIENCE_MS = 15_000;

interface Options {
  /**
   * Asks for new tokens and keeps them. False when nobody is signed in; fails when a later try may succeed. Once the
   * given test turns false, whatever comes belongs to a session that is over.
   */
  renew(isCurrent: () => boolean): Promise<boolean>;
  onFailure(error: unknown): void;
}

/**
 * Decides when the session's tokens are renewed: one request at a time for all who ask, and growing gaps after
 * failures. A refresh token may count only once, so no second request starts before the first one has ended.
 */
export class TokenRefresh {
  #options: Options;
  #request: Promise<boolean> | undefined;
  #failures = 0;
  #startedAt = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(options: Options) {
    this.#options = options;
  }

  /** Answers whether new tokens are in place; false at once as long as it is too early for another try. */
  run(patienceMs = PATIENCE_MS): Promise<boolean> {
    if (!this.#request && this.#msToWait() > 0) return Promise.resolve(false);
    return settleWithin(this.#request ?? this.#start(), patienceMs, false);
  }

  /** An occasion to try a failed refresh again before its time. */
  async retrySoon(): Promise<void> {
    if (this.#failures === 0 || this.#request || performance.now() - this.#startedAt < RETRY_SOON_MS) return;
    await this.#start();
  }

  /** Settles when no request runs. */
  async ended(): Promise<void> {
    await this.#request;
  }

  /** Forgets the session, and with it the request that runs. */
  reset(): void {
    clearTimeout(this.#retry);
    this.#request = undefined;
    this.#failures = 0;
  }

  #msToWait(): number {
    if (this.#failures === 0) return 0;
    return this.#startedAt + delayAfter(this.#failures - 1, RETRY_DELAYS_MS) - performance.now();
  }

  #start(): Promise<boolean> {
    clearTimeout(this.#retry);
    this.#startedAt = performance.now();
    const request: Promise<boolean> = Promise.resolve().then(() => this.#renew(() => request === this.#request));
    this.#request = request;
    return request;
  }

  async #renew(isCurrent: () => boolean): Promise<boolean> {
    try {
      const renewed = await this.#options.renew(isCurrent);
      if (isCurrent()) this.reset();
      return renewed;
    } catch (error) {
      if (!isCurrent()) return false;
      this.#request = undefined;
      this.#failures += 1;
      // Not by way of `run`, for which a timer that fires a little early would come too soon.
      this.#retry = setTimeout(() => void this.#start(), Math.max(this.#msToWait(), 0));
      this.#options.onFailure(error);
      return false;
    }
  }
}
