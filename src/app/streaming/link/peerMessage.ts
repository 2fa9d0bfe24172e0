/** All messages of the data channel between a camera and its viewers. Beside them it carries talk frames, as bytes. */
export type PeerMessageType =
  | 'stream-stopped'
  | 'toggle-camera'
  | 'screen-light'
  | 'screen-state'
  | 'link-quality'
  | 'capabilities'
  | 'talk'
  | 'talk-state'
  | 'ptz'
  | 'ptz-error'
  | 'sound-play'
  | 'sound-stop'
  | 'sound-volume'
  | 'sound-state'
  | 'sound-error'
  | 'camera-settings'
  | 'camera-settings-state'
  | 'source-reconnecting'
  | 'source-restored';

/** A received one may come from an older or newer device: every field is checked by the reader of its type. */
export interface PeerMessage {
  type: PeerMessageType;
  camera?: string;
  [field: string]: unknown;
}

/** Nothing for anything but the text of an object. */
export function parsePeerMessage(data: unknown): PeerMessage | undefined {
  if (typeof data !== 'string') return undefined;
  try {
    const message: unknown = JSON.parse(data);
    return typeof message === 'object' && message !== null && !Array.isArray(message)
      ? (message as PeerMessage)
      : undefined;
  } catch {
    return undefined;
  }
}

/** A message without a camera is about the one whose connection carried it. */
export const isAboutCamera = (message: PeerMessage, camera: string): boolean =>
  !message.camera || message.camera === camera;

/** Those of the known values that a received list contains, in our order. */
export const knownValues = <T extends string>(known: readonly T[], list: unknown): T[] =>
  Array.isArray(list) ? known.filter((value) => list.includes(value)) : [];

export const knownValue = <T extends string, Default>(known: readonly T[], value: unknown, other: Default) =>
  known.includes(value as T) ? (value as T) : other;
