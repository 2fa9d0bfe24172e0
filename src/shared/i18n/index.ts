import { type FlatTexts, flatten, LITERAL, type NestedTexts, PLACEHOLDER } from './catalog';
import {
  DEFAULT_LOCALE,
  type Direction,
  directionOf,
  isolateTranslationArgs,
  matchLocale,
  SUPPORTED_LOCALES,
} from './languages';
import en from './locales/en';
import es from './locales/es';

export { directionOf, matchLocale, SUPPORTED_LOCALES };

export type TranslationParams = Record<string, string | number>;
export type Translate = (key: string, params?: TranslationParams) => string;

export interface TranslatorOptions {
  /** Brings in the languages beside English and Spanish. */
  loadDictionary?: (code: string) => Promise<NestedTexts | undefined>;
  locale?: string;
}

/** The desktop texts in the current language; what it lacks shows in English. */
export interface Translator {
  readonly locale: string;
  readonly dir: Direction;
  /** Tells whether the language's texts are there. */
  load(code: string): Promise<boolean>;
  /** Answers the language that is current afterwards. */
  setLocale(code: string): Promise<string>;
  t: Translate;
  translate(code: string, key: string, params?: TranslationParams): string;
  has(key: string): boolean;
}

const isSupported = (code: unknown): code is string => SUPPORTED_LOCALES.includes(code as string);
const supportedOrDefault = (code: string): string => (isSupported(code) ? code : DEFAULT_LOCALE);

export function createTranslator({ loadDictionary, locale = DEFAULT_LOCALE }: TranslatorOptions = {}): Translator {
  const englishTexts = flatten(en);
  const tables = new Map<string, FlatTexts>([
    [DEFAULT_LOCALE, englishTexts],
    ['es', flatten(es)],
  ]);
  let current = supportedOrDefault(locale);
  let latestWish = 0;

  async function load(code: string): Promise<boolean> {
    if (tables.has(code)) return true;
    if (!isSupported(code)) return false;
    // A failure is not remembered, so that the next wish for the language tries again.
    const dictionary = await loadDictionary?.(code).catch(() => undefined);
    if (dictionary) tables.set(code, flatten(dictionary));
    return dictionary !== undefined;
  }

  function translate(code: string, key: string, params: TranslationParams = {}): string {
    const table = [tables.get(code), englishTexts].find((texts) => texts && Object.hasOwn(texts, key));
    const text = table?.[key];
    if (text === undefined) return key;
    const [isolated] = isolateTranslationArgs([params], directionOf(code));
    return format(text, isolated);
  }

  return {
    get locale() {
      return current;
    },
    get dir() {
      return directionOf(current);
    },
    load,
    async setLocale(code) {
      const wish = ++latestWish;
      const wanted = supportedOrDefault(code);
      await load(wanted);
      if (wish === latestWish) current = wanted;
      return current;
    },
    t: (key, params) => translate(current, key, params),
    translate,
    has: (key) => Object.hasOwn(englishTexts, key),
  };
}

function pluralForm(text: string, count: number): string {
  const forms = text.split('|').map((form) => form.trim());
  let index = Math.min(Math.max(Math.trunc(count), 0), forms.length - 1);
  if (forms.length === 2) index = count === 1 ? 0 : 1;
  else if (forms.length === 3 && count !== 0 && count !== 1) index = 2;
  return forms[index] ?? text;
}

/** Chooses the plural form and fills in the values; a placeholder without a value stays as it is written. */
export function format(text: string, params: TranslationParams = {}): string {
  const count = params.count ?? params.n;
  const form = typeof count === 'number' && text.includes('|') ? pluralForm(text, count) : text;
  return form
    .replace(LITERAL, '$1')
    .replace(PLACEHOLDER, (placeholder, name) => (Object.hasOwn(params, name) ? String(params[name]) : placeholder));
}

/** The stored choice, else the first of the system's languages that the app speaks, else English. */
export function resolveLanguage(stored: unknown, systemLocales: readonly string[] = []): string {
  if (isSupported(stored)) return stored;
  return systemLocales.map(matchLocale).find((code) => code !== undefined) ?? DEFAULT_LOCALE;
}

/** For code that is given no translator. */
export const english: Translator = createTranslator();
export const tEn: Translate = english.t;
