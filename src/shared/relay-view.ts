import { type Translate, tEn } from './i18n';
import type { RelayCameraState, RelayCameraStatus, RelayStatus } from './relay-status';
import { overallText, type StatusColor, trayColor } from './relay-summary';
import { cameraLabel, powerHowTo, powerTitle, sleepNote } from './status-text';

export interface RelayViewOptions {
  /** The platform's name: it chooses what to do about a warning. */
  os?: string;
  /** Matters only while there is no status. */
  serviceInstalled?: boolean;
  now?: number;
  t?: Translate;
}

export interface CameraView {
  id: string;
  name: string;
  state: RelayCameraState;
  text: string;
  viewers: number;
  sharing: boolean;
  needsLogin: boolean;
  /** The speaker's password, for Tapo cameras only. */
  tapo: { state: 'none' | 'set' | 'refused'; checked: boolean } | null;
  audioNote: string | null;
}

export interface WarningView {
  code: string;
  title: string;
  howTo: string | null;
}

interface CommonView {
  color: StatusColor;
  title: string;
  cameras: CameraView[];
  warnings: WarningView[];
  sleep: string | null;
}

export interface RunningRelayView extends CommonView {
  running: true;
  canInstall: false;
  signedIn: boolean;
  user: string | null;
  paused: boolean;
  keepingAwake: boolean;
  secretStore?: string;
  label?: string;
}

export interface MissingRelayView extends CommonView {
  running: false;
  canInstall: boolean;
}

/** What the relay pages and the popover show of the relay service. */
export type RelayStatusView = RunningRelayView | MissingRelayView;

export function relayView(status?: RelayStatus | null, options: RelayViewOptions = {}): RelayStatusView {
  const { os = 'darwin', serviceInstalled = true, now = Date.now(), t = tEn } = options;
  const color = trayColor(status);
  if (!status) {
    return {
      color,
      title: t(serviceInstalled ? 'status.noRelay' : 'status.noRelayNotInstalled'),
      running: false,
      canInstall: !serviceInstalled,
      cameras: [],
      warnings: [],
      sleep: null,
    };
  }
  const { power } = status;
  return {
    color,
    title: overallText(status, t),
    running: true,
    canInstall: false,
    signedIn: status.state !== 'signed-out' && !status.authError,
    user: status.user?.email ?? null,
    paused: Boolean(status.paused),
    keepingAwake: Boolean(power?.keepingAwake),
    secretStore: status.secretStore,
    label: status.label,
    cameras: (status.cameras ?? []).map((camera) => cameraView(camera, t)),
    warnings: (power?.warnings ?? []).map(({ code }) => ({
      code,
      title: powerTitle(code, t),
      howTo: powerHowTo(code, os, t) ?? null,
    })),
    sleep: sleepNote(power?.lastSleep, now, t) ?? null,
  };
}

function cameraView({ id, name, state, viewers, tapo, audio }: RelayCameraStatus, t: Translate): CameraView {
  return {
    id,
    name,
    state,
    text: cameraLabel(state, t),
    viewers: viewers ?? 0,
    sharing: state === 'sharing',
    needsLogin: state === 'needs-login' || state === 'login-refused',
    tapo: tapo ? { state: tapo.password ?? 'none', checked: Boolean(tapo.checked) } : null,
    audioNote: typeof audio === 'string' && audio.startsWith('unsupported:') ? t('status.noAudio') : null,
  };
}
