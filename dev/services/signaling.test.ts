/*
 * Checks the signaling server from outside, with real socket.io clients and HTTP calls. The tests
 * share one set of services, and each client keeps what it hears, in order of arrival, for the
 * assertions to read. Since messages take time, a test polls for what should arrive, and lets a
 * probe make the round trip before it asserts that something did not.
 */
import { io, type Socket } from 'socket.io-client';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ANN, BEN, CRIB, GRANDMAS_ROOM, NURSERY, type Services, startServices } from './index';

let services: Services;
beforeAll(async () => {
  services = await startServices();
});
// Tests delete cameras and leave switches set, and count on this to undo it for the next one.
beforeEach(() => services.reset());
afterAll(() => services.close());

type Heard = [event: string, body?: Record<string, unknown>];
interface Client {
  socket: Socket;
  heard: Heard[];
}
const clients: Client[] = [];
afterEach(() => {
  // The splice empties the shared list while handing over its clients, so the next test starts
  // with none.
  for (const { socket } of clients.splice(0)) socket.disconnect();
});

async function connect(token: string): Promise<Client> {
  // Replacing the first 'http' also turns 'https' into 'wss'. Without forceNew, clients of the
  // same address could share one connection, and closing one would touch the others. Without
  // reconnection, a 'disconnect' stays the last thing heard, which `codes` below waits for.
  const socket = io(services.addresses.apiBase.replace('http', 'ws'), {
    transports: ['websocket'],
    forceNew: true,
    reconnection: false,
    auth: { token, appVersion: '0.2.23+21', appPlatform: 'desktop' },
  });
  const client: Client = { socket, heard: [] };
  clients.push(client);
  // Listening starts before the wait for 'connect', because a refusal may follow the connection at
  // once. onAny doesn't report the client's own 'disconnect', so that one is added separately.
  socket.onAny((event, body) => client.heard.push([event, body]));
  socket.on('disconnect', (reason) => client.heard.push(['disconnect', { reason }]));
  await new Promise<void>((resolve, reject) => {
    socket.on('connect', resolve);
    // An error from the server's middleware rejects the promise, which the tests of refused
    // sockets expect.
    socket.on('connect_error', reject);
  });
  return client;
}

/** Waits until everything sent so far was dealt with, by a message that comes back. */
async function settled(): Promise<void> {
  const probe = await connect(await services.issueToken());
  // A registration without mode and camera is refused with 'invalid-settings', so the probe gets
  // an answer without entering any room or being announced to anybody.
  probe.socket.emit('register', {});
  await expect.poll(() => probe.heard).toContainEqual(['error', expect.anything()]);
}

/**
 * Returns for refused registrations too. The server logs 'register' and handles it in the same
 * synchronous step, so once the entry is there, the client has its place or its refusal.
 */
async function join(mode: 'baby' | 'parent', camera = NURSERY, userid = ANN): Promise<Client> {
  const client = await connect(await services.issueToken(userid));
  const socket = client.socket.id; // gone once the server refuses it
  client.socket.emit('register', { mode, account: 'a1', device: 'Device', camera: { id: camera } });
  await expect.poll(() => services.log).toContainEqual(expect.objectContaining({ name: 'register', socket }));
  return client;
}
const heard = (client: Client, event: string) =>
  client.heard.filter(([name]) => name === event).map(([, body]) => body);

test('each camera side and viewer hear of each other once, whoever came first', async () => {
  const first = await join('parent');
  const camera = await join('baby');
  const second = await join('parent');
  const elsewhere = await join('parent', CRIB);
  await settled();
  const viewer = (client: Client) => ({ socket: client.socket.id, camera: NURSERY, mode: 'parent' });
  const side = { socket: camera.socket.id, camera: NURSERY, mode: 'baby' };
  // The first viewer was waiting when the camera came and the second followed, so this order shows
  // both directions.
  expect(heard(camera, 'joined')).toEqual([viewer(first), viewer(second)]);
  expect(heard(first, 'joined')).toEqual([side]);
  expect(heard(second, 'joined')).toEqual([side]);
  expect(elsewhere.heard).toEqual([]);

  // The client forgets its id when it disconnects, so it is kept beforehand.
  const leaving = second.socket.id;
  second.socket.disconnect();
  await expect.poll(() => heard(camera, 'left')).toEqual([{ socket: leaving }]);
  expect(heard(first, 'left')).toEqual([{ socket: leaving }]);
  const gone = camera.socket.id;
  camera.socket.disconnect();
  // This viewer has already heard the second one leave, so the last entry counts. Only a camera
  // side's departure names the camera.
  await expect.poll(() => heard(first, 'left').at(-1)).toEqual({ socket: gone, camera: NURSERY });
});

