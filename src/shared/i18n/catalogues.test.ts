// Holds every language of both catalogue families against English: a new language is checked by adding its files. All
// faults come in one list, which reads like a to-do list for the translator.
import { expect, test } from 'vitest';
import { SUPPORT_EMAIL } from '../endpoints';
import { compareTables, type FlatTexts, flatten, tokens } from './catalog';
import { SUPPORTED_LOCALES } from './languages';

type Family = 'desktop' | 'window';
/**
 * What a rule may look at. `english` is the text under the same key, or an empty string where
 * English has no such key.
 */
interface Text {
  family: Family;
  code: string;
  key: string;
  text: string;
  english: string;
}

/**
 * Vite expands these patterns itself and needs them as literals, which is why the two calls are
 * written out. Eager loading puts the default exports here at once, by path.
 */
const files: Record<Family, Record<string, object>> = {
  desktop: import.meta.glob<object>('./locales/*.ts', { eager: true, import: 'default' }),
  window: import.meta.glob<object>('../../app/i18n/locales/*.ts', { eager: true, import: 'default' }),
};
/**
 * The cast becomes true only when the loop below has filled in both families, so nothing may read
 * the tables before that.
 */
const tables = {} as Record<Family, Record<string, FlatTexts>>;
for (const family of ['desktop', 'window'] as const) {
  // The language code is the file name without folder and ending: `./locales/zh-HK.ts` becomes
  // `zh-HK`.
  tables[family] = Object.fromEntries(
    Object.entries(files[family]).map(([path, texts]) => [
      path.slice(path.lastIndexOf('/') + 1, -'.ts'.length),
      flatten(texts),
    ]),
  );
}
/**
 * A language with no file in this family gets an empty table. Its keys then show up as missing,
 * where undefined would make the comparison throw.
 */
const tableOf = (family: Family, code: string): FlatTexts => tables[family][code] ?? {};
const families = ['desktop', 'window'] as const;

/**
 * Splitting leaves one piece more than there are matches: `a…b…` gives three pieces, so 2. A
 * pattern with a capturing group would add pieces and spoil the count.
 */
const count = (text: string, part: string | RegExp) => text.split(part).length - 1;
/**
 * The distinct runs of two or more digits, sorted, so that word order and repetition don't matter:
 * `30, 24 or 30` gives `24 30`. Single digits don't count, so a translation may spell them out. A
 * separator splits a number, by which `1,000` and `1.000` both give `000` and agree.
 */
const twoDigits = (text: string) => [...new Set(text.match(/\d{2,}/g))].sort().join(' ');

/**
 * A language that is not listed ends its sentences with `.`, which is also what the English side
 * is checked for.
 */
const FULL_STOPS: Record<string, string> = { hi: '।', hy: '։', 'zh-CN': '。', 'zh-HK': '。' };
/** Their full stop ends no sentence. */
const ABBREVIATION = /(^|\s)(Std|Min|min|godz|dvs|Выкл|Вимк|מינ)\.$/;
/** Characters that nobody sees in an editor. The exceptions shape the letters, or stand before punctuation. */
const INVISIBLE = /[\p{Cf}\p{Cc}\u00A0\u2028\u2029\u202F]/gu;
/**
 * The one character from INVISIBLE that a language may use, such as the zero width non-joiner in
 * Persian. A match is compared with this single character, so a second exception for the same
 * language would need another form.
 */
const SPELLED_WITH: Record<string, string> = { fa: '\u200C', ml: '\u200C', fr: '\u00A0' };
/**
 * Languages with a spelling of their own. For the others the English one must be there.
 */
const WIFI: Record<string, RegExp> = { de: /WLAN/, nl: /wifi/i };
const NAMES = ['Dormelo', 'Radadaz Ozoraro', 'Premium', 'Tapo', 'TP-Link', 'ONVIF', 'Wyze', 'Amcrest'];
const SERVICE_NAMES = ['Lanbridge', 'Skyhop'];
/** They have words of their own for both services. */
const OWN_SERVICE_NAMES = ['ar', 'az', 'he', 'tr', 'yi', 'hy', 'fa', 'ml', 'zh-CN', 'zh-HK'];

/**
 * The names that a translation must contain, which are those in its English text. The rule that
 * asks for them searches the text in decomposed form, where an accent follows its letter as a
 * separate character: `Dormeló` still contains `Dormelo` there.
 */
const namesIn = ({ code, key, english }: Text): string[] => {
  const services = OWN_SERVICE_NAMES.includes(code) || key === 'relayQuota.title' ? [] : SERVICE_NAMES;
  return [...NAMES, ...services].filter((name) => english.includes(name));
};

