import { isAxiosError } from 'axios';
import type { Socket } from 'socket.io-client';
import { onBeforeUnmount, onMounted, watch } from 'vue';
import { appPlugin } from '../platform/platformCore';
import { httpClient } from '../services/httpClient';
import { type MaintenanceStore, useMaintenanceStore } from '../stores/maintenance';
import { useWebsocketStore } from '../stores/websocket';

export const MAINTENANCE_POLL_MS = 600_000;
const VERSION_HEADER = 'x-maintenance-banner';

let interceptor: number | undefined;

/** Every answer of the account API names the newest announcement, and a failure may be the start of an outage. */
export function installMaintenanceInterceptor(store: Pick<MaintenanceStore, 'noteVersion' | 'noteFailure'>): void {
  interceptor ??= httpClient.interceptors.response.use(
    (response) => {
      void store.noteVersion(response.headers[VERSION_HEADER]);
      return response;
    },
    (error: unknown) => {
      if (isAxiosError(error) && error.response) void store.noteVersion(error.response.headers[VERSION_HEADER]);
      void store.noteFailure(error);
      return Promise.reject(error);
    },
  );
}

export function removeMaintenanceInterceptor(): void {
  if (interceptor !== undefined) httpClient.interceptors.response.eject(interceptor);
  interceptor = undefined;
}

/** Keeps the announcement current for as long as the calling component lives. */
export function useMaintenancePolling({ pollIntervalMs = MAINTENANCE_POLL_MS } = {}): MaintenanceStore {
  const store = useMaintenanceStore();
  const websocket = useWebsocketStore();
  const known = new WeakSet<Socket>();
  const check = () => void store.check();
  const checkIfVisible = () => {
    if (document.visibilityState === 'visible') check();
  };
  const onOnline = () => void store.check({ force: true });
  const onOffline = () => store.noteOffline();
  let resumed: ReturnType<typeof appPlugin.addListener> | undefined;
  let interval: ReturnType<typeof setInterval> | undefined;

  onMounted(() => {
    installMaintenanceInterceptor(store);
    document.addEventListener('visibilitychange', checkIfVisible);
    window.addEventListener('online', onOnline);
    window.addEventListener('offline', onOffline);
    resumed = appPlugin.addListener('appStateChange', ({ isActive }) => isActive && check());
    resumed.catch((error: unknown) => console.debug('[maintenance] appStateChange listener unavailable:', error));
    interval = setInterval(checkIfVisible, pollIntervalMs);
    // The sign-in page has needed an answer already at the window's start.
    if (!store.confirmed) void store.restore().then(() => store.check({ force: true }));
  });
  watch(
    () => websocket.socket,
    (socket) => {
      if (!socket || known.has(socket)) return;
      known.add(socket);
      socket.on('maintenance:banner', (news?: { version?: unknown }) => void store.noteVersion(news?.version));
    },
    { immediate: true },
  );
  onBeforeUnmount(() => {
    document.removeEventListener('visibilitychange', checkIfVisible);
    window.removeEventListener('online', onOnline);
    window.removeEventListener('offline', onOffline);
    resumed?.then((listener) => listener.remove()).catch(() => {});
    clearInterval(interval);
    removeMaintenanceInterceptor();
    store.stopTimers();
  });
  return store;
}
