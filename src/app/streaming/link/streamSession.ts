import { LINK_TIMING, type NetworkKind } from './linkQuality';
import { findSelectedPair, findVideoEntry, finiteNumber, type StatsEntry, statsEntries } from './webrtcStats';

export const END_REASONS = [
  'stopped',
  'background',
  'peer_left',
  'failed',
  'signed_out',
  'app_exit',
  'killed',
] as const;
export type EndReason = (typeof END_REASONS)[number];

export const CAMERA_KINDS = ['phone', 'ip_relay', 'ip_direct'] as const;
export type CameraKind = (typeof CAMERA_KINDS)[number];

export type StreamRole = 'camera' | 'parent';

/** One measurement for the telemetry. */
export interface SessionItem {
  values: Record<string, number>;
  context: Record<string, string>;
}

/** The counters of one report; those of a camera are about what it sends. */
interface Counters {
  videoBytes?: number;
  frames?: number;
  packets?: number;
  lost?: number;
  allBytes: number;
}

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0);
const round = (value: number, places = 0): number => Math.round(value * 10 ** places) / 10 ** places;
const seconds = (ms: number): number => round(ms / 1000, 1);

/** The mean of numbers that are not kept. A stream may last for weeks, and is measured every few seconds. */
class Mean {
  #total = 0;
  #count = 0;

  add(number: number): void {
    this.#total += number;
    this.#count += 1;
  }

  get value(): number {
    return this.#total / this.#count;
  }
}

/** By nearest rank, of numbers with how often each has come. */
function percentile(counts: ReadonlyMap<number, number>, share: number): number {
  let rank = Math.max(1, Math.ceil(share * sum([...counts.values()])));
  for (const [number, count] of [...counts].sort(([a], [b]) => a - b)) {
    rank -= count;
    if (rank <= 0) return number;
  }
  return Number.NaN;
}

const growth = (now: number | undefined, before: number | undefined): number | undefined =>
  now !== undefined && before !== undefined && now >= before ? now - before : undefined;

/** The record of one live stream, from its opening to its end, over all its connections. */
export class StreamSession {
  readonly role: StreamRole;
  readonly cameraKind: CameraKind;
  readonly id: string;
  network: NetworkKind = 'unknown';
  startedAt: number | undefined;
  peers = 0;
  reconnects = 0;
  firstFrameMs: number | undefined;

  #connectedSince: number | undefined;
  #connectedMs = 0;
  readonly #paths = new Set<'direct' | 'relay'>();
  #previous: Counters | undefined;
  #lastSampleAt: number | undefined;
  #sampledMs = 0;
  #videoBytes = 0;
  #allBytes = 0;
  #frames = 0;
  #framesMeasured = false;
  #packets = 0;
  #lost = 0;
  /** How many intervals had each rate, in whole kbit/s. */
  readonly #bitrates = new Map<number, number>();
  readonly #rtts = new Mean();
  readonly #jitters = new Mean();
  readonly #bars = new Mean();
  #relayMs = 0;
  #freezeCount = 0;
  #freezeMs = 0;
  #lastFrameAt: number | undefined;
  #frozen = false;

  constructor(role: StreamRole, cameraKind?: CameraKind, id: string = crypto.randomUUID()) {
    this.role = role;
    this.cameraKind = cameraKind && CAMERA_KINDS.includes(cameraKind) ? cameraKind : 'phone';
    this.id = id;
  }

  get connected(): boolean {
    return this.#connectedSince !== undefined;
  }

  start(now = Date.now()): this {
    this.startedAt = now;
    return this;
  }

  /** A connection begins; its counters start anew. */
  newPeer(now = Date.now()): void {
    if (this.peers > 0) this.reconnects += 1;
    this.peers += 1;
    this.setConnected(false, now);
    this.#previous = undefined;
    this.#lastSampleAt = undefined;
    this.#lastFrameAt = undefined;
    this.#frozen = false;
  }

  setConnected(connected: boolean, now = Date.now()): void {
    if (connected === this.connected) return;
    if (connected) {
      this.#connectedSince = now;
      this.#lastFrameAt = now;
    } else {
      this.#endFreeze(now);
      this.#connectedMs = this.#connectedMsAt(now);
      this.#connectedSince = undefined;
    }
  }

  markFirstFrame(now = Date.now()): void {
    if (this.startedAt !== undefined) this.firstFrameMs ??= Math.max(0, now - this.startedAt);
  }

  addBars(bars: number | undefined): void {
    if (bars !== undefined && Number.isFinite(bars)) this.#bars.add(bars);
  }

