// The one place that puts the relay service's states into words, so that tray, popover and window never disagree.
import { type Translate, tEn } from './i18n';
import type english from './i18n/locales/en';
import { CAMERA_STATES, POWER_CODES, RELAY_STATES, type RelayPowerStatus } from './relay-status';

/** "not-running" is what the app says itself while it hears nothing from the service. */
export const OVERALL_STATES = ['not-running', ...RELAY_STATES] as const;

const LAST_SLEEP_MATTERS_MS = 6 * 60 * 60 * 1000;

const isOneOf = <Word extends string>(words: readonly Word[], word: string): word is Word =>
  words.includes(word as Word);

/** "not-running" is `notRunning` in the dictionary. */
type KeyOf<Word extends string> = Word extends `${infer First}-${infer Rest}`
  ? `${First}${Capitalize<KeyOf<Rest>>}`
  : Word;
const keyOf = <Word extends string>(word: Word) =>
  word.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase()) as KeyOf<Word>;

type Texts = typeof english;

export function overallLabel(state: string, t: Translate = tEn): string | undefined {
  if (!isOneOf(OVERALL_STATES, state)) return undefined;
  const key: keyof Texts['status']['overall'] = keyOf(state);
  return t(`status.overall.${key}`);
}

export function cameraLabel(state: string, t: Translate = tEn): string {
  if (!isOneOf(CAMERA_STATES, state)) return state;
  const key: keyof Texts['status']['camera'] = keyOf(state);
  return t(`status.camera.${key}`);
}

/** Where the plan that sharing away from home needs can be had. */
export const premiumHelp = (t: Translate = tEn): string => t('status.premiumHelp');

export function powerTitle(code: string, t: Translate = tEn): string {
  if (!isOneOf(POWER_CODES, code)) return t('power.default');
  const key: Exclude<keyof Texts['power'], 'default'> = keyOf(code);
  return t(`power.${key}.title`);
}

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
