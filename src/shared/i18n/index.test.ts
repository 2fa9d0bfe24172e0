/*
 * Checks the filling in of texts, the choice of the first language, and the translator that joins
 * both with loaded tables. Most translator tests pass in a loader of their own, by which they
 * decide whether and when a language arrives. The real loader serves the test on text direction
 * and the last one.
 */
import { describe, expect, test } from 'vitest';
import { createTranslator, format, resolveLanguage } from '.';
import type { NestedTexts } from './catalog';
import { FSI, PDI } from './languages';
import { loadDictionary } from './load-dictionary';

// Inserted values are not read again, so `$&` or `{other}` within one stays as it is. Of two
// forms, only a count of 1 takes the first. Three stand for none, one and many. With four, the
// count is the position, held to the last: 9 gives `d`. A count given as a string chooses nothing,
// and the pipe remains.
test.each<[string, Record<string, string | number>, string]>([
  ['{name}: {status}', { name: 'Ann' }, 'Ann: {status}'],
  ['{ name }: { status }', { name: 'Ann' }, 'Ann: { status }'],
  ['{name}', { name: "$& {other} {'x'} $1", other: 'no' }, "$& {other} {'x'} $1"],
  ['{constructor}', {}, '{constructor}'],
  ["help{'@'}example.org", {}, 'help@example.org'],
  ['a | b', { count: 1 }, 'a'],
  ['a | b', { count: 0 }, 'b'],
  ['a | b', { count: 2 }, 'b'],
  ['none | one | {count} of them', { count: 0 }, 'none'],
  ['none | one | {count} of them', { count: 5 }, '5 of them'],
  ['none | one | many', { n: 1 }, 'one'],
  ['a | b | c | d', { count: 9 }, 'd'],
  ['a | {count}', { count: '1' }, 'a | 1'],
])('%j with %j reads %j', (text, params, expected) => {
  expect(format(text, params)).toBe(expected);
});

// A stored choice must be an exact code, so `ZH-hk` is passed over. Of the system's languages
// `nb-NO` matches none, and `de-AT` gives `de` before `fr` has its turn.
test.each([
  ['zh-HK', [], 'zh-HK'],
  ['ZH-hk', ['nb-NO', 'de-AT', 'fr'], 'de'],
  [undefined, [], 'en'],
])('stored %j, system %j: %s', (stored, system, expected) => {
  expect(resolveLanguage(stored, system)).toBe(expected);
});

describe('translator', () => {
  const CAMERA = 'tray.cameraLine'; // {name}: {status}
  const values = { name: 'Ann', status: 'on' };

  test('falls back to English, then to the key', async () => {
    // Spanish is built in, so this loader is not asked for it, and its empty text doesn't show
    // below.
    const i18n = createTranslator({ loadDictionary: async () => ({ tray: { quit: '' } }) });
    expect(await i18n.setLocale('es')).toBe('es');
    expect(i18n.t('tray.quit')).toBe('Salir');
    expect(i18n.t('no.such {key}')).toBe('no.such {key}');
    expect(i18n.t('constructor')).toBe('constructor');
    // French is not loaded yet, so English answers. Once loaded, its empty text counts: only an
    // absent key falls back.
    expect(i18n.translate('fr', 'tray.quit')).toBe('Quit');
    await i18n.load('fr');
    expect(i18n.translate('fr', 'tray.quit')).toBe('');
    expect(i18n.translate('fr', CAMERA, values)).toBe('Ann: on');
    // The lookup is in the flat table, where the section `tray` is no key itself.
    expect([i18n.has('tray.quit'), i18n.has('tray')]).toEqual([true, false]);
  });

  test('a language without texts is current all the same, and is asked for again', async () => {
    // The first request fails and the second succeeds. load must turn the failure into false
    // without storing a table, else the second answer would never be fetched.
    const answers = [Promise.reject(new Error('offline')), Promise.resolve({ tray: { quit: 'Beenden' } })];
    const i18n = createTranslator({ loadDictionary: async () => answers.shift() });
    expect(await i18n.setLocale('de')).toBe('de');
    expect([i18n.locale, i18n.t('tray.quit')]).toEqual(['de', 'Quit']);
    expect(await i18n.load('de')).toBe(true);
    expect(i18n.t('tray.quit')).toBe('Beenden');
    expect(await i18n.setLocale('xx')).toBe('en');
  });

  test('isolates values by the direction of the language, also in English texts', async () => {
    const i18n = createTranslator({ loadDictionary });
    await i18n.setLocale('ar');
    expect(i18n.dir).toBe('rtl');
    // The marks go by the language asked for, not by the table in which the text was found.
    expect(i18n.t(CAMERA, values)).toContain(`${FSI}Ann${PDI}`);
  });

  test('the latest wish for a language wins', async () => {
    // Keeps the function that resolves each request, so that the test can let French arrive before
    // German.
    const arrivals = new Map<string, (texts: NestedTexts) => void>();
    const i18n = createTranslator({
      loadDictionary: (code) => new Promise((resolve) => arrivals.set(code, resolve)),
    });
    // setLocale runs without a pause up to its request, so both functions are in the map when the
    // next line needs them.
    const wishes = [i18n.setLocale('de'), i18n.setLocale('fr')];
    arrivals.get('fr')?.({});
    await wishes[1];
    arrivals.get('de')?.({});
    // German arrives last, but its wish is no longer the latest. It leaves the current language
    // alone and answers with `fr`.
    expect(await Promise.all(wishes)).toEqual(['fr', 'fr']);
  });
});

test('only languages of the app lead to a file', async () => {
  // English belongs here because the translator holds it from the start. The codes with a path in
  // them must not lead out of the folder or around that rule.
  for (const code of ['en', 'xx', '../languages', '../locales/en']) expect(await loadDictionary(code)).toBeUndefined();
});
