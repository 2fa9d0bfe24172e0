import type { DesktopConfig } from '../shared/config';
import type { RelayServiceClient } from '../shared/ipc-client';
import type { Logger } from '../shared/log';
import type { RelayStatus } from '../shared/relay-status';
import { errorReason } from './error-reason';
import type { OpenLoopback } from './loopback';
import { type RelayFlow, relaySignIn, startRelaySignIn } from './sign-in';

export interface RelaySignInsOptions {
  config: DesktopConfig;
  relay: Pick<RelayServiceClient, 'call'>;
  openExternal: (url: string) => Promise<void>;
  openLoopback: OpenLoopback;
  getStatus: () => RelayStatus | null;
  log: Pick<Logger, 'info'>;
  /** A silent sign-in has ended, in whatever way. */
  onChainEnd: () => void;
}

/** Signs the relay service in. Its tokens go from the identity provider to the service, and never to a page. */
export class RelaySignIns {
  readonly #options: RelaySignInsOptions;
  #relaySignInChained = false;

  constructor(options: RelaySignInsOptions) {
    this.#options = options;
  }

  /** Opens the browser; answers what the relay service answers. */
  async signInRelay(loginHint?: string): Promise<unknown> {
    const { config, relay, openExternal, openLoopback, getStatus } = this.#options;
    const hint = loginHint || getStatus()?.user?.email;
    const tokens = await relaySignIn({ config, openExternal, openLoopback, loginHint: hint });
    return relay.call('signIn', { tokens });
  }

  /**
   * Signs a signed-out relay service in with the window's sign-in, which the browser still remembers. Answers the page
   * that the browser goes on to.
   */
  async chainRelaySignIn(): Promise<string | undefined> {
    const { config, openLoopback, getStatus } = this.#options;
    if (getStatus()?.state !== 'signed-out' || this.#relaySignInChained) return undefined;
    this.#relaySignInChained = true;
    try {
      const flow = await startRelaySignIn({ config, openLoopback, prompt: 'none' });
      void this.#complete(flow);
      return flow.url;
    } catch (error) {
      this.#relaySignInChained = false;
      throw error;
    }
  }

  async #complete(flow: RelayFlow): Promise<void> {
    const { relay, log, onChainEnd } = this.#options;
    try {
      await relay.call('signIn', { tokens: await flow.complete() });
      log.info("The relay service signed in with the window's sign-in");
    } catch (error) {
      log.info(`The relay service did not sign in with the window's sign-in: ${errorReason(error)}`);
    }
    this.#relaySignInChained = false;
    onChainEnd();
  }
}
