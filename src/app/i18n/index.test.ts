import { beforeEach, expect, test, vi } from 'vitest';
import { createSSRApp, defineComponent } from 'vue';
import { renderToString } from 'vue/server-renderer';
import { useI18n } from 'vue-i18n';
import { FSI, PDI } from '../../shared/i18n/languages';
import { catalogueLoaders, initAppLanguage, loadAppLanguage, setAppLanguage, textDirection, windowI18n } from '.';

const CHOICE = 'CapacitorStorage.app_language';
const { t, te, locale } = windowI18n.global;
const root = { lang: 'en', dir: '' };
const stored = new Map<string, string>();
let announced: string[];

beforeEach(() => {
  announced = [];
  stored.clear();
  Object.assign(root, { lang: 'en', dir: '' });
  locale.value = 'en';
  vi.stubGlobal('document', { documentElement: root });
  vi.stubGlobal('navigator', { language: 'de-AT', languages: ['de-AT'] });
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  vi.stubGlobal('dormeloDesktop', { setLanguage: async (code: string) => announced.push(code) });
  catalogueLoaders.set('de', async () => ({ example: { greeting: 'Hallo {name}' } }));
});

const shown = () => ({ locale: locale.value, ...root, direction: textDirection.value, announced });

test.each([
  [undefined, 'de', 'ltr'],
  ['', 'de', 'ltr'],
  ['xx', 'de', 'ltr'],
  ['en', 'en', 'ltr'],
  ['he', 'he', 'rtl'],
] as const)('with %j stored the window starts in %s', async (choice, code, dir) => {
  catalogueLoaders.set('he', async () => ({}));
  if (choice !== undefined) stored.set(CHOICE, choice);
  expect(await initAppLanguage()).toBe(code);
  expect(shown()).toEqual({ locale: code, lang: code, dir, direction: dir, announced: [code] });
  expect(stored.get(CHOICE)).toBe(choice); // only the user's own choice is kept
});

test('a choice is stored; an unknown language is not', async () => {
  await setAppLanguage('xx');
  expect(shown()).toEqual({ locale: 'en', lang: 'en', dir: '', direction: 'ltr', announced: [] });
  await setAppLanguage('es');
  expect(shown()).toEqual({ locale: 'es', lang: 'es', dir: 'ltr', direction: 'ltr', announced: ['es'] });
  expect(stored.get(CHOICE)).toBe('es');
});

test('a catalogue that fails to load leaves English texts, and is loaded with the next choice', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  catalogueLoaders.set('ar', () => Promise.reject(new Error('offline')));
  await setAppLanguage('ar');
  expect(warn).toHaveBeenCalledWith('Error loading the ar dictionary:', expect.any(Error));
  expect(shown()).toMatchObject({ locale: 'ar', dir: 'rtl', announced: ['ar'] });
  expect(t('toolbar.cameras')).toBe('Cameras');
  expect([te('toolbar.cameras'), te('toolbar.cameras', 'en')]).toEqual([false, true]);

  catalogueLoaders.set('ar', async () => ({ toolbar: { cameras: '{name} {count} {total}' } }));
  await setAppLanguage('ar');
  expect(t('toolbar.cameras', { name: 'Ann', count: 2, total: 0 })).toBe(`${FSI}Ann${PDI} 2 ${FSI}0${PDI}`);
});

test('components isolate inserted values as well', async () => {
  catalogueLoaders.set('fa', async () => ({ greeting: 'سلام {name}' }));
  await setAppLanguage('fa');
  const values = { name: 'Ann' };
  const component = defineComponent({
    setup: () => ({ own: useI18n().t('greeting', values) }),
    render() {
      return [this.own, this.$t('greeting', values)].join();
    },
  });
  const text = `سلام ${FSI}Ann${PDI}`;
  expect(await renderToString(createSSRApp(component).use(windowI18n))).toBe(`${text},${text}`);
});

test('of two choices the later one wins', async () => {
  const arrivals: (() => void)[] = [];
  catalogueLoaders.set('fr', () => new Promise((resolve) => arrivals.push(() => resolve({}))));
  const first = setAppLanguage('fr');
  await setAppLanguage('es');
  arrivals[0]?.();
  await first;
  expect([locale.value, stored.get(CHOICE), announced]).toEqual(['es', 'es', ['es']]);
  expect(await loadAppLanguage('fr')).toBe(true);
  expect(arrivals).toHaveLength(1);
});

test('works without storage and main process', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('localStorage', undefined);
  vi.stubGlobal('dormeloDesktop', undefined);
  expect(await initAppLanguage()).toBe('de');
  await setAppLanguage('es');
  expect(locale.value).toBe('es');
  expect(warn.mock.calls.map(([text]) => text)).toEqual([
    'Error reading language from Preferences:',
    'Error saving language preference:',
  ]);
});
