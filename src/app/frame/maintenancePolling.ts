import type { Socket } from 'socket.io-client';
import { onBeforeUnmount, onMounted, watch } from 'vue';
import { httpClient } from '../services/httpClient';
import { MAINTENANCE_POLL_MS, type MaintenanceStore, useMaintenanceStore } from '../stores/maintenance';
import { useWebsocketStore } from '../stores/websocket';
import { followAnswers, followReturns } from './serviceNews';

let installed: (() => void) | undefined;

/** Every answer of the account API names the newest announcement, and a failure may be the start of an outage. */
export function installMaintenanceInterceptor(store: Pick<MaintenanceStore, 'noteVersion' | 'noteFailure'>): void {
  installed ??= followAnswers(
    httpClient,
    ({ headers }) => void store.noteVersion(headers['x-maintenance-banner']),
    (error) => void store.noteFailure(error),
  );
}

export function removeMaintenanceInterceptor(): void {
  installed?.();
  installed = undefined;
}

/** Keeps the announcement current for as long as the calling component lives. */
export function useMaintenancePolling({ pollIntervalMs = MAINTENANCE_POLL_MS } = {}): MaintenanceStore {
  const store = useMaintenanceStore();
  const websocket = useWebsocketStore();
  const known = new WeakSet<Socket>();
  const onOffline = () => store.noteOffline();
  let returns: ReturnType<typeof followReturns> | undefined;
  let interval: ReturnType<typeof setInterval> | undefined;

  onMounted(() => {
    installMaintenanceInterceptor(store);
    returns = followReturns('maintenance', {
      onUser: () => void store.check(),
      onNetwork: () => void store.check({ force: true }),
    });
    window.addEventListener('offline', onOffline);
    interval = setInterval(() => document.visibilityState === 'visible' && store.check(), pollIntervalMs);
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
    returns?.stop();
    window.removeEventListener('offline', onOffline);
    clearInterval(interval);
    removeMaintenanceInterceptor();
    store.stopTimers();
  });
  return store;
}
