// How good the link to a camera is: 0 to 4 bars with the reason that keeps them from being more.

import { isAboutCamera, knownValue, type PeerMessage } from './peerMessage';
import { finiteNumber } from './webrtcStats';

export const MAX_BARS = 4;
/** A camera that is passed on by a relay service never gets more. */
export const RELAY_SERVED_BARS = 3;

/** Each step that a value does not beat costs a bar. */
export const LINK_THRESHOLDS = {
  lossPct: { better: 'lower', steps: [1, 3, 8, 15] },
  rttMs: { better: 'lower', steps: [150, 300, 600, 1200] },
  jitterMs: { better: 'lower', steps: [30, 60, 120, 250] },
  wifiRssi: { better: 'higher', steps: [-55, -67, -75, -85] },
  uplinkKbps: { better: 'higher', steps: [300, 200, 100, 50] },
} as const;

export const LINK_SMOOTHING = { alpha: 0.3, step: 0.75, minSamples: 3 };

export const LINK_TIMING = {
  sampleIntervalMs: 2_000,
  reportIntervalMs: 5_000,
  reportStaleMs: 20_000,
  stallMs: 3_000,
  minPacketsForLoss: 20,
  reconnectWindowMs: 120_000,
};

export const NETWORK_TYPES = ['wifi', 'cellular', 'ethernet', 'other', 'unknown'] as const;
export type NetworkKind = (typeof NETWORK_TYPES)[number];

/** Of equally bad ones the earlier is shown. */
export const LINK_REASONS = [
  'stalled',
  'weakWifi',
  'weakCellular',
  'cameraLink',
  'cameraUpload',
  'packetsLost',
  'slow',
  'unsteady',
  'reconnected',
  'relayed',
] as const;
export type LinkReason = (typeof LINK_REASONS)[number] | 'good' | 'measuring';

/** What the viewer measured itself in one interval. */
export interface LinkSample {
  stalled: boolean;
  rttMs?: number;
  jitterMs?: number;
  lossPct?: number;
  /** Failures of the connection in the last minutes. */
  reconnects?: number;
}

/** What the camera's side told of its own network. */
export interface LinkReport {
  network: NetworkKind;
  wifiRssi?: number;
  wifiLevel?: number;
  cellularLevel?: number;
  uplinkKbps?: number;
  sourceLossPct?: number;
  sourceJitterMs?: number;
  sourceStalled?: boolean;
}

export interface LinkQuality {
  /** None while measuring. */
  bars: number | undefined;
  reason: LinkReason;
}
type Score = LinkQuality & { bars: number };

const isNumber = (value: number | undefined): value is number => finiteNumber(value) !== undefined;

function metricBars(metric: keyof typeof LINK_THRESHOLDS, value: number | undefined): number | undefined {
  if (!isNumber(value)) return undefined;
  const { better, steps } = LINK_THRESHOLDS[metric];
  const beaten = steps.findIndex((step) => (better === 'lower' ? value < step : value >= step));
  return beaten === -1 ? 0 : MAX_BARS - beaten;
}

const levelBars = (level: number | undefined): number | undefined =>
  isNumber(level) ? Math.min(MAX_BARS, Math.max(0, Math.round(level))) : undefined;

const reconnectBars = (reconnects: number | undefined): number | undefined =>
  isNumber(reconnects) && reconnects > 0 ? Math.max(1, MAX_BARS - Math.round(reconnects)) : undefined;

function lowest(...bars: (number | undefined)[]): number | undefined {
  const known = bars.filter(isNumber);
  return known.length ? Math.min(...known) : undefined;
}

export function scoreLinkQuality(sample: LinkSample, report: Partial<LinkReport> = {}, relayServed = false): Score {
  // The way from a relay service on this network says nothing of the camera's own link.
  const own: Omit<LinkSample, 'stalled'> = relayServed ? { reconnects: sample.reconnects } : sample;
  const scores: Record<(typeof LINK_REASONS)[number], number | undefined> = {
    stalled: sample.stalled || report.sourceStalled === true ? 0 : undefined,
    weakWifi: metricBars('wifiRssi', report.wifiRssi) ?? levelBars(report.wifiLevel),
    weakCellular: levelBars(report.cellularLevel),
    cameraLink: lowest(metricBars('lossPct', report.sourceLossPct), metricBars('jitterMs', report.sourceJitterMs)),
    cameraUpload: metricBars('uplinkKbps', report.uplinkKbps),
    packetsLost: metricBars('lossPct', own.lossPct),
    slow: metricBars('rttMs', own.rttMs),
    unsteady: metricBars('jitterMs', own.jitterMs),
    reconnected: reconnectBars(own.reconnects),
    relayed: relayServed ? RELAY_SERVED_BARS : undefined,
  };
  let worst: Score = { bars: MAX_BARS, reason: 'good' };
  for (const reason of LINK_REASONS) {
    const bars = scores[reason] ?? MAX_BARS;
    if (bars < worst.bars) worst = { bars, reason };
  }
  return worst;
}

