import records from './languages.json';

export type Direction = 'ltr' | 'rtl';

export interface Language {
  /** Names the language everywhere: settings, catalogue files, the page's `lang`. */
  code: string;
  name: string;
  nativeName: string;
  dir?: 'rtl';
  /** Other tags that mean this language, in lower case. */
  aliases?: string[];
  /** What Apple's platforms call it, where that differs. */
  apple?: string;
}

/** In the order in which people choose from them. */
export const LANGUAGES = records as readonly Language[];
export const SUPPORTED_LOCALES: readonly string[] = LANGUAGES.map(({ code }) => code);
export const DEFAULT_LOCALE = 'en';

export const directionOf = (code?: string): Direction =>
  LANGUAGES.find((language) => language.code === code)?.dir ?? 'ltr';

/** The app's language for a tag of the system or the browser, such as "de_AT" or "zh-Hant-TW". */
export function matchLocale(tag: string | null | undefined): string | undefined {
  const wanted = (tag ?? '').trim().toLowerCase().replaceAll('_', '-');
  let longest = '';
  let match: string | undefined;
  for (const { code, aliases = [] } of LANGUAGES) {
    for (const candidate of [code.toLowerCase(), ...aliases]) {
      // The longest one wins, so that a script or region chooses between the two kinds of Chinese.
      if (candidate.length > longest.length && `${wanted}-`.startsWith(`${candidate}-`)) {
        longest = candidate;
        match = code;
      }
    }
  }
  return match;
}

/**
 * For what the system draws, in a direction of its own: a sentence that begins with a Latin name would read reversed. A
 * line without letters that run right to left, such as a path, stays as it is.
 */
export const embedRightToLeft = (text: string): string =>
  text.replace(/.*[\p{Script=Hebrew}\p{Script=Arabic}].*/gu, '\u202b$&\u202c');

/** Around a value, these let it keep its own direction within a sentence. */
export const FSI = '\u2068';
export const PDI = '\u2069';

// These choose the plural form, so they have to stay numbers.
const PLURAL_COUNTS = ['count', 'n'];

const isolate = (value: unknown): unknown =>
  (typeof value === 'string' && value) || Number.isFinite(value) ? `${FSI}${value}${PDI}` : value;

/** Isolates the inserted values among a translation's arguments after the key, where the text runs right to left. */
export function isolateTranslationArgs<Args extends readonly unknown[]>(args: Args, direction: Direction): Args {
  const [values, ...rest] = args;
  if (direction !== 'rtl' || typeof values !== 'object' || values === null) return args;
  const isolated = Array.isArray(values)
    ? values.map(isolate)
    : Object.fromEntries(
        Object.entries(values).map(([name, value]) => [name, PLURAL_COUNTS.includes(name) ? value : isolate(value)]),
      );
  return [isolated, ...rest] as unknown as Args;
}
