// The app's own copies of the legal texts, for when the server's can't be had. Translations come with their first use.
import { ref, watch } from 'vue';
import { useI18n } from 'vue-i18n';
import { renderLegalMarkdown } from './markdown';
import englishPrivacy from './texts/privacy-en.md?raw';
import englishTerms from './texts/terms-en.md?raw';

const english: Record<string, string> = { terms: englishTerms, privacy: englishPrivacy };
const translations = import.meta.glob<string>(['./texts/*.md', '!./texts/*-en.md'], {
  query: '?raw',
  import: 'default',
});

export const englishLegalText = (id: string): string | null => english[id] ?? null;

/** Null where there is no such text. */
export async function loadBuiltInLegalText(id: string, language: string): Promise<string | null> {
  if (language === 'en') return englishLegalText(id);
  return (await translations[`./texts/${id}-${language}.md`]?.()) ?? null;
}

/** The document in the window's language: in English until its translation has come. */
export function useBuiltInLegalText(id: string) {
  const { locale } = useI18n();
  const html = ref(renderLegalMarkdown(englishLegalText(id)));
  const lang = ref('en');
  watch(
    locale,
    async (language, _before, onCleanup) => {
      let isLatest = true;
      onCleanup(() => {
        isLatest = false;
      });
      const text = await loadBuiltInLegalText(id, language).catch((error: Error) => {
        console.warn(`[legal] the ${language} ${id} text could not be loaded:`, error.message);
        return null;
      });
      if (!isLatest) return;
      html.value = renderLegalMarkdown(text || englishLegalText(id));
      lang.value = text ? language : 'en';
    },
    { immediate: true },
  );
  return { html, lang };
}
