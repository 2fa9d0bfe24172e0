import { computed } from 'vue';
import { createI18n } from 'vue-i18n';
import type { NestedTexts } from '../../shared/i18n/catalog';
import { directionOf, isolateTranslationArgs, SUPPORTED_LOCALES } from '../../shared/i18n/languages';
import { getDesktopBridge } from '../platform/bridge';
import { preferences } from '../platform/preferences';
import { detectLanguage } from './detectLanguage';
import en from './locales/en';
import es from './locales/es';

const CHOICE = 'app_language';

const modules = import.meta.glob<NestedTexts>(['./locales/*.ts', '!./locales/{en,es}.ts'], { import: 'default' });

/** By language code; English and Spanish are built in. */
export const catalogueLoaders = new Map(
  Object.entries(modules).map(([path, load]) => [path.slice('./locales/'.length, -'.ts'.length), load]),
);

const builtIn: Record<string, NestedTexts> = { en, es };

export const windowI18n = createI18n({
  legacy: false,
  locale: 'en',
  fallbackLocale: 'en',
  messages: builtIn,
  missingWarn: false,
  fallbackWarn: false,
  warnHtmlMessage: false, // the kit's dialogs break their lines with tags
});

const { locale } = windowI18n.global;

// Replaced before the app uses them, so that templates, components and plain modules all go through them.
const operations = windowI18n.global as unknown as {
  t: (key: string, ...args: unknown[]) => string;
  te: (key: string, code?: string) => boolean;
};
const { t, te } = operations;
operations.t = (key, ...args) => t(key, ...isolateTranslationArgs(args, directionOf(locale.value)));
// Without a language the library would ask the fallback, too.
operations.te = (key, code = locale.value) => te(key, code);

/** The direction of the current language. */
export const textDirection = computed(() => directionOf(locale.value));

const registered = new Set(Object.keys(builtIn));

/** Tells whether the language's texts are there; never fails. */
export async function loadAppLanguage(code: string): Promise<boolean> {
  if (registered.has(code)) return true;
  const load = catalogueLoaders.get(code);
  if (!load) return false;
  try {
    windowI18n.global.setLocaleMessage(code, await load());
    registered.add(code);
    return true;
  } catch (error) {
    console.warn(`Error loading the ${code} dictionary:`, error);
    return false;
  }
}

export function applyDocumentLanguage(code: string, page: Pick<Document, 'documentElement'> = document): void {
  const root = page.documentElement;
  if (!root) return;
  root.lang = code;
  root.dir = directionOf(code);
}

/** Lets the tray, the menus and the popover speak the window's language. */
export async function announceAppLanguage(code: string): Promise<void> {
  try {
    await getDesktopBridge()?.setLanguage?.(code);
  } catch (error) {
    console.debug('Could not tell the main process the app language:', error);
  }
}

/** The user's choice, else the language of the device. */
export async function resolveAppLanguage(): Promise<string> {
  try {
    const { value } = await preferences.get({ key: CHOICE });
    if (value && SUPPORTED_LOCALES.includes(value)) return value;
  } catch (error) {
    console.warn('Error reading language from Preferences:', error);
  }
  return detectLanguage();
}

let latestWish = 0;

/** Answers false when another language was wished for meanwhile. */
async function switchTo(code: string): Promise<boolean> {
  const wish = ++latestWish;
  await loadAppLanguage(code);
  if (wish !== latestWish) return false;
  locale.value = code; // also without its texts: English ones then show in its direction
  applyDocumentLanguage(code);
  void announceAppLanguage(code);
  return true;
}

export async function setAppLanguage(code: string): Promise<void> {
  if (!SUPPORTED_LOCALES.includes(code) || !(await switchTo(code))) return;
  try {
    await preferences.set({ key: CHOICE, value: code });
  } catch (error) {
    console.warn('Error saving language preference:', error);
  }
}

export async function initAppLanguage(): Promise<string> {
  const code = await resolveAppLanguage();
  await switchTo(code);
  return code;
}
