// Video that the service's relay passes on is sent with less detail, for as long as it is.
import { systemTimers, type Timer, type Timers } from '../../util/timers';
import type { Peer } from '../link/peer';
import { findCurrentPair, statsEntries } from '../link/webrtcStats';

export const RELAY_MAX_BITRATE = 500_000;
/** The picture keeps its size. */
export const RELAY_SCALE_DOWN = 1;
export const RELAY_CHECK_INTERVAL_MS = 10_000;

export interface RelayPath {
  relayed: boolean;
  localCandidateType: string;
  remoteCandidateType: string;
  protocol: string | undefined;
}

interface CapOptions {
  maxBitrate?: number;
  scaleResolutionDownBy?: number;
}
export interface RelayWatchOptions extends CapOptions {
  /** The first path that is found counts as a change. */
  onPathChange?(path: RelayPath): void;
  intervalMs?: number;
  timers?: Pick<Timers, 'setInterval' | 'clearInterval'>;
}

type VideoSender = Pick<RTCRtpSender, 'track' | 'getParameters' | 'setParameters'>;
type Encoding = Pick<RTCRtpEncodingParameters, 'maxBitrate' | 'scaleResolutionDownBy'>;
const LIMITS = ['maxBitrate', 'scaleResolutionDownBy'] as const;

/** What the capped senders had before. */
const savedEncodings = new WeakMap<VideoSender, Encoding[]>();

const text = (value: unknown): string | undefined => (value ? String(value) : undefined);

export function readRelayPath(report: unknown): RelayPath | undefined {
  const { local, remote } = findCurrentPair(statsEntries(report)) ?? {};
  if (!local && !remote) return undefined;
  const isRelay =
    local?.candidateType === 'relay' || Boolean(local?.relayProtocol) || /^turns?:/i.test(String(local?.url ?? ''));
  return {
    relayed: isRelay || remote?.candidateType === 'relay',
    localCandidateType: text(local?.candidateType) ?? 'unknown',
    remoteCandidateType: text(remote?.candidateType) ?? 'unknown',
    protocol: text(local?.relayProtocol) ?? text(local?.protocol),
  };
}

export const videoSenders = (connection: Pick<RTCPeerConnection, 'getSenders'>): RTCRtpSender[] =>
  connection.getSenders().filter(({ track }) => track?.kind === 'video');

/** Tells whether anything had to change. */
export async function capSenderBitrate(
  sender: VideoSender,
  parameters: RTCRtpSendParameters,
  cap: number,
  scale: number,
): Promise<boolean> {
  const saved = savedEncodings.get(sender);
  const isCapped = ({ maxBitrate = 0, scaleResolutionDownBy = 1 }: Encoding) =>
    maxBitrate > 0 && maxBitrate <= cap && (scale <= 1 || scaleResolutionDownBy >= scale);
  if (saved && parameters.encodings.every(isCapped)) return false;
  const before =
    saved ??
    parameters.encodings.map(({ maxBitrate, scaleResolutionDownBy }) => ({
      maxBitrate,
      scaleResolutionDownBy,
    }));
  for (const encoding of parameters.encodings) {
    encoding.maxBitrate = Math.min(encoding.maxBitrate || cap, cap);
    if (scale > 1) encoding.scaleResolutionDownBy = Math.max(encoding.scaleResolutionDownBy ?? 1, scale);
  }
  await sender.setParameters(parameters);
  savedEncodings.set(sender, before);
  return true;
}

export async function restoreSenderBitrate(sender: VideoSender, parameters: RTCRtpSendParameters): Promise<boolean> {
  const saved = savedEncodings.get(sender) ?? [];
  for (const [index, encoding] of parameters.encodings.entries()) {
    for (const limit of LIMITS) {
      const value = saved[index]?.[limit];
      if (value === undefined) delete encoding[limit];
      else encoding[limit] = value;
    }
  }
  await sender.setParameters(parameters);
  savedEncodings.delete(sender);
  return true;
}

