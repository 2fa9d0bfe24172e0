// Holds every language of both catalogue families against English: a new language is checked by adding its file.
import { expect, test } from 'vitest';
import { compareTables, flatten, tokens } from './catalog';
import { SUPPORTED_LOCALES } from './languages';

const desktop = import.meta.glob<object>('./locales/*.ts', { eager: true, import: 'default' });
const window = import.meta.glob<object>('../../app/i18n/locales/*.ts', { eager: true, import: 'default' });

const families = [
  { family: 'desktop', messageSyntax: false, modules: desktop },
  { family: 'window', messageSyntax: true, modules: window },
].map(({ modules, ...rest }) => {
  const tables = Object.entries(modules).map(([path, texts]) => ({
    code: path.slice(path.lastIndexOf('/') + 1, -'.ts'.length),
    texts: flatten(texts),
  }));
  return { ...rest, tables, english: tables.find(({ code }) => code === 'en')?.texts ?? {} };
});

test.each(families)('the English texts of the $family can be read', ({ english, messageSyntax }) => {
  const faulty = Object.entries(english).filter(([, text]) => {
    const { pipes, strayBraces, rawAt } = tokens(text);
    return !text.trim() || pipes || strayBraces || (messageSyntax && rawAt);
  });
  expect(Object.keys(english)).not.toEqual([]);
  expect(faulty).toEqual([]);
});

test.each(families.flatMap(({ tables, ...family }) => tables.map((table) => ({ ...family, ...table }))))(
  'the $family speaks $code',
  ({ code, texts, english, messageSyntax }) => {
    expect(SUPPORTED_LOCALES).toContain(code);
    expect(compareTables(english, texts, { messageSyntax })).toEqual({ missing: [], extra: [], problems: [] });
    expect(Object.keys(texts)).toEqual(Object.keys(english)); // in the same order, so that files compare line by line
  },
);
