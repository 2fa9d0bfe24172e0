// How a catalogue becomes a flat table, and what a translation must keep of its English source.

export interface NestedTexts {
  [name: string]: string | NestedTexts;
}

/** Texts by dotted key, such as `status.overall.sharing`. */
export type FlatTexts = Record<string, string>;

/**
 * The group holds the bare name, so `{ name }` gives `name`. matchAll throws without the g flag.
 * With it, test and exec would carry a position from one call to the next, so use this shared
 * pattern only with replace, match and matchAll.
 */
export const PLACEHOLDER = /\{\s*([A-Za-z_][A-Za-z0-9_]*)\s*\}/g;
/** Shows characters that the message syntax would read otherwise: {'@'}. */
export const LITERAL = /\{'([^']*)'\}/g;
const LINE_BREAK = /<br\s*\/?>/g;

/**
 * Each nested object adds its name and a dot to the path. Lists are objects here too, so the first
 * item of `e` becomes `e.0`. An empty section yields no entry and disappears, and other values,
 * null included, become strings.
 */
export function flatten(texts: object, path = ''): FlatTexts {
  return Object.fromEntries(
    Object.entries(texts).flatMap(([name, value]) =>
      typeof value === 'object' && value !== null
        ? Object.entries(flatten(value, `${path}${name}.`))
        : [[path + name, String(value)]],
    ),
  );
}

/** The text as the phone apps show it. */
export const clean = (text: string): string => text.replace(LITERAL, '$1').replace(LINE_BREAK, '\n');

export interface Tokens {
  named: string[];
  literals: string[];
  breaks: number;
  pipes: number;
  strayBraces: number;
  rawAt: number;
}

/**
 * A translation may need another word order, so names and literals are sorted before they are
 * compared.
 */
const sorted = (texts: Iterable<string>): string[] => [...texts].sort((a, b) => a.localeCompare(b));

/** The parts of a text that its translations must keep. */
export function tokens(text: string): Tokens {
  // Literals and placeholders are taken out first, so that the `@` in `{'@'}` and the braces of
  // `{name}` don't count as raw. From `{'@'} {name} }` one stray brace is left.
  const rest = text.replace(LITERAL, '').replace(PLACEHOLDER, '');
  const count = (pattern: RegExp): number => rest.match(pattern)?.length ?? 0;
  // A name counts once however often it stands in the text, but a repeated literal counts each
  // time.
  return {
    named: sorted(new Set([...text.matchAll(PLACEHOLDER)].map(([, name = '']) => name))),
    literals: sorted(text.match(LITERAL) ?? []),
    breaks: count(LINE_BREAK),
    pipes: count(/\|/g),
    strayBraces: count(/[{}]/g),
    rawAt: count(/@/g),
  };
}

export interface TextOptions {
  /** For texts that the window's message library reads. */
  messageSyntax?: boolean;
}

/**
 * Returns an empty list for a translation that keeps what it must. A blank or absent one gives
 * `empty` alone, as further comparisons would only repeat that.
 */
export function textProblems(english: string, translated: unknown, { messageSyntax }: TextOptions = {}): string[] {
  if (typeof translated !== 'string' || !translated.trim()) return ['empty'];
  const [source, target] = [tokens(english), tokens(translated)];
  const problems: string[] = [];
  // Both sides are compared in the form in which they are printed, so a message shows exactly what
  // differs.
  const compare = (label: string, show: (tokens: Tokens) => string): void => {
    if (show(source) !== show(target)) problems.push(`${label} ${show(source)} != ${show(target)}`);
  };
  compare('placeholders', ({ named }) => `{${named.join('}, {')}}`);
  compare('literals', ({ literals }) => literals.join(' '));
  compare('<br>', ({ breaks }) => String(breaks));
  compare('plural pipes |', ({ pipes }) => String(pipes));
  // Only a surplus over English is a problem: what the source has itself, its translation may have
  // too.
  if (messageSyntax && target.strayBraces > source.strayBraces) problems.push('unmatched { or }');
  if (messageSyntax && target.rawAt > source.rawAt) problems.push("raw @ (write {'@'})");
  return problems;
}

export interface TableReport {
  missing: string[];
  extra: string[];
  problems: { key: string; problem: string }[];
}

/**
 * Texts are compared only under keys that both tables have, so a missing key is not reported as
 * empty as well. Object.hasOwn keeps inherited names such as `constructor` from passing for keys.
 */
export function compareTables(english: FlatTexts, translated: FlatTexts, options?: TextOptions): TableReport {
  const lacking = (keys: FlatTexts, table: FlatTexts) =>
    sorted(Object.keys(keys).filter((key) => !Object.hasOwn(table, key)));
  return {
    missing: lacking(english, translated),
    extra: lacking(translated, english),
    problems: Object.entries(english).flatMap(([key, text]) =>
      Object.hasOwn(translated, key)
        ? textProblems(text, translated[key], options).map((problem) => ({ key, problem }))
        : [],
    ),
  };
}

export const isClean = ({ missing, extra, problems }: TableReport): boolean =>
  !missing.length && !extra.length && !problems.length;
