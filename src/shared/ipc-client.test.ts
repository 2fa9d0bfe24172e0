import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type RelayService, type RelayServiceOptions, startRelayService } from '../../dev/services/relay-service';
import { type ConnectOptions, connectOnce, RelayServiceClient } from './ipc-client';
import type { RelayStatus } from './relay-status';

// Sockets and files are real; only the clock is not.
let folder: string;
let socketPath: string;
let service: RelayService | undefined;
let client: RelayServiceClient;
/** When, on the virtual clock, the client opened a stream. */
let attempts: number[];
const statuses: (RelayStatus | null)[] = [];
const failures: string[] = [];

const startService = async (options: Partial<RelayServiceOptions> = {}) => {
  service = await startRelayService({ folder, ...options });
  return service;
};
const options = (): ConnectOptions => ({
  socketPath,
  readKey: () => readFileSync(join(folder, 'ipc.key')),
  connect(path) {
    attempts.push(Date.now());
    return createConnection({ path });
  },
});
/** Lets sockets work while the virtual clock stands still. */
async function until(condition: () => unknown) {
  for (let turn = 0; !condition(); turn++) {
    if (turn > 20_000) throw new Error(`Still not true: ${condition}`);
    await nextTurn();
  }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  folder = mkdtempSync(join(tmpdir(), 'ipc-'));
  socketPath = join(folder, 'relay.sock');
  attempts = [];
  statuses.length = 0;
  failures.length = 0;
  client = new RelayServiceClient(options());
  client.on('status', (status) => statuses.push(status));
  client.on('unavailable', (error) => failures.push(error.code));
});
afterEach(async () => {
  client.stop();
  await service?.close();
  service = undefined;
  rmSync(folder, { recursive: true });
});

test.each(['single', 'joined', 'split'] as const)('status and replies arrive whole, sent %s', async (delivery) => {
  const key = Buffer.concat([Buffer.alloc(31, 0xff), Buffer.from('\n')]);
  const cameras = [{ id: 'c1', name: 'Küche', state: 'sharing' as const }];
  const { switches, calls } = await startService({ key, cameras });
  switches.delivery = delivery;
  const cutLetters: Buffer[] = [];
  client.options.connect = (path) =>
    createConnection({ path }).on('data', (chunk: Buffer) => {
      if (chunk.at(-1) === 0xc3) cutLetters.push(chunk); // the first byte of "ü"
    });
  client.start();
  await until(() => statuses.length);
  expect(statuses[0]?.cameras).toMatchObject(cameras);

  const results = [client.call('pause', { hours: 4 }), client.call('resume')];
  expect((await results[0])?.pausedUntil).toBe(new Date(Date.now() + 4 * 3_600_000).toISOString());
  expect(statuses[1]?.state).toBe('paused'); // told before the reply
  expect((await results[1])?.cameras[0]?.name).toBe('Küche');
  expect(calls.slice(1)).toEqual([
    { id: 1, method: 'pause', params: { hours: 4 } },
    { id: 2, method: 'resume', params: {} },
  ]);
  expect(cutLetters.length > 0).toBe(delivery === 'split');
});

test('a listener that comes late hears the first status', async () => {
  const { switches } = await startService();
  switches.delivery = 'joined';
  const connection = await connectOnce(options());
  const heard = vi.fn();
  connection.on('status', heard);
  expect(heard).toHaveBeenCalledExactlyOnceWith(connection.lastStatus);
  expect(connection.lastStatus?.signedIn).toBe(true);
  connection.close();
  await until(() => service?.connections() === 0);
  await expect(connection.call('refresh')).rejects.toMatchObject({ code: 'disconnected' });
});

test.each(['wrong', 'echo'] as const)('an impostor with the proof "%s" gets no request', async (proof) => {
  const { switches, calls } = await startService();
  switches.proof = proof;
  client.start();
  const call = client.call('signIn', { tokens: { access_token: 'secret' } });
  await expect(call).rejects.toMatchObject({ code: 'not-running' });
  await until(() => failures.length);
  expect(failures).toEqual(['not-authentic']);
  await expect(client.call('refresh')).rejects.toMatchObject({ code: 'not-authentic' });
  await until(() => service?.connections() === 0);
  expect(calls).toMatchObject([{ type: 'auth' }]);
});

