import type { Socket } from 'socket.io-client';
import { redactText } from '../../shared/redact';
import { FULL_APP_VERSION } from '../config';
import { platformCore } from '../platform/platformCore';
import { pushTelemetryMeasurement, pushThrottledEvent } from '../telemetry';

const MEASUREMENT_GAP_MS = 10_000;
const MAX_REASON_LENGTH = 60;

export type SocketRole = 'account' | 'camera' | 'parent';

interface HealthOptions {
  role: SocketRole;
  /** The name of the page shown. */
  page(): string;
  telemetry?: {
    pushThrottledEvent: typeof pushThrottledEvent;
    pushTelemetryMeasurement: typeof pushTelemetryMeasurement;
  };
}

/** When the last reconnection of each role was reported, for all sockets of the window. */
const reportedAt = new Map<SocketRole, number>();

const attemptRange = (attempt: number): string => {
  if (!Number.isFinite(attempt) || attempt <= 1) return '1';
  if (attempt === 2) return '2';
  return attempt <= 5 ? '3-5' : '6+';
};

/** Reports how often and how long a socket is gone. Ends with the socket, or when the returned function is called. */
export function instrumentSocket(
  socket: Socket,
  { role, page, telemetry = { pushThrottledEvent, pushTelemetryMeasurement } }: HealthOptions,
): () => void {
  if (typeof socket?.on !== 'function') return () => {};
  let failedAt: number | undefined;
  const context = () => ({
    role,
    page: page() || '',
    platform: platformCore.getPlatform(),
    app_version: FULL_APP_VERSION,
  });
  const report = (name: string, details: Record<string, string>, key = `${name}:${role}`) =>
    telemetry.pushThrottledEvent(name, { ...context(), ...details }, { key });

  const onError = (error: Error & { type?: string }) => {
    failedAt ??= Date.now();
    const reason = error?.message || error?.type || 'unknown';
    report('socket_connect_error', { reason: redactText(reason).slice(0, MAX_REASON_LENGTH) });
  };
  const onAttempt = (attempt: number) => {
    report('socket_reconnect_attempt', { attempt: attemptRange(attempt) });
  };
  const onDisconnect = (reason = 'unknown') => {
    if (reason === 'io client disconnect') {
      stop();
      return;
    }
    failedAt ??= Date.now();
    report('socket_disconnected', { reason }, `socket_disconnected:${role}:${reason}`);
  };
  const onConnect = () => {
    if (failedAt === undefined) return;
    const now = Date.now();
    const gone = now - failedAt;
    failedAt = undefined;
    if (now - (reportedAt.get(role) ?? Number.NEGATIVE_INFINITY) < MEASUREMENT_GAP_MS) return;
    reportedAt.set(role, now);
    telemetry.pushTelemetryMeasurement('socket_reconnect', { reconnect_ms: gone }, context());
  };

  const stop = () => {
    failedAt = undefined;
    socket.off('connect_error', onError).off('disconnect', onDisconnect).off('connect', onConnect);
    socket.io?.off('reconnect_attempt', onAttempt);
  };
  socket.on('connect_error', onError).on('disconnect', onDisconnect).on('connect', onConnect);
  socket.io?.on('reconnect_attempt', onAttempt);
  return stop;
}