test('signals pass unchanged within a room, and into nowhere when told so', async () => {
  const camera = await join('baby');
  const viewer = await join('parent');
  const stranger = await join('parent', CRIB);
  const candidate = 'candidate:1 1 udp 2113937151 abc.local 54321 typ host generation 0';
  const send = (from: Client, name: string, data: unknown) =>
    from.socket.emit(name, { account: 'a1', to: viewer.socket.id, camera: NURSERY, data });

  const data = { type: 'candidate', candidate: { candidate, sdpMLineIndex: 0, sdpMid: '0' } };
  // The stranger has a place, but in the room of another camera, so its signal to this viewer must
  // vanish.
  send(stranger, 'candidate', data);
  send(camera, 'candidate', data);
  await settled();
  expect(heard(viewer, 'candidate')).toEqual([{ from: camera.socket.id, camera: NURSERY, data }]);

  services.set({ blackHole: true });
  // The candidate stands there twice to show that every occurrence is rewritten, not just the
  // first.
  send(camera, 'offer', { type: 'offer', sdp: `v=0\r\na=${candidate}\r\na=${candidate}\r\n` });
  await expect.poll(() => heard(viewer, 'offer')).toHaveLength(1);
  const lost = 'a=candidate:1 1 udp 2113937151 127.0.0.1 65000 typ host generation 0';
  expect(heard(viewer, 'offer')[0]).toMatchObject({ data: { sdp: `v=0\r\n${lost}\r\n${lost}\r\n` } });
});

test('refused registrations and lost rights end in their error code', async () => {
  // Expects that the client is being disconnected; otherwise the poll runs out of time.
  const codes = async (client: Client) => {
    await expect.poll(() => client.heard.at(-1)?.[0]).toBe('disconnect');
    return heard(client, 'error').map((body) => body?.code);
  };
  expect(await codes(await join('baby', ''))).toEqual(['invalid-settings']);
  expect(await codes(await join('parent', 'c0000000-0000-4000-8000-000000000009'))).toEqual(['camera-deleted']);
  expect(await codes(await join('parent', NURSERY, BEN))).toEqual(['forbidden']);
  // The handshake itself succeeds with a bad token, so connect resolves and the refusal comes
  // afterwards.
  expect(await codes(await connect('not a token'))).toEqual(['token-expired']);

  // Four viewers fill the room. The fifth is refused, and the four must still be connected for the
  // next step.
  const viewers = [await join('parent'), await join('parent'), await join('parent'), await join('parent')];
  expect(await codes(await join('parent'))).toEqual(['viewer-limit']);
  await fetch(`${services.addresses.apiBase}/dev/sockets`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ error: 'premium-required', camera: NURSERY, mode: 'parent' }),
  });
  for (const viewer of viewers) expect(await codes(viewer)).toEqual(['premium-required']);

  // Leaving the account keeps the camera in existence, so the code is 'access-revoked'; deleting
  // the camera itself gives 'camera-deleted'. The second viewer must outlast the first step, since
  // just one code is expected of it.
  const member = await join('parent', GRANDMAS_ROOM);
  const watching = await join('parent');
  const annsAccount = { headers: { Authorization: `Bearer ${await services.issueToken()}` }, method: 'DELETE' };
  await fetch(`${services.addresses.apiBase}/account/a2/user`, annsAccount);
  expect(await codes(member)).toEqual(['access-revoked']);
  await fetch(`${services.addresses.apiBase}/account/a1/camera/${NURSERY}`, annsAccount);
  expect(await codes(watching)).toEqual(['camera-deleted']);
});

test('account sockets hear of changed cameras, relays and maintenance', async () => {
  const ann = await connect(await services.issueToken());
  const ben = await connect(await services.issueToken(BEN));
  // Both name the same account, but the server puts each socket into the room of its own user,
  // which is why Ben misses the presence news below.
  for (const { socket } of [ann, ben]) socket.emit('account-member-joined', { account: 'a1' });
  await settled();
  services.setRelayOnline(CRIB, false);
  const headers = { Authorization: `Bearer ${await services.issueToken(BEN)}`, 'Content-Type': 'application/json' };
  const body = JSON.stringify({ name: 'Garden' });
  await fetch(`${services.addresses.apiBase}/account/a2/camera`, { method: 'POST', headers, body });
  const [announceAt, endsAt] = ['2026-11-20T08:00:00Z', '2026-11-20T09:00:00Z'];
  services.set({ maintenance: { severity: 'info', announceAt, endsAt, dismissible: true } });
  await expect.poll(() => ben.heard).toHaveLength(2);
  expect(ben.heard.map(([event]) => event)).toEqual(['account:refresh-cameras', 'maintenance:banner']);
  expect(ann.heard).toEqual([
    ['camera:presence', undefined],
    ['account:refresh-cameras', undefined],
    ['maintenance:banner', { version: expect.any(Number) }],
  ]);
});

test('switches refuse sockets, hold back departures and cut connections', async () => {
  services.set({ updateRequired: true });
  await expect(connect(await services.issueToken())).rejects.toMatchObject({
    message: 'upgrade-required',
    data: { error: 'upgrade-required', updateUrl: expect.any(String) },
  });
  // A required update wins over refuseSockets, so it has to be off before 'busy' can show.
  services.set({ updateRequired: false, refuseSockets: 'busy' });
  await expect(connect(await services.issueToken())).rejects.toThrow('busy');

  services.set({ refuseSockets: null, holdLeft: true });
  const viewer = await join('parent');
  const camera = await join('baby');
  services.dropSockets({ mode: 'baby' });
  await expect.poll(() => camera.heard.at(-1)).toEqual(['disconnect', { reason: 'transport close' }]);
  // Without this wait, the empty list could just mean that the server hadn't yet noticed the
  // departure.
  await settled();
  expect(heard(viewer, 'left')).toEqual([]);
  services.set({ holdLeft: false });
  await expect.poll(() => heard(viewer, 'left')).toHaveLength(1);
});
