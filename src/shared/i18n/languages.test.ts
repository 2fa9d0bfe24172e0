/*
 * Fixes which language a system's tag leads to, which languages run from right to left, and where
 * direction marks are put into texts and their values.
 */
import { expect, test } from 'vitest';
import { directionOf, embedRightToLeft, FSI, isolateTranslationArgs, matchLocale, PDI } from './languages';

// The old codes `iw` and `ji` count as `he` and `yi`. In Chinese the script outweighs the region:
// `zh-Hans-HK` gives `zh-CN`, though `zh-HK` stays itself.
test.each([
  ['de', ['de-AT', ' de_AT ', 'de-AT.UTF-8']],
  ['en', ['EN-us', 'en-']],
  ['es', ['es-419']],
  ['uk', ['uk_UA']],
  ['he', ['HE', 'iw', 'iw-IL']],
  ['yi', ['ji']],
  ['zh-CN', ['zh', 'zh-CN', 'zh-SG', 'zh-Hans', 'zh-Hans-HK', 'zh-Latn', 'zh-hantx']],
  ['zh-HK', ['zh-TW', 'zh-HK', 'zh-MO', 'zh-Hant', 'zh-Hant-TW', 'yue-HK']],
  [undefined, ['nb-NO', 'fil', 'english', 'de.UTF-8', '', '  ', undefined]],
])('%s is the language of %j', (code, tags) => {
  expect(tags.map(matchLocale)).toEqual(tags.map(() => code));
});

test('the direction goes by exact codes', () => {
  // `HE` and `iw` come out as left to right, so a raw tag has to go through matchLocale first.
  expect(['he', 'yi', 'ar', 'fa', 'HE', 'iw', 'en', undefined].map(directionOf)).toEqual(
    ['rtl', 'rtl', 'rtl', 'rtl', 'ltr', 'ltr', 'ltr', 'ltr'], //
  );
});

test('lines are embedded one by one, and a path is left alone', () => {
  // Only the lines with Hebrew or Arabic letters get the pair of marks; the path and the empty
  // line stay bare.
  expect(embedRightToLeft('Ann: שלום\n/home/ann\n\nسلام')).toBe('\u202bAnn: שלום\u202c\n/home/ann\n\n\u202bسلام\u202c');
});

const isolated = (text: string) => FSI + text + PDI;

// `count` and `n` must stay numbers, since format chooses a plural form only by a number. `total`
// becomes marked text.
test.each([
  [
    [{ name: 'Ann', count: 3, n: 1, total: 5, note: '', on: true }, 'rest'],
    [{ name: isolated('Ann'), count: 3, n: 1, total: isolated('5'), note: '', on: true }, 'rest'],
  ],
  [[[3, 'x', Number.NaN]], [[isolated('3'), isolated('x'), Number.NaN]]],
  [['text'], ['text']],
  [[null], [null]],
  [[], []],
])('from right to left %j is inserted as %j', (args, expected) => {
  expect(isolateTranslationArgs(args, 'rtl')).toEqual(expected);
  // toBe asks for the very same array: from left to right nothing is copied.
  expect(isolateTranslationArgs(args, 'ltr')).toBe(args);
});
