import { computed, onBeforeUnmount, ref } from 'vue';
import { isWindowShown } from '../../platform/windowShown';

/**
 * Whether the user can see this page. The kit keeps the page that was left last alive, and the window's pages run on
 * while it is hidden. The page has to bind `pageEvents`.
 */
export function usePageInView() {
  const isCurrent = ref(false);
  onBeforeUnmount(() => {
    isCurrent.value = false;
  });
  const pageEvents = {
    'onPage:beforein': () => {
      isCurrent.value = true;
    },
    'onPage:beforeout': () => {
      isCurrent.value = false;
    },
  };
  return { isCurrent, isInView: computed(() => isCurrent.value && isWindowShown.value), pageEvents };
}
