import { ref, watch } from 'vue';
import { createTranslator, type Translate } from '../../shared/i18n';
import { loadDictionary } from '../../shared/i18n/load-dictionary';
import { windowI18n } from '.';

const { locale } = windowI18n.global;
const translator = createTranslator({ loadDictionary });
const dictionaries = ref(0);

watch(
  locale,
  async (code) => {
    if (await translator.load(code)) dictionaries.value += 1;
  },
  { immediate: true },
);

/** Settles when the window's language is there, or can't be had. */
export const dictionaryLoaded = (): Promise<unknown> => translator.load(locale.value);

/** A text that the window shares with the tray, in the window's language; drawn again once its dictionary is there. */
export const translateDesktop: Translate = (key, params) => {
  void dictionaries.value;
  return translator.translate(locale.value, key, params);
};
