// The one place that puts the relay service's states into words, so that tray, popover and window never disagree.
import { type Translate, tEn } from './i18n';
import type { PowerCode, RelayCameraState, RelayPowerStatus, RelayState } from './relay-status';

/** "not-running" is what the app says itself while it hears nothing from the service. */
export type OverallState = RelayState | 'not-running';

export const OVERALL_STATES: readonly OverallState[] = [
  'not-running',
  'signed-out',
  'paused',
  'idle',
  'connecting',
  'sharing',
  'partial',
  'error',
  'premium-required',
];

export const CAMERA_STATES: readonly RelayCameraState[] = [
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
];

export const POWER_CODES: readonly PowerCode[] = [
  'on-battery',
  'low-power-mode',
  'lid-closed',
  'modern-standby',
  'sleeps-on-battery',
  'keep-awake-failed',
];

const LAST_SLEEP_MATTERS_MS = 6 * 60 * 60 * 1000;

const isOneOf = <Word extends string>(words: readonly Word[], word: string): word is Word =>
  words.includes(word as Word);

/** "not-running" is `notRunning` in the dictionary. */
const keyOf = (word: string): string => word.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());

export const overallLabel = (state: string, t: Translate = tEn): string | undefined =>
  isOneOf(OVERALL_STATES, state) ? t(`status.overall.${keyOf(state)}`) : undefined;

export const cameraLabel = (state: string, t: Translate = tEn): string =>
  isOneOf(CAMERA_STATES, state) ? t(`status.camera.${keyOf(state)}`) : state;

/** Where the plan that sharing away from home needs can be had. */
export const premiumHelp = (t: Translate = tEn): string => t('status.premiumHelp');

export const powerTitle = (code: string, t: Translate = tEn): string =>
  t(isOneOf(POWER_CODES, code) ? `power.${keyOf(code)}.title` : 'power.default');

/** What to do about it on this system, where there is something to do. */
export function powerHowTo(code: string, os: string, t: Translate = tEn): string | undefined {
  if (!isOneOf(POWER_CODES, code)) return undefined;
  const key = `power.${keyOf(code)}.${os}`;
  const text = t(key);
  return text === key ? undefined : text;
}

/** Tells that sharing came back after the computer slept, for some hours. */
export function sleepNote(
  lastSleep: RelayPowerStatus['lastSleep'],
  now: number = Date.now(),
  t: Translate = tEn,
): string | undefined {
  if (!lastSleep?.endedAt) return undefined;
  const ago = now - Date.parse(lastSleep.endedAt);
  const recent = ago >= 0 && ago <= LAST_SLEEP_MATTERS_MS; // false as well for a time that can't be read
  return recent ? t('status.sleepNote', { minutes: lastSleep.minutes }) : undefined;
}

const inEnglish = <Word extends string>(words: readonly Word[], label: (word: Word) => string | undefined) =>
  Object.freeze(Object.fromEntries(words.map((word) => [word, label(word)]))) as Readonly<Record<Word, string>>;

export const OVERALL = inEnglish(OVERALL_STATES, (state) => overallLabel(state));
export const CAMERA = inEnglish(CAMERA_STATES, (state) => cameraLabel(state));
export const PREMIUM_HELP = premiumHelp();
