import { EventEmitter } from 'node:events';
import { createPinia, setActivePinia } from 'pinia';
import type { Socket } from 'socket.io-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextEvent, type SignalingServer, startSignalingServer } from '../../../test/stand-ins/signaling-server';
import { FULL_APP_VERSION } from '../config';
import { affectsCameraList, instrumentSocket, openSignaling, signalingErrorKey, watchSocketSession } from './signaling';

const tokenFor = (seconds?: number): string => {
  const claims = { exp: seconds === undefined ? undefined : Math.floor(Date.now() / 1000) + seconds };
  return `e30.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.`;
};

let server: SignalingServer;
let socket: Socket;
let token: string;
let events: unknown[];

/** A socket under the session's watch; `events` tells what the watch does. */
function open() {
  socket = openSignaling(() => token, server.url);
  const stop = watchSocketSession(socket, {
    getToken: () => token,
    refreshToken: async () => void events.push('refresh'),
    onError: ({ code, message }) => events.push([code, message]),
    onReconnect: () => events.push('reconnect'),
  });
  return { socket, stop };
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  setActivePinia(createPinia());
  server = await startSignalingServer();
  token = tokenFor(8 * 3600);
  events = [];
});
afterEach(async () => {
  socket?.disconnect();
  await server.close();
});

/** Expects the next reconnection exactly after this time. */
async function expectReconnectionAfter(delay: number, steps: unknown[] = ['reconnect']): Promise<void> {
  events = [];
  await vi.advanceTimersByTimeAsync(delay - 1);
  expect(events).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(events).toEqual(steps);
}

test('a refused socket comes back ever more slowly, at first with a new token', async () => {
  server.refusal = new Error('not now');
  open();
  let steps = ['refresh', 'reconnect'];
  for (const delay of [2_000, 5_000, 15_000, 30_000, 30_000]) {
    await nextEvent(socket, 'connect_error');
    await expectReconnectionAfter(delay, steps);
    steps = ['reconnect'];
  }
  await nextEvent(socket, 'connect_error');
  server.refusal = undefined;
  token = 'newest';
  const connected = nextEvent(socket, 'connect');
  await vi.advanceTimersByTimeAsync(30_000);
  await connected;
  expect(server.handshakes.at(-1)).toMatchObject({
    token: 'newest',
    appVersion: FULL_APP_VERSION,
    appPlatform: 'desktop',
  });
});

test('a socket that the server ends comes back, each time after 2 s when it had connected', async () => {
  open();
  for (const code of ['server-error', 'token-expired']) {
    await nextEvent(socket, 'connect');
    server.io.emit('error', { code });
    server.io.disconnectSockets();
    expect(await nextEvent(socket, 'disconnect')).toBe('io server disconnect');
    await expectReconnectionAfter(2_000, code === 'token-expired' ? ['refresh', 'reconnect'] : ['reconnect']);
  }
  await nextEvent(socket, 'connect');
});

test('after a fatal error the socket stays away', async () => {
  open();
  await nextEvent(socket, 'connect');
  server.io.emit('error', { code: 'forbidden', message: 'No access' });
  server.io.disconnectSockets();
  await nextEvent(socket, 'disconnect');
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(events).toEqual([['forbidden', 'No access']]);
});

test('a socket that is closed or no longer watched stays closed', async () => {
  server.refusal = new Error('not now');
  const { stop } = open();
  await nextEvent(socket, 'connect_error');
  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(events).toEqual([]);
});

test.each([
  [-60, 5_000, true],
  [100, 5_000, true],
  [600, 480_000, true],
  [30 * 86_400, 2 ** 31 - 1, false],
])(
  'a socket whose token has %d s left is renewed after %d ms, as soon as there is a new token',
  async (seconds, delay, refreshes) => {
    const emitter = Object.assign(new EventEmitter(), {
      connected: true,
      connect: () => {},
      disconnect: () => emitter,
    });
    let isOffline = refreshes;
    watchSocketSession(emitter as unknown as Socket, {
      getToken: () => token,
      refreshToken: async () => {
        events.push('refresh');
        if (isOffline) throw new Error('offline');
        token = tokenFor(3_600);
      },
      onReconnect: () => events.push('reconnect'),
    });
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    vi.setSystemTime(Math.ceil(Date.now() / 1000) * 1000);
    for (const endless of [tokenFor(), 'no token']) {
      token = endless;
      emitter.emit('connect');
      expect(vi.getTimerCount()).toBe(0);
    }
    token = tokenFor(seconds);
    emitter.emit('connect');
    if (refreshes) {
      await expectReconnectionAfter(delay, ['refresh']); // the connection stands
      isOffline = false;
    }
    await expectReconnectionAfter(refreshes ? 30_000 : delay, refreshes ? ['refresh', 'reconnect'] : ['reconnect']);
  },
);

test('an error that comes while the token is renewed keeps the socket from coming back', async () => {
  const emitter = Object.assign(new EventEmitter(), {
    connect: () => events.push('connect'),
    disconnect: () => emitter,
  });
  let renewed = () => {};
  watchSocketSession(emitter as unknown as Socket, {
    getToken: () => tokenFor(60),
    refreshToken: () =>
      new Promise<void>((resolve) => {
        renewed = resolve;
      }),
  });
  emitter.emit('connect');
  await vi.advanceTimersByTimeAsync(5_000);
  emitter.emit('error', { code: 'camera-deleted' });
  renewed();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(events).toEqual([]);
});

test('reports how long a connection was gone, until the window closes the socket', async () => {
  const sent: unknown[] = [];
  open();
  instrumentSocket(socket, {
    role: 'parent',
    page: () => 'monitor',
    telemetry: {
      pushThrottledEvent: (name, { page, reason, attempt }: Record<string, unknown> = {}, { key } = {}) => {
        sent.push([name, page, reason ?? attempt, key]);
        return true;
      },
      pushTelemetryMeasurement: (name, { reconnect_ms }) => sent.push([name, reconnect_ms]),
    },
  });
  await nextEvent(socket, 'connect');
  for (const _ of [1, 2]) {
    const gone = nextEvent(socket, 'disconnect');
    for (const client of server.io.sockets.sockets.values()) client.conn.close();
    await gone;
    const back = nextEvent(socket, 'connect');
    await vi.advanceTimersByTimeAsync(2_000); // the client's own first delay is shorter
    await back;
  }
  const lost = ['socket_disconnected', 'monitor', 'transport close', 'socket_disconnected:parent:transport close'];
  const again = ['socket_reconnect_attempt', 'monitor', '1', 'socket_reconnect_attempt:parent'];
  expect(sent).toEqual([lost, again, ['socket_reconnect', 2_000], lost, again]);
  socket.disconnect().connect();
  await nextEvent(socket, 'connect');
  expect(socket.listeners('disconnect')).toHaveLength(1); // the session's own
});

test.each([
  ['forbidden', 'forbidden', true],
  ['viewer-limit', 'viewer-limit', false],
  ['toString', 'unknown', false],
  [undefined, 'unknown', false],
])('the error %j has the text "%s" and changes the cameras: %s', (code, key, affects) => {
  expect(signalingErrorKey(code)).toBe(`signaling.errors.${key}`);
  expect(affectsCameraList(code)).toBe(affects);
});
