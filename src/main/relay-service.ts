import type { RelayServiceClient } from '../shared/ipc-client';
import type { Logger } from '../shared/log';
import type { RelayStatus } from '../shared/relay-status';
import { isNewer } from '../shared/version';
import { errorReason } from './error-reason';
import type { ServiceControl } from './service-control';

export interface RelayServiceOptions {
  serviceControl: ServiceControl;
  relay: Pick<RelayServiceClient, 'call' | 'start' | 'stop' | 'lastError'>;
  /** The app's version. */
  version: string;
  log: Pick<Logger, 'info' | 'warn'>;
  /** A later look has found the service installed, or not installed any more. */
  onChange: () => void;
}

/** The relay service as this app looks after it: installed, running and of the app's version. */
export class RelayService {
  readonly #options: RelayServiceOptions;
  /** The last answer where the system takes its time to tell. */
  #installedCache?: boolean;
  /** The service's version that was last acted upon. */
  #versionMismatch?: string;
  #installation?: Promise<void>;

  constructor(options: RelayServiceOptions) {
    this.#options = options;
  }

  /** For this user. Answers at once; `onChange` follows when that was wrong. */
  serviceInstalled(): boolean {
    const { serviceControl, relay } = this.#options;
    // Another Windows user's: its key can be read by those who have installed it.
    if (serviceControl.kind === 'windows-service' && relay.lastError?.code === 'no-key') return false;
    try {
      const answer = serviceControl.isInstalled();
      if (typeof answer === 'boolean') return answer;
      answer.then(
        (installed) => {
          if (installed === this.#installedCache) return;
          this.#installedCache = installed;
          this.#options.onChange();
        },
        () => {}, // the last answer holds
      );
      return this.#installedCache ?? false;
    } catch {
      return false;
    }
  }

  /** A second request, as of a double click, joins the first. */
  installService(): Promise<void> {
    this.#installation ??= this.#install().finally(() => {
      this.#installation = undefined;
    });
    return this.#installation;
  }

  async #install(): Promise<void> {
    await this.#options.serviceControl.install();
    this.#installedCache = true;
    this.#reconnect();
  }

  async uninstallService(): Promise<void> {
    await this.#options.serviceControl.uninstall();
    this.#installedCache = false;
    this.#reconnect();
  }

  /** Where the app itself has to start the service, starts it if need be. */
  async ensureRelayRunning(): Promise<void> {
    try {
      await this.#options.serviceControl.ensureRunning?.();
    } catch (error) {
      this.#options.log.warn(`Could not start the relay: ${errorReason(error)}`);
    }
  }

  /** An app update replaces the service's program, but the old one runs until it restarts. */
  followVersion(status: RelayStatus | null): void {
    const { version, log } = this.#options;
    const running = status?.version;
    if (!running || running === version || running === this.#versionMismatch) return;
    this.#versionMismatch = running;
    if (isNewer(version, running)) {
      log.info(
        `The relay service still runs ${running} (this app is ${version}): asking it to restart for the new version`,
      );
      void this.requestRelayRestart();
    } else {
      log.info(`The relay service runs ${running}, newer than this app (${version})`);
    }
  }

  async requestRelayRestart(): Promise<void> {
    const { relay, version, log } = this.#options;
    try {
      const answer: unknown = await relay.call('restartForUpdate', { version });
      // Some services answer the word alone.
      const result = typeof answer === 'string' ? answer : (answer as { result?: string } | null)?.result;
      if (result) {
        // Whatever it says: a reset now could end a running stream.
        if (result !== 'restarting') log.info(`The relay service answered the update restart: ${result}`);
        return;
      }
    } catch (error) {
      log.warn(`The relay service did not take the update restart: ${errorReason(error)}`);
    }
    await this.resetService();
  }

  async resetService(): Promise<void> {
    const { serviceControl, log } = this.#options;
    log.info('Resetting the relay service for the new version');
    try {
      await serviceControl.reset();
    } catch (error) {
      log.warn(`Could not reset the relay service: ${errorReason(error)}`);
    }
  }

  /** At once, rather than at the client's next attempt. */
  #reconnect(): void {
    this.#options.relay.stop();
    this.#options.relay.start();
  }
}
