import { ref } from 'vue';
import { getDesktopBridge } from './bridge';

/** Whether the window is on the screen, neither hidden nor minimized. */
export const isWindowShown = ref(true);

getDesktopBridge()?.onShown(({ shown }) => {
  isWindowShown.value = shown;
});
