import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { watch } from 'vue';
import { type Answer, answerRequests } from '../../../test/stand-ins/account-api';
import type { DesktopBridge } from '../../shared/bridge';
import type { RelayStatus } from '../../shared/relay-status';
import { noPreviewSvg } from '../services/camerasApi';
import { httpClient } from '../services/httpClient';
import { endSessionGeneration } from '../services/sessionGeneration';
import { useAuthStore } from './auth';
import { type CamerasStore, useCamerasStore } from './cameras';

const token = 'token';
const crib = { id: 'crib', name: 'Crib', account: 'a 1', relayOnline: true };
let answers: Record<string, Answer | undefined>;
let requests: string[];

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  setActivePinia(createPinia());
  answers = {
    'GET /user/cameras': { data: [null, { name: 'odd' }, { id: 'nursery', name: 'Nursery', preview: '' }] },
    'GET /user/ip-cameras': { data: [crib, { id: 'door', name: 'Door', preview: 'picture' }] },
  };
  requests = answerRequests(httpClient, (name) => answers[name]);
});

test('loads all cameras; those that a relay passes on can be watched', async () => {
  const store = useCamerasStore();
  await store.fetchCameras({ token });
  expect(store.cameras).toEqual({ nursery: { id: 'nursery', name: 'Nursery', preview: noPreviewSvg } });
  expect(store.ipCameras.door).toMatchObject({ cameraType: 'ip', preview: 'picture' });
  expect(store.relayedCameras).toEqual({
    crib: { ...crib, cameraType: 'ip', relayed: true, preview: noPreviewSvg },
  });
  expect(store).toMatchObject({ isLoading: false, error: null, updatedAt: expect.any(Date) });
});

test.each([{ status: 500 }, { data: { message: 'odd' } }, undefined])(
  'a camera list answered with %j leaves the old one and tells why',
  async (answer) => {
    const store = useCamerasStore();
    await store.fetchCameras({ token });
    answers['GET /user/cameras'] = answer;
    await store.fetchCameras({ token });
    expect(Object.keys(store.cameras)).toEqual(['nursery']);
    expect(store).toMatchObject({ isLoading: false, error: expect.any(Error) });
  },
);

test.each([{ status: 500 }, { data: { message: 'odd' } }])(
  'a list of Wi-Fi cameras answered with %j counts as empty',
  async (answer) => {
    const store = useCamerasStore();
    await store.fetchCameras({ token });
    answers['GET /user/ip-cameras'] = answer;
    await store.fetchCameras({ token });
    expect([store.ipCameras, store.relayedCameras, store.error]).toEqual([{}, {}, null]);
    expect(Object.keys(store.cameras)).toEqual(['nursery']);
  },
);

test.each(['GET /user/cameras', 'GET /user/ip-cameras'])(
  'when %s fails at the start it is asked again, which no page shows before it has worked',
  async (list) => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    useAuthStore().token = token;
    const store = useCamerasStore();
    const { [list]: answer } = answers;
    answers[list] = { status: 500 };
    await store.fetchCameras({ token });
    const changes = vi.fn();
    watch([() => store.isLoading, () => !store.error], changes, { flush: 'sync' });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(changes).not.toHaveBeenCalled();
    answers[list] = answer;
    await vi.advanceTimersByTimeAsync(15_000);
    expect([Object.keys(store.cameras), Object.keys(store.relayedCameras)]).toEqual([['nursery'], ['crib']]);
    expect([store.isLoading, store.error]).toEqual([false, null]);
    const { length } = requests;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(requests).toHaveLength(length);
  },
);

test('without a token nothing is sent', async () => {
  const store = useCamerasStore();
  await store.fetchCameras({ token: null });
  expect(requests).toEqual([]);
  expect(store).toMatchObject({ isLoading: false, updatedAt: null, error: new Error('No token provided') });
});

test('an answer that comes after the sign-out fills nothing', async () => {
  const store = useCamerasStore();
  for (const load of [store.fetchCameras({ token }), store.fetchRelayedCameras({ token })]) {
    endSessionGeneration();
    store.$reset();
    await load;
    expect([store.cameras, store.ipCameras, store.updatedAt, store.isLoading]).toEqual([{}, {}, null, false]);
  }
});

