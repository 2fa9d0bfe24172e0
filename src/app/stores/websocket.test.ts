import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextEvent, type SignalingServer, startSignalingServer } from '../../../test/stand-ins/signaling-server';
import { useAuthStore } from './auth';
import { useWebsocketStore } from './websocket';

let server: SignalingServer;
let joined: unknown[];
let emitted: string[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  setActivePinia(createPinia());
  server = await startSignalingServer();
  joined = [];
  emitted = [];
  server.onConnection = (socket) => socket.on('account-member-joined', (payload) => joined.push(payload));
});
afterEach(async () => {
  useWebsocketStore().disconnect();
  await server.close();
});

const payload = { account: 'a1' };
const connect = () =>
  useWebsocketStore().connect(payload, 'fallback', { url: server.url, emit: (event) => emitted.push(event) });

test('joins the account again after every kind of interruption', async () => {
  const store = useWebsocketStore();
  const auth = useAuthStore();
  vi.spyOn(auth, 'refreshTheToken').mockResolvedValue(true);
  const socket = connect();
  if (!socket) throw new Error('There is no socket');
  expect([connect(), store.isConnecting]).toEqual([socket, true]);
  await nextEvent(socket, 'connect');
  expect(connect()).toBe(socket);
  auth.token = 'newer';

  const interruptions = {
    'the transport drops': () => {
      for (const client of server.io.sockets.sockets.values()) client.conn.close();
    },
    'the server disconnects': () => server.io.disconnectSockets(),
    'the server refuses the next handshake': async () => {
      server.refusal = new Error('not now');
      server.io.disconnectSockets();
      const refused = nextEvent(socket, 'connect_error');
      await nextEvent(socket, 'disconnect');
      await vi.advanceTimersByTimeAsync(2_000);
      await refused;
      server.refusal = undefined;
    },
  };
  let times = 1;
  const haveJoined = () => expect.poll(() => joined).toHaveLength(times);
  for (const [name, interrupt] of Object.entries(interruptions)) {
    await haveJoined();
    await interrupt();
    await expect.poll(() => store.isConnected, { message: name }).toBe(false);
    const back = nextEvent(socket, 'connect');
    await vi.advanceTimersByTimeAsync(5_000);
    await back;
    expect(store.isConnected, name).toBe(true);
    times += 1;
  }
  await haveJoined();
  expect(joined).toEqual([payload, payload, payload, payload]);
  expect(server.handshakes.map(({ token }) => token)).toEqual(['fallback', 'newer', 'newer', 'newer', 'newer']);
});

test('passes on that cameras have changed, once for each signal, also after a new connection', async () => {
  server.refusal = new Error('not now');
  const first = connect();
  if (first) await nextEvent(first, 'connect_error');
  server.refusal = undefined;
  const second = connect();
  expect(second).not.toBe(first);
  if (second) await nextEvent(second, 'connect');
  await vi.advanceTimersByTimeAsync(60_000); // the first one must not come back
  server.io.emit('account:refresh-cameras');
  server.io.emit('camera:presence');
  await expect.poll(() => emitted).toHaveLength(2);
  expect(server.io.sockets.sockets.size).toBe(1);

  useWebsocketStore().disconnect();
  expect(useWebsocketStore()).toMatchObject({ socket: null, isConnected: false, isConnecting: false });
  await expect.poll(() => server.io.sockets.sockets.size).toBe(0);
});