/** What is wrong with a text, by the rule that it breaks. */
const RULES: Record<string, (text: Text) => boolean> = {
  'not in normal form C': ({ text }) => text !== text.normalize('NFC'),
  'a space at an end, or two in a row': ({ text }) => text !== text.trim() || text.includes('  '),
  'three dots for an ellipsis': ({ text }) => text.includes('...'),
  'an invisible character': ({ text, code }) => (text.match(INVISIBLE) ?? []).some((it) => it !== SPELLED_WITH[code]),
  'other digits than 0 to 9': ({ text }) => /(?![0-9])\p{Nd}/u.test(text),
  'a Latin letter in a word of another script': ({ text }) =>
    /(?=\p{L})[\p{sc=Grek}\p{sc=Cyrl}\p{sc=Armn}]\p{sc=Latn}|\p{sc=Latn}(?=\p{L})[\p{sc=Grek}\p{sc=Cyrl}\p{sc=Armn}]/u.test(
      text,
    ),
  'straight double quotes': ({ text, code }) => text.includes('"') && !['en', 'ml', 'nl'].includes(code),
  'an ellipsis more or less than English': ({ text, english }) => count(text, '…') !== count(english, '…'),
  'a " · " more or less than English': ({ text, english }) => count(text, ' · ') !== count(english, ' · '),
  'a final full stop where English has none, or none where it has one': ({ text, code, english }) =>
    text.endsWith(FULL_STOPS[code] ?? '.') !== english.endsWith('.') && !ABBREVIATION.test(text),
  'other numbers than English': ({ text, english }) => twoDigits(text) !== twoDigits(english),
  // Hungarian lengthens a name's last vowel before an ending.
  'a name is missing': (text) => namesIn(text).some((name) => !text.text.normalize('NFD').includes(name)),
  'no word for Wi-Fi': ({ text, code, english }) => english.includes('Wi-Fi') && !(WIFI[code] ?? /Wi-Fi/).test(text),
  'a placeholder not exactly once': ({ text, family }) =>
    family === 'desktop' && tokens(text).named.some((name) => count(text, `{${name}}`) !== 1),
  'an "@" or a line break': ({ text, family }) => family === 'desktop' && /[@\n]|<br/.test(text),
  'still English': ({ text, code, key, english }) =>
    code !== 'en' && text === english && english.split(' ').length > 4 && !key.startsWith('sleepSounds.sounds.'),
};

/** Labels that stand in other texts of the same language, word for word. */
const QUOTED: { in: [Family, string[]]; label: [Family, string] }[] = [
  { in: ['window', ['onboarding.invitedDesc', 'onboarding.familyText']], label: ['window', 'settings.addMember'] },
  {
    in: ['window', ['onboarding.cameraStartDesc', 'onboarding.option2Text']],
    label: ['window', 'cameras.startStream'],
  },
  { in: ['desktop', ['relayPage.noCameraText']], label: ['window', 'nav.cameras'] },
  { in: ['desktop', ['relayPage.noCameraText']], label: ['window', 'ipCamera.addWifi'] },
];

/**
 * Covers what can't be judged from one text alone, because it relates several texts of a language,
 * partly across the two families.
 */
function faultsBetweenTexts(code: string): string[] {
  // An absent text reads as an empty string. An empty label is contained in any text, so its
  // absence brings no fault here and is left to the comparison with English.
  const text = ([family, key]: [Family, string]) => tableOf(family, code)[key] ?? '';
  // The search minds upper and lower case, so a label quoted in mid-sentence keeps its capitals.
  const faults = QUOTED.flatMap(({ in: [family, keys], label }) =>
    keys.filter((key) => !text([family, key]).includes(text(label))).map((key) => `${key} lacks "${text(label)}"`),
  );
  if (text(['desktop', 'relayPage.alertTitle']) !== text(['window', 'desktop.cameraSharing']))
    faults.push('relayPage.alertTitle is not desktop.cameraSharing');
  // Equal length is a fault too: the short form must really save room.
  for (const name of ['openApp', 'stopService'])
    if (text(['desktop', `popover.${name}Short`]).length >= text(['desktop', `popover.${name}`]).length)
      faults.push(`popover.${name}Short is no shorter than popover.${name}`);
  // In the window's texts the `@` is written as a literal, `{'@'}`, since the message library
  // reads a bare one as syntax. The address is therefore sought in that form.
  if (!text(['window', 'deleteAccount.errorContactSupport']).includes(SUPPORT_EMAIL.replace('@', "{'@'}")))
    faults.push('deleteAccount.errorContactSupport has another address');
  return faults;
}

test('every language has a catalogue for the window and one for the rest', () => {
  // The copy matters: sort works in place and would reorder the shared SUPPORTED_LOCALES.
  for (const family of families) expect(Object.keys(tables[family]).sort()).toEqual([...SUPPORTED_LOCALES].sort());
});

test('all languages keep what English says, and are written cleanly', () => {
  // The codes come from the window's files; a language found only in the desktop family makes the
  // test above fail instead. English runs through as well, compared with itself, so the rules of
  // spelling hold for it too.
  const faults = Object.keys(tables.window).flatMap((code) => [
    ...families.flatMap((family) => {
      const [english, table] = [tableOf(family, 'en'), tableOf(family, code)];
      // Desktop texts don't use the message syntax option. A rule of their own forbids them any
      // `@`.
      const { missing, extra, problems } = compareTables(english, table, { messageSyntax: family === 'window' });
      // One missing or extra key shifts the whole sequence, so the order is reported only when
      // both tables have the same keys.
      const isOrdered = Object.keys(table).join() === Object.keys(english).join();
      // The rules also run on extra keys, against an empty English text, so such a key can bring
      // more than one fault: a final full stop, for example, then counts as one that English
      // lacks.
      return [
        ...missing.map((key) => `${key}: missing`),
        ...extra.map((key) => `${key}: English has none`),
        ...problems.map(({ key, problem }) => `${key}: ${problem}`),
        // In the same order, so that files compare line by line.
        ...(isOrdered || missing.length || extra.length ? [] : ['other order than in English']),
        ...Object.entries(table).flatMap(([key, text]) =>
          Object.entries(RULES)
            .filter(([, isBroken]) => isBroken({ family, code, key, text, english: english[key] ?? '' }))
            .map(([rule]) => `${key}: ${rule}: ${text}`),
        ),
      ].map((fault) => `${code}, ${family}: ${fault}`);
    }),
    ...faultsBetweenTexts(code).map((fault) => `${code}: ${fault}`),
  ]);
  expect(faults).toEqual([]);
});