test('creates and deletes cameras', async () => {
  const store = useCamerasStore();
  const camera = { token, account: 'a/1', cameraName: 'Attic', ownerId: 'u1', ownerName: 'Ann' };
  answers['POST /account/a%2F1/camera'] = { data: { id: 'attic', name: 'Attic', preview: 'picture' } };
  const created = await store.createCamera(camera);
  expect(created).toEqual({
    id: 'attic',
    name: 'Attic',
    ownerId: 'u1',
    ownerName: 'Ann',
    isOwner: true,
    preview: noPreviewSvg,
  });
  expect(store.cameras).toEqual({ attic: created });

  answers['DELETE /account/a%2F1/camera/attic'] = { status: 403 };
  await store.deleteCamera({ token, account: 'a/1', cameraId: 'attic' });
  expect(store.error).toBeInstanceOf(Error);
  answers['DELETE /account/a%2F1/camera/attic'] = {};
  await store.deleteCamera({ token, account: 'a/1', cameraId: 'attic' });
  expect([store.cameras, store.error, store.isLoading]).toEqual([{}, null, false]);

  answers = {};
  await expect(store.createCamera(camera)).rejects.toThrow('Network Error');
  expect(store).toMatchObject({ error: expect.any(Error), isLoading: false });
});

test.each([
  ['without an answer', 'gone'],
  ["with a gateway's word that none came", 'gone', { status: 504 }],
  ['without a network', 'still there'],
  ['with a refusal', 'still there', { status: 403 }],
])('after a deletion %s the camera is %s, as the service has it', async (_, outcome, answer?: Answer) => {
  const isGone = outcome === 'gone';
  const store = useCamerasStore();
  await store.fetchCameras({ token });
  answers = {
    ...(isGone && { 'GET /user/cameras': { data: [] }, 'GET /user/ip-cameras': { data: [] } }),
    'DELETE /account/a1/camera/nursery': answer,
    'DELETE /account/a1/ip-camera/crib': answer,
  };
  const address = { token, account: 'a1' };
  await store.deleteCamera({ ...address, cameraId: 'nursery' });
  const ipFailure = await store.deleteIpCamera({ ...address, cameraId: 'crib' }).catch((error: unknown) => error);
  expect([store.error === null, !ipFailure, !store.cameras.nursery]).toEqual([isGone, isGone, isGone]);
});

const account = { token, account: 'a1' };
test.each<[string, (store: CamerasStore) => Promise<{ id?: string }>, string]>([
  ['a new camera', (store) => store.createCamera({ ...account, cameraName: 'Nursery' }), 'nursery 2'],
  ['a new Wi-Fi camera', (store) => store.addIpCamera({ ...account, camera: { name: 'Door' } }), 'door 2'],
  ['a new name', (store) => store.updateIpCamera({ ...account, cameraId: 'crib', changes: { name: 'Cot' } }), 'crib'],
])('%s without an answer has worked once the service shows it', async (_, change, id) => {
  const store = useCamerasStore();
  await store.fetchCameras({ token });
  await expect(change(store)).rejects.toThrow('Network Error');
  const named = (name: string, ...ids: string[]) => ids.map((one) => ({ id: one, name }));
  answers = {
    'GET /user/cameras': { data: named('Nursery', 'nursery', 'nursery 2') },
    'GET /user/ip-cameras': { data: [...named('Cot', 'crib'), ...named('Door', 'door', 'door 2')] },
  };
  expect(await change(store)).toMatchObject({ id });
});

test('changes and deletes Wi-Fi cameras; one that is gone already counts as deleted', async () => {
  const store = useCamerasStore();
  await store.fetchCameras({ token });
  const address = { token, account: 'a1', cameraId: 'crib' };
  answers['PATCH /account/a1/ip-camera/crib'] = { data: { name: 'Cot' } };
  await store.updateIpCamera({ ...address, changes: { name: 'Cot' } });
  expect(store.relayedCameras.crib).toMatchObject({ name: 'Cot', relayed: true });

  answers['DELETE /account/a1/ip-camera/crib'] = { status: 403 };
  await expect(store.deleteIpCamera(address)).rejects.toMatchObject({ status: 403 });
  answers['DELETE /account/a1/ip-camera/crib'] = { status: 404 };
  await store.deleteIpCamera(address);
  expect(store.relayedCameras).toEqual({});
  expect(Object.keys(store.ipCameras)).toEqual(['door']);
});

test('follows the local relay service; a report wins over the first answer', async () => {
  const store = useCamerasStore();
  const status = (label: string) => ({ label }) as RelayStatus;
  let report = (_: RelayStatus | null) => {};
  const bridge = (answer: () => Promise<RelayStatus | null>) =>
    ({
      relay: {
        status: answer,
        onStatus(listener: typeof report) {
          report = listener;
          return () => {};
        },
      },
    }) as unknown as DesktopBridge;

  store.watchLocalRelay(bridge(async () => status('first')));
  await expect.poll(() => store.localRelay?.label).toBe('first');
  store.watchLocalRelay(bridge(async () => status('late')));
  report(status('newer'));
  await new Promise(setImmediate);
  expect(store.localRelay?.label).toBe('newer');
  store.watchLocalRelay(bridge(() => Promise.reject(new Error('away'))));
  await expect.poll(() => store.localRelay).toBeNull();
  store.watchLocalRelay(undefined)();
});