async function applyToSender(sender: VideoSender, relayed: boolean, options: CapOptions): Promise<boolean> {
  if (!relayed && !savedEncodings.has(sender)) return false;
  try {
    const parameters = sender.getParameters();
    if (!parameters.encodings?.length) {
      if (!relayed) return !savedEncodings.delete(sender);
      parameters.encodings = [{}];
    }
    const { maxBitrate = RELAY_MAX_BITRATE, scaleResolutionDownBy = RELAY_SCALE_DOWN } = options;
    return relayed
      ? await capSenderBitrate(sender, parameters, maxBitrate, scaleResolutionDownBy)
      : await restoreSenderBitrate(sender, parameters);
  } catch (error) {
    console.debug(`Could not ${relayed ? 'cap' : 'restore'} the video's bitrate:`, error);
    return false;
  }
}

/** Answers how many senders were changed. */
export async function applyRelayCap(
  connection: Pick<RTCPeerConnection, 'getSenders'>,
  relayed: boolean,
  options: CapOptions = {},
): Promise<number> {
  const changes = await Promise.all(videoSenders(connection).map((sender) => applyToSender(sender, relayed, options)));
  return changes.filter(Boolean).length;
}

export interface RelayWatch {
  /** Runs a check, or joins the one that runs. */
  check(): Promise<RelayPath | undefined>;
  stop(): void;
}

export function watchRelayPath(connection: RTCPeerConnection, options: RelayWatchOptions = {}): RelayWatch {
  const { onPathChange, intervalMs = RELAY_CHECK_INTERVAL_MS, timers = systemTimers } = options;
  const listening = new AbortController();
  let wasRelayed: boolean | undefined;
  let running: Promise<RelayPath | undefined> | undefined;

  const stop = () => {
    listening.abort();
    timers.clearInterval(interval);
  };

  async function runCheck(): Promise<RelayPath | undefined> {
    if (listening.signal.aborted) return undefined;
    if (connection.connectionState === 'closed' || connection.signalingState === 'closed') {
      stop(); // a connection closed from here tells nobody
      return undefined;
    }
    let path: RelayPath | undefined;
    try {
      path = readRelayPath(await connection.getStats());
    } catch (error) {
      console.debug('getStats failed:', error);
    }
    if (!path || listening.signal.aborted) return undefined;
    await applyRelayCap(connection, path.relayed, options);
    if (path.relayed !== wasRelayed) {
      wasRelayed = path.relayed;
      try {
        onPathChange?.(path);
      } catch (error) {
        console.debug('onPathChange failed:', error);
      }
    }
    return path;
  }

  const check = () => {
    running ??= runCheck().finally(() => {
      running = undefined;
    });
    return running;
  };

  const interval: Timer = timers.setInterval(check, intervalMs);
  const listen = (target: EventTarget | null | undefined, event: string) =>
    target?.addEventListener(event, check, { signal: listening.signal });
  for (const event of ['connectionstatechange', 'iceconnectionstatechange', 'signalingstatechange']) {
    listen(connection, event);
  }
  const transport = connection.getSenders().find((sender) => sender.transport?.iceTransport)?.transport;
  listen(transport?.iceTransport, 'selectedcandidatepairchange');
  return { check, stop };
}

/** Caps the video of a peer from its connect to its close. */
export function capVideoWhileRelayed(
  peer: Pick<Peer, 'connection' | 'on'>,
  options: RelayWatchOptions = {},
): { stop(): void } {
  let watch: RelayWatch | undefined;
  const stop = () => {
    watch?.stop();
    watch = undefined;
  };
  peer.on('connect', () => {
    if (watch) return;
    watch = watchRelayPath(peer.connection, options);
    watch.check().catch((error) => console.debug('relay bitrate check failed:', error));
  });
  peer.on('close', stop);
  return { stop };
}
