import { getDesktopBridge } from './bridge';

/**
 * The runtime that the window shares with the phone apps, as the desktop answers for it. Any name but "web" would make
 * free accounts look like users of an ad blocker, who may not stream; "native" leads the sign-in to the system browser.
 */
export const platformCore = {
  getPlatform: (): string => 'web',
  isNativePlatform: (): boolean => true,
  /** The desktop has none of the phones' native plugins. */
  registerPlugin: (_name: string): undefined => undefined,
};

export interface AppEvents {
  appUrlOpen: { url: string };
  appStateChange: { isActive: boolean };
  /** A phone's own button; never raised here. */
  backButton: undefined;
}

export interface PluginListener {
  remove(): Promise<void>;
}

const subscriptions = new Set<() => void>();

function subscribe<Name extends keyof AppEvents>(
  name: Name,
  listener: (event: AppEvents[Name]) => void,
): (() => void) | undefined {
  const bridge = getDesktopBridge();
  const deliver = listener as (event: unknown) => void;
  if (name === 'appUrlOpen') return bridge?.onAppUrlOpen(deliver);
  if (name === 'appStateChange') return bridge?.onAppState(deliver);
  return undefined;
}

export const appPlugin = {
  async addListener<Name extends keyof AppEvents>(
    name: Name,
    listener: (event: AppEvents[Name]) => void,
  ): Promise<PluginListener> {
    const stop = subscribe(name, listener);
    if (stop) subscriptions.add(stop);
    return {
      async remove() {
        if (stop && subscriptions.delete(stop)) stop();
      },
    };
  },

  async removeAllListeners(): Promise<void> {
    for (const stop of subscriptions) stop();
    subscriptions.clear();
  },

  /** The main process hands links over as events, also the one that started the app. */
  getLaunchUrl: async (): Promise<{ url: string } | undefined> => undefined,
};
