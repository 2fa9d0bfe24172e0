import { isPlainObject, objectsOf } from './plain-object';
import type { RelayCameraStatus, RelayPowerStatus, RelayStatus } from './relay-status';

type Fields = Record<string, unknown>;

const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);
const count = (value: unknown): number | undefined => (Number.isFinite(value) ? (value as number) : undefined);

/**
 * A status as the rest of the app may rely on it, whatever the service has sent: one odd field must not end the app.
 * States and codes that this version does not know pass. Nothing comes of what is no status at all.
 */
export function readRelayStatus(value: unknown): RelayStatus | undefined {
  if (!isPlainObject(value)) return undefined;
  const { user, debugLogging, power } = value;
  return {
    ...value,
    state: (text(value.state) ?? 'error') as RelayStatus['state'],
    authError: value.authError ? String(value.authError) : null,
    signedIn: Boolean(value.signedIn),
    user: isPlainObject(user) ? { email: text(user.email), userid: text(user.userid) } : null,
    paused: Boolean(value.paused),
    pausedUntil: text(value.pausedUntil) ?? null,
    keepAwake: value.keepAwake !== false,
    version: text(value.version),
    label: text(value.label),
    secretStore: text(value.secretStore),
    debugLogging: isPlainObject(debugLogging)
      ? { enabled: Boolean(debugLogging.enabled), until: text(debugLogging.until) ?? null }
      : undefined,
    cameras: objectsOf(value.cameras).filter(hasId).map(readCamera),
    power: isPlainObject(power) ? readPower(power) : undefined,
  };
}

const hasId = (camera: Fields): camera is Fields & { id: string } => typeof camera.id === 'string';

function readCamera(camera: Fields & { id: string }): RelayCameraStatus {
  const { id, name, state, viewers, tapo, audio } = camera;
  return {
    ...camera,
    id,
    name: text(name) ?? id,
    state: (text(state) ?? 'checking') as RelayCameraStatus['state'],
    viewers: count(viewers),
    tapo: isPlainObject(tapo) ? readTapo(tapo) : undefined,
    audio: text(audio),
  };
}

const readTapo = ({ password, checked }: Fields): RelayCameraStatus['tapo'] => ({
  password: password === 'set' || password === 'refused' ? password : 'none',
  checked: Boolean(checked),
});

function readPower({ warnings, lastSleep, keepingAwake }: Fields): RelayPowerStatus {
  const sleep = isPlainObject(lastSleep) ? { endedAt: text(lastSleep.endedAt), minutes: count(lastSleep.minutes) } : {};
  return {
    warnings: objectsOf(warnings)
      .filter(({ code }) => typeof code === 'string')
      .map(({ code }) => ({ code: code as RelayPowerStatus['warnings'][number]['code'] })),
    lastSleep:
      sleep.endedAt !== undefined && sleep.minutes !== undefined
        ? { endedAt: sleep.endedAt, minutes: sleep.minutes }
        : null,
    keepingAwake: Boolean(keepingAwake),
  };
}
