import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Answer, answerRequests } from '../../../test/stand-ins/account-api';
import { nextEvent, startSignalingServer } from '../../../test/stand-ins/signaling-server';
import { openSignaling } from '../services/signaling';
import {
  appConfigHttp,
  isUpdateRequiredError,
  normalizeAppConfig,
  useAppConfigStore,
  watchUpgradeRequired,
} from './appConfig';

const saved = new Map<string, string>();
const SAVED = 'CapacitorStorage.app_config';
let answer: Answer | undefined;
let requests: string[];
let authorizations: unknown[];
let start = Date.now();

beforeEach(() => {
  start += 3_600_000; // past what the last test has fetched
  vi.useFakeTimers({ now: start, toFake: ['Date'] });
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  saved.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => saved.get(key) ?? null,
    setItem: (key: string, value: string) => saved.set(key, value),
  });
  setActivePinia(createPinia());
  answer = { data: { configVersion: 3, flags: { talk: true } } };
  authorizations = [];
  requests = answerRequests(appConfigHttp, (_, { headers }) => {
    authorizations.push(headers.get('Authorization') ?? null);
    return answer;
  });
});

const empty = normalizeAppConfig({});

test.each([
  [[], null],
  ['text', null],
  [{ configVersion: '7' }, { ...empty, configVersion: 7 }],
  [{ configVersion: '7.5' }, empty],
  [{ configVersion: -1 }, empty],
  [{ configVersion: '' }, empty],
  [
    { configVersion: null, updateUrl: ' ', minimumVersion: ' 1 ' },
    { ...empty, minimumVersion: ' 1 ' },
  ],
  [
    { updateRequired: 'true', updateRecommended: true },
    { ...empty, updateRecommended: true },
  ],
  [{ flags: { a: true, b: false, c: 'true', d: 1 } }, { ...empty, flags: { a: true, b: false } }],
  [{ flags: [true] }, empty],
])('%j is read as %j', (value, config) => expect(normalizeAppConfig(value)).toEqual(config));

test.each([
  [undefined, false],
  [{ response: { status: 426 } }, true],
  [{ response: { status: 400 } }, false],
  [new Error('upgrade-required'), true],
  [{ message: 'refused', data: { error: 'upgrade-required' } }, true],
])('%o asks for an update: %s', (error, required) => expect(isUpdateRequiredError(error)).toBe(required));

test('fetches at most once a minute, unless forced or told of another version', async () => {
  const store = useAppConfigStore();
  store.setTokenProvider(() => 'token');
  expect(await Promise.all([store.fetch(), store.fetch(true)])).toEqual([true, true]);
  expect(requests).toHaveLength(1);
  expect([store.isEnabled('talk'), store.isEnabled('toString'), store.configVersion]).toEqual([true, false, 3]);

  vi.setSystemTime(start + 59_000);
  expect([await store.fetch(), await store.noteConfigVersion('3'), await store.noteConfigVersion('x')]).toEqual([
    false,
    false,
    false,
  ]);
  expect(requests).toHaveLength(1);

  store.setTokenProvider(() => {
    throw new Error('no store');
  });
  for (const unchanged of [{ status: 304 }, { status: 204 }, { data: [] }, undefined]) {
    answer = unchanged;
    expect(await store.noteConfigVersion(4)).toBe(false);
  }
  expect(requests).toHaveLength(5);
  expect(authorizations).toEqual(['Bearer token', null, null, null, null]);
  expect(store).toMatchObject({ configVersion: 3, fetchedAt: start });

  vi.setSystemTime(start - 60_000); // the clock was set back
  await store.fetch();
  expect(requests).toHaveLength(6);
});

test('a required update survives a restart of the same version, until the service lifts it', async () => {
  const store = useAppConfigStore();
  await store.fetch(true);
  await store.requireUpdate({ updateUrl: 'https://example.org/new' });
  await store.requireUpdate({ updateUrl: ' ' });
  expect(store).toMatchObject({ updateRequired: true, updateUrl: 'https://example.org/new' });

  setActivePinia(createPinia());
  const next = useAppConfigStore();
  await next.restore();
  expect(next).toMatchObject({ updateRequired: true, configVersion: 3, fetchedAt: start });
  await next.fetch(true);
  expect(next.updateRequired).toBe(false);

  const left = JSON.parse(saved.get(SAVED) ?? '');
  saved.set(SAVED, JSON.stringify({ ...left, appVersion: '0.2.22', updateRequired: true }));
  setActivePinia(createPinia());
  await useAppConfigStore().restore();
  expect(useAppConfigStore()).toMatchObject({ config: null, updateRequired: false });
});

test('offers each recommended version until the user puts it off', async () => {
  const store = useAppConfigStore();
  const offer = async (recommendedVersion?: string) => {
    answer = { data: { updateRecommended: true, recommendedVersion } };
    await store.fetch(true);
    return store.recommendedVersion;
  };
  expect(await offer('2.0')).toBe('2.0');
  await store.dismissRecommended();
  expect([store.recommendedVersion, await offer('2.1'), await offer()]).toEqual([null, '2.1', '']);
  await store.dismissRecommended();
  expect([await offer(), await offer('2.0')]).toEqual([null, null]);

  for (let minor = 1; minor <= 10; minor++) {
    await offer(`3.${minor}`);
    await store.dismissRecommended();
  }
  expect(await offer('2.0')).toBe('2.0');
  setActivePinia(createPinia());
  await useAppConfigStore().restore();
  expect(useAppConfigStore().dismissed).toEqual(store.dismissed);
  await store.requireUpdate();
  expect(store.recommendedVersion).toBeNull();
});

test('a signaling server that refuses this version asks for the update', async () => {
  const server = await startSignalingServer();
  const data = { error: 'upgrade-required', updateUrl: 'https://example.org/new' };
  server.refusal = Object.assign(new Error('too old'), { data });
  const socket = openSignaling(() => null, server.url);
  watchUpgradeRequired(socket);
  await nextEvent(socket, 'connect_error');
  expect(useAppConfigStore()).toMatchObject({ updateRequired: true, updateUrl: data.updateUrl });
  socket.disconnect();
  await server.close();
});
