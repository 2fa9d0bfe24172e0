// What the relay service tells of itself. The times are ISO-8601 texts.

// Each word has a text in the desktop dictionary, under `status` or `power`; without one the texts don't compile.
export const RELAY_STATES = [
  'signed-out',
  'paused',
  'idle',
  'connecting',
  'sharing',
  'partial',
  'error',
  'premium-required',
] as const;
export type RelayState = (typeof RELAY_STATES)[number];

export const CAMERA_STATES = [
  'checking',
  'needs-login',
  'unreachable',
  'other-device',
  'unverified',
  'not-private',
  'connecting',
  'sharing',
  'login-refused',
  'stream-error',
  'replaced',
  'premium-required',
  'paused',
  'removed',
  'disabled',
] as const;
export type RelayCameraState = (typeof CAMERA_STATES)[number];

export const POWER_CODES = [
  'on-battery',
  'low-power-mode',
  'lid-closed',
  'modern-standby',
  'sleeps-on-battery',
  'keep-awake-failed',
] as const;
export type PowerCode = (typeof POWER_CODES)[number];

export interface RelayCameraStatus {
  id: string;
  name: string;
  state: RelayCameraState;
  viewers?: number;
  /** Present for Tapo cameras only. */
  tapo?: { password: 'none' | 'set' | 'refused'; checked?: boolean };
  /** A text that begins with "unsupported:" means that the camera has no usable sound. */
  audio?: string;
}

export interface RelayPowerStatus {
  warnings: { code: PowerCode }[];
  lastSleep?: { endedAt: string; minutes: number } | null;
  keepingAwake?: boolean;
}

export interface RelayDebugLogging {
  enabled: boolean;
  until: string | null;
}

export interface RelayStatus {
  state: RelayState;
  /** When set, the user has to sign in again. */
  authError?: string | null;
  signedIn: boolean;
  user?: { email?: string; userid?: string } | null;
  paused: boolean;
  pausedUntil?: string | null;
  /** Off only when it is false. */
  keepAwake?: boolean;
  version?: string;
  label?: string;
  secretStore?: string;
  debugLogging?: RelayDebugLogging;
  cameras: RelayCameraStatus[];
  power?: RelayPowerStatus;
}

export interface DiscoveredCamera {
  host: string;
  port: number;
  name: string;
  hardware?: string;
  deviceUrl: string;
  /** Not all cameras tell one. */
  endpoint?: string;
}

export interface CameraProfile {
  token: string;
  name: string;
  width: number;
  height: number;
  encoding: string;
  hasVideo: boolean;
  hasPtz: boolean;
}

export type CameraCheckError =
  'address' | 'not-local' | 'unreachable' | 'unauthorized' | 'fault' | 'not-onvif' | 'no-profiles' | 'expired';

/** The `reason` explains a "fault". */
type CameraAnswer<Found> = ({ ok: true } & Found) | { ok: false; error: CameraCheckError; reason?: string };

/** What the relay service does when asked: its methods with their parameters and results. */
export interface RelayMethods {
  /** Without `hours`, sharing stays paused until it is resumed. */
  pause: (params?: { hours?: 1 | 4 | 8 }) => RelayStatus;
  resume: () => RelayStatus;
  refresh: () => RelayStatus;
  signOut: () => RelayStatus;
  setCameraEnabled: (params: { camera: string; enabled: boolean }) => RelayStatus;
  setKeepAwake: (params: { enabled: boolean }) => RelayStatus;
  setCameraLogin: (params: { camera: string; username: string; password: string }) => unknown;
  forgetCameraLogin: (params: { camera: string }) => unknown;
  setTapoPassword: (params: { camera: string; password: string }) => unknown;
  forgetTapoPassword: (params: { camera: string }) => unknown;
  setDebugLogging: (params: { enabled: boolean }) => RelayDebugLogging;
  readLogs: (params: { maxBytes: number }) => { text: string; truncated: boolean };
  discoverCameras: () => { cameras: DiscoveredCamera[] };
  checkCamera: (params: {
    host: string;
    port: string;
    username: string;
    password: string;
    deviceUrl: string | null;
    endpoint: string | null;
  }) => CameraAnswer<{
    setup: string;
    profiles: CameraProfile[];
    device: { manufacturer?: string; model?: string };
  }>;
  cameraDetails: (params: { setup: string; profile: string }) => CameraAnswer<{ camera: Record<string, unknown> }>;
  adoptCameraLogin: (params: { setup: string; camera: string }) => { ok: boolean };
  discardCameraSetup: (params: { setup: string }) => unknown;
  cameraDeleted: (params: { camera: string }) => unknown;
  powerCheck: () => unknown;
  /** Takes the identity provider's whole token answer. */
  signIn: (params: { tokens: object }) => unknown;
  /** Any `result` is final; "restarting" means that the service comes back as that version. */
  restartForUpdate: (params: { version: string }) => { result: string };
}
export type RelayMethod = keyof RelayMethods;

/** Any other method name takes any object and answers something unknown. */
export type RelayParams<Name extends string> = Name extends RelayMethod ? Parameters<RelayMethods[Name]>[0] : object;
export type RelayResult<Name extends string> = Name extends RelayMethod ? ReturnType<RelayMethods[Name]> : unknown;
