import { DEFAULT_LOCALE, matchLocale } from '../../shared/i18n/languages';
import { devicePlugin } from '../platform/devicePlugin';

export interface LanguageSources {
  device?: { getLanguageCode?: () => Promise<{ value: string }> };
  view?: { language?: string; languages?: readonly string[] };
}

/** The app's language for someone who has not chosen one. */
export async function detectLanguage({
  device = devicePlugin,
  view = globalThis.navigator,
}: LanguageSources = {}): Promise<string> {
  const candidates = [view?.language, ...(view?.languages ?? [])];
  try {
    // Last, because it lacks the region that tells the two kinds of Chinese apart.
    candidates.push((await device.getLanguageCode?.())?.value);
  } catch (error) {
    console.debug('Error detecting device language:', error);
  }
  return candidates.map(matchLocale).find((code) => code !== undefined) ?? DEFAULT_LOCALE;
}
