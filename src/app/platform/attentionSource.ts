import type { Source } from '../../shared/follow';
import { getDesktopBridge } from './bridge';

const isPageShown = (): boolean => globalThis.document?.hidden === false;

/** Whether somebody is at the computer. */
export const attentionSource: Source<boolean> = {
  async get() {
    const answer = getDesktopBridge()?.isAttended?.();
    return answer ? answer.then(Boolean, isPageShown) : isPageShown();
  },
  watch(listener) {
    const bridge = getDesktopBridge();
    if (bridge?.onAttention) return bridge.onAttention((message) => listener(Boolean(message?.attended)));
    const onChange = () => listener(isPageShown());
    globalThis.document?.addEventListener('visibilitychange', onChange);
    return () => globalThis.document?.removeEventListener('visibilitychange', onChange);
  },
};
