import type { NestedTexts } from './catalog';

// The build keeps one chunk for each language, for the main process as well as for the pages.
const modules = import.meta.glob<NestedTexts>(['./locales/*.ts', '!./locales/{en,es}.ts'], { import: 'default' });

/** The desktop texts of a language beside English and Spanish, or nothing when it is not translated. */
export const loadDictionary = async (code: string): Promise<NestedTexts | undefined> =>
  modules[`./locales/${code}.ts`]?.();
