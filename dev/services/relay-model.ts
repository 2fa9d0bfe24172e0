// What the stand-in relay service knows and can do: a status, and the methods that change it.
// Every camera refuses the password "wrong"; addresses other than those of `devices` are unreachable.
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { decodeJwt } from 'jose';
import { IpcError } from '../../src/shared/ipc-client';
import type { Logger } from '../../src/shared/log';
import type {
  CameraProfile,
  DiscoveredCamera,
  RelayCameraState,
  RelayCameraStatus,
  RelayMethods,
  RelayState,
  RelayStatus,
} from '../../src/shared/relay-status';

const REFUSED_PASSWORD = 'wrong';
const HOUR_MS = 3_600_000;

/** A camera in the home network. */
export interface RelayDevice extends DiscoveredCamera {
  manufacturer: string;
  model: string;
}

const device = (id: string, host: string, name: string): RelayDevice => ({
  host,
  port: 80,
  name,
  hardware: 'C200',
  deviceUrl: `http://${host}/onvif/device_service`,
  endpoint: `urn:uuid:${id}`,
  manufacturer: 'Example',
  model: 'C200',
});

export const CRIB_ID = 'c0000000-0000-4000-8000-000000000003';
/** The account's record of Crib needs the same endpoint, or the app offers the camera as a new one. */
export const CRIB_DEVICE = device('d0000000-0000-4000-8000-000000000003', '192.168.1.20', 'Crib');
export const NEW_DEVICE = device('d0000000-0000-4000-8000-000000000006', '192.168.1.21', 'Hallway');

const CRIB: RelayCameraStatus = { id: CRIB_ID, name: 'Crib', state: 'sharing', viewers: 0, audio: 'PCMU' };

const PROFILES: CameraProfile[] = [
  { token: 'main', name: 'Main', width: 1920, height: 1080, encoding: 'H264', hasVideo: true, hasPtz: true },
  { token: 'small', name: 'Small', width: 640, height: 360, encoding: 'H264', hasVideo: true, hasPtz: true },
];

export interface RelayModelOptions {
  version: string;
  /** Null when the relay starts signed out. */
  user?: { email: string; userid: string } | null;
  cameras?: RelayCameraStatus[];
  devices?: RelayDevice[];
  logFile: string;
  log: Logger;
  /** The name that the account gave a camera. */
  cameraName?: (camera: string) => string | undefined;
  onStatus: (status: RelayStatus) => void;
  /** Tells which cameras begin and cease to be shared, which is their `relayOnline` in the account. */
  onRelayOnline?: (camera: string, online: boolean) => void;
}

function overallState({ signedIn, paused, cameras }: Omit<RelayStatus, 'state'>): RelayState {
  if (!signedIn) return 'signed-out';
  if (paused) return 'paused';
  if (!cameras.length) return 'idle';
  return cameras.every(({ state }) => state === 'sharing' || state === 'disabled') ? 'sharing' : 'partial';
}

const sharedCameras = ({ signedIn, paused, cameras }: Omit<RelayStatus, 'state'>) =>
  signedIn && !paused ? cameras.filter(({ state }) => state === 'sharing').map(({ id }) => id) : [];

/** What follows from the rest, unless the patch names it. */
function withConsequences(
  status: Omit<RelayStatus, 'state'>,
  { state, power }: Partial<RelayStatus> = {},
): RelayStatus {
  const keepingAwake = power?.keepingAwake ?? (status.keepAwake !== false && sharedCameras(status).length > 0);
  return {
    ...status,
    state: state ?? overallState(status),
    power: { warnings: [], ...status.power, keepingAwake },
  };
}