const hello = '{"type":"hello","v":1,"nonce":"n"}\n';
test.each([
  ['a ready before the hello', '{"type":"ready","proof":"p"}\n', 0],
  ['a second hello', hello + hello, 1],
  ['a ready without a proof', `${hello}{"type":"ready"}\n`, 1],
  ['a status before the ready', `${hello}{"type":"status","status":{}}\n`, 1],
  ['a hello without a nonce', '{"type":"hello","v":1}\n', 0],
  ['no object', 'null\n', 0],
  ['no JSON', 'HTTP/1.1 400 Bad Request\r\n\r\n', 0],
  ['an early end', '', 0],
])('%s is not authentic', async (_title, text, answers) => {
  writeFileSync(join(folder, 'ipc.key'), 'key');
  let received = '';
  const server = createServer((socket) => {
    socket
      .on('error', () => {})
      .on('data', (chunk) => {
        received += chunk;
      });
    if (text) socket.write(text);
    else socket.end();
  }).listen(socketPath);
  await once(server, 'listening');
  await expect(connectOnce(options())).rejects.toMatchObject({ name: 'IpcError', code: 'not-authentic' });
  await new Promise((done) => server.close(done)); // also waits for the connection's end
  expect(received.match(/"type":"auth"/g)?.length ?? 0).toBe(answers);
  expect(received.split('\n').length - 1).toBe(answers);
});

test.each([
  ['missing', undefined, 'Relay key not readable (ENOENT)'],
  ['empty', '', 'Relay key not readable (empty)'],
])('with a key file that is %s no connection is opened', async (_title, content, message) => {
  if (content !== undefined) writeFileSync(join(folder, 'ipc.key'), content);
  await expect(connectOnce(options())).rejects.toMatchObject({ code: 'no-key', message });
  expect(attempts).toEqual([]);
});

test('a service that never answers is given up after 5 s', async () => {
  const { switches, connections } = await startService();
  switches.proof = 'none';
  client.start();
  await until(() => connections() === 1);
  vi.advanceTimersByTime(4999);
  await nextTurn();
  expect(failures).toEqual([]);
  vi.advanceTimersByTime(1);
  await until(() => connections() === 0);
  expect(failures).toEqual(['timeout']);
});

test('a call without an answer ends after 30 s, and strange messages do no harm', async () => {
  const { switches, say } = await startService();
  switches.methods.refresh = { silent: true };
  switches.methods.powerCheck = { error: { code: 'failed', message: 'No power' } };
  client.start();
  await until(() => statuses.length);
  const ended = vi.fn();
  const call = client.call('refresh').catch(ended);
  vi.advanceTimersByTime(29_999);
  await nextTurn();
  expect(ended).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  await call;
  expect(ended.mock.lastCall?.[0]).toMatchObject({ code: 'timeout', message: 'refresh timed out' });

  for (const message of [{ id: 1, result: 'late' }, null, 42, 'text', [], {}, { id: '2' }]) say(message);
  await expect(client.call('powerCheck')).rejects.toMatchObject({ code: 'failed', message: 'No power' });
  await expect(client.call('setKeepAwake', { enabled: false })).resolves.toMatchObject({ keepAwake: false });
  const loop: Record<string, unknown> = {};
  loop.self = loop;
  await expect(client.call('unknown', loop)).rejects.toThrow('circular');
  expect(vi.getTimerCount()).toBe(0);
});

test('odd statuses and a fault of a listener end nothing', async () => {
  const faults = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => faults.mockRestore());
  const { say } = await startService();
  client.prependListener('status', () => {
    throw new Error('A fault of the listener');
  });
  client.start();
  await until(() => statuses.length === 1);
  for (const status of [null, 5, { state: 'sharing', cameras: null }]) say({ type: 'status', status });
  await until(() => statuses.length === 2);
  expect(statuses[1]).toMatchObject({ state: 'sharing', cameras: [] });
  await client.call('powerCheck');
  expect(faults).toHaveBeenCalledTimes(2);
});

