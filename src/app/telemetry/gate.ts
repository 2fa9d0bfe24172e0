import type { Transports } from '@grafana/faro-web-sdk';
import type { preferences as Preferences } from '../platform/preferences';
import { redactTelemetry } from './redact';

const CHOICE = 'telemetry_consent';
const MAX_HELD = 500;

type Item = Parameters<Transports['execute']>[0];
export type GateTransports = Pick<Transports, 'execute' | 'pause' | 'unpause' | 'isPaused'>;
export type GateState = 'open' | 'closed' | 'unknown';

export interface GateOptions {
  preferences: Pick<typeof Preferences, 'get' | 'set'>;
  /** Whatever else waits for the gate has to be dropped. */
  onClosed?: () => void;
}

/** Nothing leaves without the user's consent and the server's switch; until both are known, the items wait. */
export function createTelemetryGate({ preferences, onClosed }: GateOptions) {
  let consent: boolean | null = null;
  let remoteSwitch: boolean | null = null;
  let held: Item[] = [];
  let transports: GateTransports | undefined;

  function state(): GateState {
    if (consent === false || remoteSwitch === false) return 'closed';
    return consent && remoteSwitch ? 'open' : 'unknown';
  }

  function applyTelemetryGate(): void {
    if (state() === 'closed') {
      held = [];
      onClosed?.();
      transports?.pause();
      return;
    }
    // Each call would start one more of the SDK's timers.
    if (transports?.isPaused()) transports.unpause();
    if (state() !== 'open' || !transports) return;
    const items = held;
    held = [];
    for (const item of items) {
      try {
        transports.execute(item);
      } catch (error) {
        console.debug('Could not send a held telemetry item:', error);
      }
    }
  }

  return {
    state,
    applyTelemetryGate,

    /** The transports of the SDK, once it runs. */
    attach(sdkTransports: GateTransports): void {
      transports = sdkTransports;
      applyTelemetryGate();
    },

    /** Called by the SDK with each item that is about to leave. */
    telemetryGate(item: Item): Item | null {
      const current = state();
      if (current === 'open') return redactTelemetry(item);
      if (current === 'unknown') held = [...held, item].slice(-MAX_HELD);
      return null;
    },

    setRemoteTelemetrySwitch(value: unknown): void {
      remoteSwitch = typeof value === 'boolean' ? value : null;
      applyTelemetryGate();
    },

    hasTelemetryConsent: (): boolean => consent !== false,

    async readTelemetryConsent(): Promise<boolean> {
      let stored = false; // a choice that can't be read may have been a no
      try {
        stored = (await preferences.get({ key: CHOICE })).value !== 'false';
      } catch (error) {
        console.debug('Could not read the telemetry choice:', error);
      }
      consent ??= stored; // the user may have chosen meanwhile
      applyTelemetryGate();
      return consent;
    },

    async setTelemetryConsent(value: boolean): Promise<void> {
      consent = Boolean(value);
      applyTelemetryGate();
      try {
        await preferences.set({ key: CHOICE, value: String(consent) });
      } catch (error) {
        console.debug('Could not save the telemetry choice:', error);
      }
    },
  };
}