function firstStatus({ version, user }: RelayModelOptions, cameras: RelayCameraStatus[]): RelayStatus {
  const status = {
    authError: null,
    signedIn: user !== null,
    user: user === undefined ? { email: 'ann@example.org', userid: 'u1' } : user,
    paused: false,
    pausedUntil: null,
    keepAwake: true,
    version,
    label: 'Study PC',
    secretStore: 'keychain',
    debugLogging: { enabled: false, until: null },
    cameras: user === null ? [] : cameras,
    power: { warnings: [], lastSleep: null },
  } satisfies Omit<RelayStatus, 'state'>;
  return withConsequences(status);
}

export function createRelayModel(options: RelayModelOptions) {
  const { cameras: firstCameras = [CRIB], devices = [CRIB_DEVICE, NEW_DEVICE], log } = options;
  let status = firstStatus(options, firstCameras);
  /** What a signed-out relay shares again after the next sign-in. */
  let knownCameras = firstCameras;
  /** What a paused or disabled camera goes back to. */
  const formerStates = new Map<string, RelayCameraState>();
  /** The checked cameras that wait to be added. */
  const setups = new Map<string, RelayDevice>();

  function setStatus(patch: Partial<RelayStatus>): RelayStatus {
    const before = sharedCameras(status);
    status = withConsequences({ ...status, ...patch }, patch);
    options.onStatus(status);
    tellOnline(before, sharedCameras(status));
    return status;
  }
  function tellOnline(before: string[], now: string[]) {
    for (const id of before) if (!now.includes(id)) options.onRelayOnline?.(id, false);
    for (const id of now) if (!before.includes(id)) options.onRelayOnline?.(id, true);
  }

  function changeCamera(id: string, change: (camera: RelayCameraStatus) => RelayCameraStatus): RelayStatus {
    if (!status.cameras.some((camera) => camera.id === id)) throw new IpcError('unknown-camera', 'Unknown camera');
    return setStatus({ cameras: status.cameras.map((camera) => (camera.id === id ? change(camera) : camera)) });
  }
  const isHalted = ({ state }: RelayCameraStatus) => state === 'paused' || state === 'disabled';
  function halt(camera: RelayCameraStatus, state: 'paused' | 'disabled'): RelayCameraStatus {
    if (!isHalted(camera)) formerStates.set(camera.id, camera.state);
    return { ...camera, state, viewers: 0 };
  }
  function setCameraState(id: string, state: RelayCameraState) {
    formerStates.set(id, state);
    changeCamera(id, (camera) => (isHalted(camera) ? camera : { ...camera, state }));
  }
  const release = (camera: RelayCameraStatus): RelayCameraStatus =>
    status.paused ? halt(camera, 'paused') : { ...camera, state: formerStates.get(camera.id) ?? 'sharing' };

  const methods: RelayMethods = {
    pause({ hours } = {}) {
      if (hours !== undefined && ![1, 4, 8].includes(hours)) throw new IpcError('invalid', 'Unknown duration');
      return setStatus({
        paused: true,
        pausedUntil: hours ? new Date(Date.now() + hours * HOUR_MS).toISOString() : null,
        cameras: status.cameras.map((camera) => (camera.state === 'disabled' ? camera : halt(camera, 'paused'))),
      });
    },
    resume() {
      status = { ...status, paused: false, pausedUntil: null };
      return setStatus({
        cameras: status.cameras.map((camera) => (camera.state === 'paused' ? release(camera) : camera)),
      });
    },
    refresh: () => setStatus({ state: status.state }),
    signOut() {
      if (status.signedIn) knownCameras = status.cameras;
      log.info('Signed out');
      return setStatus({ signedIn: false, user: null, cameras: [] });
    },
    signIn({ tokens }) {
      let claims: Record<string, unknown>;
      try {
        claims = decodeJwt((tokens as { access_token: string }).access_token);
      } catch {
        throw new IpcError('invalid', 'Unreadable tokens');
      }
      const user = { email: String(claims.email ?? ''), userid: String(claims.userid ?? claims.sub) };
      log.info('Signed in');
      setStatus({ signedIn: true, authError: null, user, cameras: status.signedIn ? status.cameras : knownCameras });
    },
    setCameraEnabled({ camera: id, enabled }) {
      log.info(`${enabled ? 'Sharing' : 'Not sharing'} camera ${id}`);
      return changeCamera(id, (camera) => {
        if (!enabled) return halt(camera, 'disabled');
        return camera.state === 'disabled' ? release(camera) : camera;
      });
    },
    setKeepAwake: ({ enabled }) => setStatus({ keepAwake: enabled }),
    setCameraLogin({ camera: id, password }) {
      setCameraState(id, password === REFUSED_PASSWORD ? 'login-refused' : 'sharing');
    },
    forgetCameraLogin({ camera: id }) {
      setCameraState(id, 'needs-login');
    },
    setTapoPassword({ camera: id, password }) {
      const refused = password === REFUSED_PASSWORD;
      changeCamera(id, (camera) => ({ ...camera, tapo: { password: refused ? 'refused' : 'set', checked: !refused } }));
      if (refused) throw new IpcError('tapo-refused', 'The camera refused the password');
    },
    forgetTapoPassword({ camera: id }) {
      changeCamera(id, (camera) => ({ ...camera, tapo: { password: 'none', checked: false } }));
    },
    setDebugLogging({ enabled }) {
      const debugLogging = { enabled, until: enabled ? new Date(Date.now() + HOUR_MS).toISOString() : null };
      setStatus({ debugLogging });
      return debugLogging;
    },
    readLogs({ maxBytes }) {
      let bytes: Buffer;
      try {
        bytes = readFileSync(options.logFile);
      } catch {
        throw new IpcError('unavailable', 'No log');
      }
      const start = Math.max(0, bytes.length - maxBytes);
      return { text: bytes.subarray(start).toString(), truncated: start > 0 };
    },
    discoverCameras: () => ({
      cameras: devices.map(({ host, port, name, hardware, deviceUrl, endpoint }) => {
        return { host, port, name, hardware, deviceUrl, endpoint };
      }),
    }),
    checkCamera({ host, port, password }) {
      const found = devices.find((item) => item.host === host && String(item.port) === port);
      if (!found) return { ok: false, error: /^\d+$/.test(port) && host ? 'unreachable' : 'address' };
      if (password === REFUSED_PASSWORD) return { ok: false, error: 'unauthorized' };
      const setup = randomUUID();
      setups.set(setup, found);
      return { ok: true, setup, profiles: PROFILES, device: { manufacturer: found.manufacturer, model: found.model } };
    },
    cameraDetails({ setup, profile }) {
      const found = setups.get(setup);
      if (!found) return { ok: false, error: 'expired' };
      const { host, port, endpoint, manufacturer, model } = found;
      return {
        ok: true,
        camera: { host, onvifPort: port, deviceEndpoint: endpoint, manufacturer, model, profile },
      };
    },
    adoptCameraLogin({ setup, camera: id }) {
      const found = setups.get(setup);
      if (!found || !status.signedIn) return { ok: false };
      setups.delete(setup);
      const name = options.cameraName?.(id) ?? found.name;
      const others = status.cameras.filter((camera) => camera.id !== id);
      log.info(`Sharing camera ${id}`);
      setStatus({ cameras: [...others, release({ id, name, state: 'sharing', viewers: 0 })] });
      return { ok: true };
    },
    discardCameraSetup({ setup }) {
      setups.delete(setup);
    },
    cameraDeleted({ camera: id }) {
      setStatus({ cameras: status.cameras.filter((camera) => camera.id !== id) });
    },
    powerCheck() {},
    restartForUpdate: () => ({ result: 'restarting' }),
  };

  return {
    methods,
    setStatus,
    status: () => status,
    reset() {
      formerStates.clear();
      setups.clear();
      knownCameras = firstCameras;
      setStatus(firstStatus(options, firstCameras));
    },
    start: () => tellOnline([], sharedCameras(status)),
    stop: () => tellOnline(sharedCameras(status), []),
  };
}