test('a line too long for the service is refused, and the connection lives on', async () => {
  await startService();
  client.start();
  await until(() => statuses.length);
  const password = 'x'.repeat(1024 * 1024);
  const call = client.call('setTapoPassword', { camera: 'c1', password });
  await expect(call).rejects.toMatchObject({ code: 'invalid' });
  await client.call('powerCheck');
  expect(service?.connections()).toBe(1);
});

test('connects to nobody while the service is not installed, and soon after it is', async () => {
  await startService();
  let isInstalled = false;
  const careful = new RelayServiceClient({ ...options(), isInstalled: async () => isInstalled });
  const connected = vi.fn();
  careful.on('connected', connected);
  careful.on('unavailable', (error) => failures.push(error.code));
  careful.start();
  for (let count = 1; count <= 6; count++) {
    await until(() => failures.length === count);
    vi.advanceTimersToNextTimer();
  }
  expect([attempts, new Set(failures)]).toEqual([[], new Set(['not-running'])]);

  careful.stop();
  careful.start(); // after an installation
  await until(() => failures.length === 7);
  isInstalled = true;
  vi.advanceTimersByTime(1000);
  await until(() => connected.mock.calls.length);
  careful.stop();
});

test('waits 1, 2, 4 … 30 s between attempts, and 1 s again after a lost connection', async () => {
  writeFileSync(join(folder, 'ipc.key'), 'key');
  client.start();
  for (let count = 1; count <= 8; count++) {
    await until(() => failures.length === count);
    expect(vi.getTimerCount()).toBe(1);
    await expect(client.call('refresh')).rejects.toMatchObject({ code: 'not-running' });
    if (count === 8) await startService();
    vi.advanceTimersToNextTimer();
  }
  expect(new Set(failures)).toEqual(new Set(['not-running']));
  const waits = attempts.map((time, index) => (time - (attempts[index - 1] ?? time)) / 1000);
  expect(waits).toEqual([0, 1, 2, 4, 8, 16, 30, 30, 30]);
  await until(() => statuses.length === 1);

  if (service) service.switches.methods.refresh = { silent: true };
  const calls = [client.call('refresh'), client.call('refresh')];
  await until(() => service?.calls.length === 3);
  service?.drop();
  for (const call of calls) await expect(call).rejects.toMatchObject({ code: 'disconnected' });
  await expect(client.call('refresh')).rejects.toMatchObject({ code: 'not-running' });
  expect(statuses.slice(1)).toEqual([null]);
  vi.advanceTimersByTime(999);
  expect(attempts.length).toBe(9);
  vi.advanceTimersByTime(1);
  await until(() => statuses.length === 3);
  await client.call('powerCheck');
  expect(service?.calls.at(-1)).toMatchObject({ id: 1, method: 'powerCheck' }); // numbers begin anew
});

test('stop and start in quick succession keep one attempt or one timer', async () => {
  writeFileSync(join(folder, 'ipc.key'), 'key');
  const restart = () => {
    client.stop();
    client.start();
  };
  client.start();
  for (let count = 0; count < 5; count++) restart();
  await until(() => failures.length);
  for (let turn = 0; turn < 20; turn++) await nextTurn();
  expect(failures).toEqual(['not-running']);
  expect(vi.getTimerCount()).toBe(1);

  const { connections } = await startService();
  restart(); // while it waits
  restart(); // while it connects
  await until(() => statuses.length);
  restart(); // while it is connected
  await until(() => statuses.length === 2);
  await until(() => connections() === 1);
  expect(vi.getTimerCount()).toBe(0);
  expect(statuses).not.toContain(null);

  restart();
  client.stop();
  await until(() => connections() === 0);
  expect([vi.getTimerCount(), failures.length, statuses.length]).toEqual([0, 1, 2]);
});
