import { getDesktopBridge } from './bridge';
import type { PluginListener } from './platformCore';

type Listener = () => void;
const listeners = new Map<string, Set<Listener>>();

/** Opens the sign-in in the system browser. A system browser never tells when its tab closes, so no event comes. */
export const browserPlugin = {
  async open({ url }: { url: string }): Promise<void> {
    const bridge = getDesktopBridge();
    if (bridge) await bridge.oauth.open(url);
    else globalThis.open(url, '_blank', 'noopener');
  },
  async close(): Promise<void> {},
  async addListener(name: string, listener: Listener): Promise<PluginListener> {
    const known = listeners.get(name) ?? new Set();
    listeners.set(name, known.add(listener));
    return { remove: async () => void known.delete(listener) };
  },
  removeAllListeners: async (): Promise<void> => listeners.clear(),
};
