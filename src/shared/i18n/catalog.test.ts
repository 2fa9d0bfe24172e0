/*
 * Checks the catalogue helpers on small made-up texts, from the flattening of nested sections to
 * the comparison of whole tables. The expected lists also fix the wording and order of the
 * problems.
 */
import { expect, test } from 'vitest';
import { clean, compareTables, flatten, isClean, textProblems } from './catalog';

test('flattens sections and lists, and drops empty sections', () => {
  expect(flatten({ a: { b: 'x', c: {} }, d: 2, e: ['y', { f: 'z' }] })).toEqual({
    'a.b': 'x',
    d: '2',
    'e.0': 'y',
    'e.1.f': 'z',
  });
});

test('cleans a text for the phone apps', () => {
  expect(clean("help{'@'}example.org<br/>or<br >call {name}")).toBe('help@example.org\nor\ncall {name}');
});

// In each row stand the English text, its translation and the problems expected. Order alone is no
// problem, nor are spaces within the braces, as the first row shows.
test.each([
  ['{name}: {status}', '{ status } - {name}', []],
  ['{name}: {status}', '{name}', ['placeholders {name}, {status} != {name}']],
  ["a{'@'}b", 'a b', ["literals {'@'} != "]],
  ['a<br/>b', 'a b', ['<br> 1 != 0']],
  ['a | b', 'a', ['plural pipes | 1 != 0']],
  ['a', 'a}', ['unmatched { or }']],
  ['a', 'a@b', ["raw @ (write {'@'})"]],
  ['{name}', '  ', ['empty']],
  ['a', undefined, ['empty']],
])('%j as %j: %j', (english, translated, problems) => {
  expect(textProblems(english, translated, { messageSyntax: true })).toEqual(problems);
});

test('braces and @ matter only to the message library', () => {
  expect(textProblems('a', 'a}@b')).toEqual([]);
});

test('compares tables', () => {
  const english = { b: '{x}', a: 'A', c: 'C' };
  expect(isClean(compareTables(english, english))).toBe(true);
  // `b` is in both tables but lost its placeholder, and an empty list of names prints as `{}`. `z`
  // stands before `y` here to show that the report sorts its keys.
  const report = compareTables(english, { b: 'B', z: 'Z', y: 'Y' });
  expect(report).toEqual({
    missing: ['a', 'c'],
    extra: ['y', 'z'],
    problems: [{ key: 'b', problem: 'placeholders {x} != {}' }],
  });
  expect(isClean(report)).toBe(false);
});