  /** Takes one report of the connection's statistics. */
  addStats(report: unknown, now = Date.now()): void {
    const entries = statsEntries(report);
    const video = findVideoEntry(entries, this.role === 'camera' ? 'outbound-rtp' : 'inbound-rtp');
    const counters = this.#readCounters(entries, video);
    const interval = this.#lastSampleAt === undefined ? 0 : now - this.#lastSampleAt;
    this.#addPath(entries, interval);
    const jitter = finiteNumber(video?.jitter);
    if (this.role === 'parent' && jitter !== undefined) this.#jitters.add(jitter * 1000);
    if (this.#previous) this.#addGrowth(counters, this.#previous, interval);
    this.#watchFrames(counters.frames, now);
    this.#previous = counters;
    this.#lastSampleAt = now;
  }

  /** The measurement as it is when the stream ends now. */
  toItem(reason: string, now = Date.now()): SessionItem {
    const connectedMs = this.#connectedMsAt(now);
    const values: Record<string, number | undefined> = {
      duration_s: seconds(this.startedAt === undefined ? 0 : now - this.startedAt),
      connected_s: seconds(connectedMs),
      reconnects: this.reconnects,
      ttff_ms: this.firstFrameMs,
      ...(this.#sampledMs > 0 && {
        bitrate_avg_kbps: round((this.#videoBytes * 8) / this.#sampledMs),
        bitrate_p10_kbps: percentile(this.#bitrates, 0.1),
        ...(this.#framesMeasured && { fps_avg: round((this.#frames * 1000) / this.#sampledMs, 1) }),
      }),
      ...(connectedMs > 0 &&
        this.#framesMeasured && {
          freeze_count: this.#freezeCount,
          freeze_s: seconds(this.#freezeMs + this.#runningFreezeMs(now)),
        }),
      ...(this.#packets > 0 && { packet_loss_pct: round((this.#lost / this.#packets) * 100, 1) }),
      rtt_avg_ms: round(this.#rtts.value),
      jitter_avg_ms: round(this.#jitters.value, 1),
      ...(this.#paths.size > 0 && { relay_s: seconds(Math.min(this.#relayMs, connectedMs)) }),
      bars_avg: round(this.#bars.value, 1),
      ...(this.#allBytes > 0 && { bytes_mb: round(this.#allBytes / 1_000_000, 2) }),
    };
    return {
      // The mean of nothing is no number.
      values: Object.fromEntries(
        Object.entries(values).filter((entry): entry is [string, number] => finiteNumber(entry[1]) !== undefined),
      ),
      context: {
        role: this.role,
        camera_kind: this.cameraKind,
        path: this.#path(connectedMs),
        network: this.network,
        end_reason: END_REASONS.includes(reason as EndReason) ? reason : 'stopped',
        stream_session_id: this.id,
      },
    };
  }

  #path(connectedMs: number): string {
    if (this.#paths.size > 1) return 'mixed';
    const [path] = this.#paths;
    return path ?? (this.peers > 0 && connectedMs > 0 ? 'direct' : 'none');
  }

  #connectedMsAt(now: number): number {
    return this.#connectedMs + (this.#connectedSince === undefined ? 0 : now - this.#connectedSince);
  }

  #readCounters(entries: StatsEntry[], video: StatsEntry | undefined): Counters {
    const total = (type: string, field: string) =>
      sum(entries.map((entry) => (entry.type === type ? (finiteNumber(entry[field]) ?? 0) : 0)));
    if (this.role === 'parent') {
      return {
        videoBytes: finiteNumber(video?.bytesReceived),
        frames: finiteNumber(video?.framesDecoded),
        packets: finiteNumber(video?.packetsReceived),
        lost: finiteNumber(video?.packetsLost),
        allBytes: total('inbound-rtp', 'bytesReceived'),
      };
    }
    return {
      videoBytes: finiteNumber(video?.bytesSent),
      frames: finiteNumber(video?.framesSent) ?? finiteNumber(video?.framesEncoded),
      packets: finiteNumber(video?.packetsSent),
      lost: finiteNumber(findVideoEntry(entries, 'remote-inbound-rtp')?.packetsLost),
      allBytes: total('outbound-rtp', 'bytesSent'),
    };
  }

  #addPath(entries: StatsEntry[], interval: number): void {
    const { pair, relayed } = findSelectedPair(entries);
    if (!pair) return;
    this.#paths.add(relayed ? 'relay' : 'direct');
    const rtt = finiteNumber(pair.currentRoundTripTime);
    if (rtt !== undefined) this.#rtts.add(rtt * 1000);
    if (relayed && interval > 0) this.#relayMs += interval;
  }

  #addGrowth(now: Counters, before: Counters, interval: number): void {
    this.#allBytes += growth(now.allBytes, before.allBytes) ?? 0;
    if (interval <= 0) return;
    const videoBytes = growth(now.videoBytes, before.videoBytes);
    if (videoBytes !== undefined) {
      this.#videoBytes += videoBytes;
      this.#sampledMs += interval;
      const bitrate = round((videoBytes * 8) / interval);
      this.#bitrates.set(bitrate, (this.#bitrates.get(bitrate) ?? 0) + 1);
    }
    const frames = growth(now.frames, before.frames);
    if (frames !== undefined) {
      this.#frames += frames;
      this.#framesMeasured = true;
    }
    const packets = growth(now.packets, before.packets);
    const lost = growth(now.lost, before.lost);
    if (packets !== undefined && lost !== undefined) {
      // Lost packets are among those sent, but not among those received.
      this.#packets += this.role === 'parent' ? packets + lost : packets;
      this.#lost += lost;
    }
  }

  #watchFrames(frames: number | undefined, now: number): void {
    if (frames === undefined || !this.connected) return;
    if (frames > (this.#previous?.frames ?? 0)) {
      this.#endFreeze(now);
      this.#lastFrameAt = now;
      this.markFirstFrame(now);
    } else if (!this.#frozen && frames > 0 && now - (this.#lastFrameAt ?? now) >= LINK_TIMING.stallMs) {
      this.#frozen = true;
      this.#freezeCount += 1;
    }
  }

  #runningFreezeMs(now: number): number {
    return this.#frozen ? now - (this.#lastFrameAt ?? now) : 0;
  }

  #endFreeze(now: number): void {
    this.#freezeMs += this.#runningFreezeMs(now);
    this.#frozen = false;
  }
}
