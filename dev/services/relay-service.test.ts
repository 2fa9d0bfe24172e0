import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SignJWT } from 'jose';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { connectOnce, type RelayConnection } from '../../src/shared/ipc-client';
import type { RelayStatus } from '../../src/shared/relay-status';
import { CRIB_ID, NEW_DEVICE } from './relay-model';
import { type RelayService, startRelayService } from './relay-service';

let folder: string;
let service: RelayService;
let relay: RelayConnection;
let online: string[];
const changes: RelayStatus[] = [];

const connect = () =>
  connectOnce({ socketPath: join(folder, 'relay.sock'), readKey: () => readFileSync(join(folder, 'ipc.key')) });
const camera = () => relay.lastStatus?.cameras.find(({ id }) => id === CRIB_ID);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'relay-'));
  online = [];
  changes.length = 0;
  service = await startRelayService({
    folder,
    version: '1.0.0',
    cameraName: () => 'Named by the account',
    onChange: (status) => changes.push(status),
    onRelayOnline: (id, now) => online.push(`${id === CRIB_ID ? 'Crib' : id} ${now ? 'on' : 'off'}`),
  });
  relay = await connect();
});
afterEach(async () => {
  relay.close();
  await service.close();
  rmSync(folder, { recursive: true });
});

test('the overall state follows from what is asked, and is known before the reply', async () => {
  expect(statSync(join(folder, 'ipc.key'))).toMatchObject({ size: 32, mode: 0o100600 });
  const states: unknown[] = [];
  const note = (result: unknown) => {
    expect(relay.lastStatus).toEqual(result);
    states.push([relay.lastStatus?.state, camera()?.state]);
  };
  note(await relay.call('pause', { hours: 1 }));
  note(await relay.call('setCameraEnabled', { camera: CRIB_ID, enabled: false }));
  note(await relay.call('setCameraEnabled', { camera: CRIB_ID, enabled: true }));
  note(await relay.call('resume'));
  await relay.call('setCameraLogin', { camera: CRIB_ID, username: 'u', password: 'wrong' });
  note(await relay.call('refresh'));
  await relay.call('setCameraLogin', { camera: CRIB_ID, username: 'u', password: 'right' });
  note(await relay.call('signOut'));
  const access_token = await new SignJWT({ email: 'ben@example.org', userid: 'u2' })
    .setProtectedHeader({ alg: 'HS256' })
    .sign(Buffer.alloc(32));
  await relay.call('signIn', { tokens: { access_token } });
  note(await relay.call('refresh'));
  expect(states).toEqual([
    ['paused', 'paused'],
    ['paused', 'disabled'],
    ['paused', 'paused'],
    ['sharing', 'sharing'],
    ['partial', 'login-refused'],
    ['signed-out', undefined],
    ['sharing', 'sharing'],
  ]);
  expect(relay.lastStatus?.user).toEqual({ email: 'ben@example.org', userid: 'u2' });
  expect(changes.at(-1)).toEqual(relay.lastStatus);
  await service.close();
  expect(online.join()).toBe('Crib on,Crib off,Crib on,Crib off,Crib on,Crib off,Crib on,Crib off');
});

test('a new camera is found, checked, adopted and deleted', async () => {
  const { cameras } = await relay.call('discoverCameras');
  expect(cameras.map(({ name }) => name)).toEqual(['Crib', NEW_DEVICE.name]);
  const login = { username: 'u', password: 'p', deviceUrl: null, endpoint: null };
  const check = (host: string, port: string, password = 'p') =>
    relay.call('checkCamera', { ...login, host, port, password });
  expect(await check('192.168.1.99', '80')).toMatchObject({ ok: false, error: 'unreachable' });
  expect(await check(NEW_DEVICE.host, 'x')).toMatchObject({ ok: false, error: 'address' });
  expect(await check(NEW_DEVICE.host, '80', 'wrong')).toMatchObject({ ok: false, error: 'unauthorized' });
  const checked = await check(NEW_DEVICE.host, '80');
  if (!checked.ok) throw new Error(checked.error);
  const { setup } = checked;
  expect(await relay.call('cameraDetails', { setup, profile: 'main' })).toMatchObject({
    ok: true,
    camera: { host: NEW_DEVICE.host, onvifPort: 80, deviceEndpoint: NEW_DEVICE.endpoint },
  });
  expect(await relay.call('adoptCameraLogin', { setup, camera: 'c6' })).toEqual({ ok: true });
  expect(relay.lastStatus?.cameras[1]).toMatchObject({ id: 'c6', name: 'Named by the account', state: 'sharing' });
  expect(await relay.call('cameraDetails', { setup, profile: 'main' })).toEqual({ ok: false, error: 'expired' });
  await relay.call('cameraDeleted', { camera: 'c6' });
  expect(online).toEqual(['Crib on', 'c6 on', 'c6 off']);
});

test('failures carry their code, and a refused speaker password shows first', async () => {
  const failure = (call: Promise<unknown>) => call.then(String, ({ code }) => code);
  expect(await failure(relay.call('setTapoPassword', { camera: CRIB_ID, password: 'wrong' }))).toBe('tapo-refused');
  expect(camera()?.tapo?.password).toBe('refused');
  expect(await failure(relay.call('forgetCameraLogin', { camera: 'none' }))).toBe('unknown-camera');
  expect(await failure(relay.call('pause', { hours: 3 as 1 }))).toBe('invalid');
  expect(await failure(relay.call('toString'))).toBe('invalid');
  rmSync(join(folder, 'logs'), { recursive: true });
  expect(await failure(relay.call('readLogs', { maxBytes: 10 }))).toBe('unavailable');
});

test('the log tells more while debug logging is on', async () => {
  await relay.call('setCameraEnabled', { camera: CRIB_ID, enabled: true });
  await relay.call('setDebugLogging', { enabled: true });
  const { text, truncated } = await relay.call('readLogs', { maxBytes: 262_144 });
  expect(truncated).toBe(false);
  expect(text.replaceAll(/^\S+Z /gm, '')).toBe(
    `INFO [relay] Sharing camera ${CRIB_ID}\nDEBUG [relay] Asked for readLogs\n`,
  );
  expect(await relay.call('readLogs', { maxBytes: 9 })).toEqual({ text: 'readLogs\n', truncated: true });
});

test('switches replace an answer until the reset, and an update ends the connection', async () => {
  service.switches.methods.resume = { status: { state: 'premium-required' } };
  expect(await relay.call('resume')).toMatchObject({ state: 'premium-required' });
  service.switches.methods.resume = { drop: true };
  await expect(relay.call('resume')).rejects.toMatchObject({ code: 'disconnected' });
  service.reset();
  relay = await connect();
  expect(await relay.call('resume')).toMatchObject({ state: 'sharing' });

  const closed = new Promise<void>((done) => relay.on('close', done));
  expect(await relay.call('restartForUpdate', { version: '1.1.0' })).toEqual({ result: 'restarting' });
  await closed;
  relay = await connect();
  expect(await relay.call('refresh')).toMatchObject({ version: '1.1.0' });
});
