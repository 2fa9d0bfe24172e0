// Holds every translation against the English document: all faults in one list, as for the catalogues.
import { expect, test } from 'vitest';
import { SUPPORTED_LOCALES } from '../../shared/i18n/languages';
import { renderLegalMarkdown } from './markdown';

const texts = import.meta.glob<string>('./texts/*.md', { eager: true, query: '?raw', import: 'default' });
const textOf = (id: string, code: string) => texts[`./texts/${id}-${code}.md`] ?? '';

const DOCUMENTS = [
  { id: 'terms', sections: 16 },
  { id: 'privacy', sections: 11 },
];
/** What a translation has more or less than English, by document, language and section; 0 is what comes before them. */
const OTHER_BOLD: Record<string, number> = { 'terms af 1': -1, 'terms it 1': -1, 'privacy zh-HK 0': 4 };
/** The liability cap stands there in words. */
const IN_WORDS = 'terms fa 9';
const WITHOUT_NOTICE = ['en', 'es'];

const count = (text: string, part: RegExp) => text.match(part)?.length ?? 0;
const westernDigits = (text: string) => text.replace(/[۰-۹]/g, (digit) => String(digit.charCodeAt(0) - 0x06f0));
const figures = (text: string): string[] => westernDigits(text).match(/\d{2,}/g) ?? [];

function faultsOf(id: string, code: string, sections: number): string[] {
  const text = textOf(id, code);
  const faults: string[] = [];
  const expectTrue = (holds: boolean, fault: string) => holds || faults.push(fault);
  const blocks = text.slice(0, -1).split('\n\n');
  expectTrue(/[^\n]\n$/.test(text) && !blocks.some((block) => /^$|\n/.test(block)), 'a block is not exactly one line');
  expectTrue(
    !/\t|\r| $/m.test(text) && text === text.normalize('NFC'),
    'a tab, a space at an end, or no normal form C',
  );
  expectTrue(
    !/[*#[\]]|^- /m.test(renderLegalMarkdown(text).replace(/<[^>]*>|&#39;/g, '')),
    'a mark of Markdown is left',
  );

  const notice = blocks[1] ?? '';
  const isSlanted = /^\*[^*]+\*$/.test(notice);
  const hasNotice = !WITHOUT_NOTICE.includes(code);
  expectTrue(isSlanted === (hasNotice && `${id} ${code}` !== 'terms nl'), 'the notice after the title');
  if (hasNotice) blocks.splice(1, 1);

  const parts = (document: string) => document.split(/^(?=## )/m);
  const [english, translated] = [parts(textOf(id, 'en')), parts(blocks.join('\n\n'))];
  expectTrue(translated.length === sections + 1, `${translated.length - 1} sections`);
  for (const [number, source] of english.entries()) {
    const part = translated[number] ?? '';
    const place = `${id} ${code} ${number}`;
    const differ = (what: string, pattern: RegExp, more = 0) => {
      const [is, wanted] = [count(part, pattern), count(source, pattern) + more];
      expectTrue(is === wanted, `section ${number}: ${is} ${what} for ${wanted}`);
    };
    if (number > 0) expectTrue(part.startsWith(`## ${number}. `), `section ${number}: its heading's number`);
    differ('subsections', /^### /gm);
    differ('paragraphs', /^(?!- |#).+/gm);
    differ('items', /^- /gm);
    differ('bold spans', /\*\*[^*]+\*\*/g, OTHER_BOLD[place]);
    const rest = figures(part);
    const missing = figures(source).filter((figure) => {
      const index = rest.indexOf(figure);
      if (index >= 0) rest.splice(index, 1);
      return index < 0;
    });
    expectTrue(!missing.length || place === IN_WORDS, `section ${number}: ${missing.join(', ')} missing`);
  }
  return faults;
}

test('every language has both documents, in the form of the English ones', () => {
  const faults = DOCUMENTS.flatMap(({ id, sections }) =>
    SUPPORTED_LOCALES.flatMap((code) =>
      (textOf(id, code) ? faultsOf(id, code, sections) : ['missing']).map((fault) => `${code}, ${id}: ${fault}`),
    ),
  );
  expect(faults).toEqual([]);
});