/** Keeps the bars from flickering: they follow an average, and only when it has clearly left them. */
export class LinkQualitySmoother {
  readonly #options: typeof LINK_SMOOTHING;
  #samples = 0;
  #average = 0;
  #bars: number | undefined;
  #reason: LinkReason | undefined;

  constructor(options: Partial<typeof LINK_SMOOTHING> = {}) {
    this.#options = { ...LINK_SMOOTHING, ...options };
  }

  get value(): LinkQuality {
    if (this.#bars === undefined) return { bars: undefined, reason: 'measuring' };
    return { bars: this.#bars, reason: this.#bars === MAX_BARS ? 'good' : (this.#reason ?? 'good') };
  }

  push({ bars, reason }: Score): LinkQuality {
    const { alpha, minSamples } = this.#options;
    if (reason === 'stalled') {
      // A picture that stands still shows at once.
      this.#samples = Math.max(this.#samples, minSamples);
      this.#average = 0;
      this.#bars = 0;
      this.#reason = reason;
      return this.value;
    }
    this.#average = this.#samples === 0 ? bars : this.#average + alpha * (bars - this.#average);
    this.#samples += 1;
    if (bars < MAX_BARS) this.#reason = reason;
    if (this.#samples >= minSamples) this.#bars = this.#follow(this.#bars);
    return this.value;
  }

  reset(): void {
    this.#samples = 0;
    this.#average = 0;
    this.#bars = undefined;
    this.#reason = undefined;
  }

  #follow(shown: number | undefined): number {
    const { step } = this.#options;
    if (shown === undefined) return Math.floor(this.#average + 0.5);
    if (this.#average >= shown + step) return Math.min(MAX_BARS, Math.floor(this.#average + 1 - step));
    if (this.#average <= shown - step) return Math.max(0, Math.ceil(this.#average - 1 + step));
    return shown;
  }
}

/** Reads a 'link-quality' message about the camera; fields that make no sense are left out. */
export function parseLinkReport(message: PeerMessage, camera: string): LinkReport | undefined {
  if (message.type !== 'link-quality' || !isAboutCamera(message, camera)) return undefined;
  const within = (value: unknown, lowest: number, highest = Number.POSITIVE_INFINITY) => {
    const number = finiteNumber(value);
    return number !== undefined && number >= lowest && number <= highest ? number : undefined;
  };
  const rounded = (value: number | undefined) => (value === undefined ? undefined : Math.round(value));
  const fields = {
    wifiRssi: rounded(within(message.wifiRssi, -127, 0)),
    wifiLevel: levelBars(finiteNumber(message.wifiLevel)),
    cellularLevel: levelBars(finiteNumber(message.cellularLevel)),
    uplinkKbps: rounded(within(message.uplinkKbps, 0)),
    sourceLossPct: within(message.sourceLossPct, 0),
    sourceJitterMs: within(message.sourceJitterMs, 0),
    sourceStalled: typeof message.sourceStalled === 'boolean' ? message.sourceStalled : undefined,
  };
  const valid = Object.entries(fields).filter(([, value]) => value !== undefined);
  return { network: knownValue(NETWORK_TYPES, message.network, 'unknown'), ...Object.fromEntries(valid) };
}

/** What the platform tells of the computer's network. Few browsers have it, and the compiler's types lack it. */
export interface NetworkInformation extends EventTarget {
  readonly type?: string;
}

export const networkInformation = (): NetworkInformation | undefined =>
  (globalThis.navigator as { connection?: NetworkInformation } | undefined)?.connection;

export function networkKind(connection: Pick<NetworkInformation, 'type'> | undefined): NetworkKind {
  const type = connection?.type;
  if (type === 'wifi' || type === 'cellular' || type === 'ethernet') return type;
  return ['bluetooth', 'wimax', 'mixed', 'other'].includes(type ?? '') ? 'other' : 'unknown';
}

export type LinkTone = 'good' | 'fair' | 'poor' | 'unknown';

export function linkTone(bars: number | undefined): LinkTone {
  if (bars === undefined) return 'unknown';
  if (bars >= 3) return 'good';
  return bars === 2 ? 'fair' : 'poor';
}
