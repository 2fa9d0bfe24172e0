import { watch } from 'vue';
import { isWindowShown } from '../../platform/windowShown';

/**
 * Calls back when the window loses the focus or is minimized: from then on no button there sees the end of a hold.
 * Returns a function that ends the listening.
 */
export function watchLeaving(onLeave: () => void, win: EventTarget = window): () => void {
  const stopWatching = watch(isWindowShown, (isShown) => isShown || onLeave(), { flush: 'sync' });
  win.addEventListener('blur', onLeave);
  return () => {
    stopWatching();
    win.removeEventListener('blur', onLeave);
  };
}
