import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { gunzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSessionReplay } from './replay';

interface Chunk {
  seq: string | null;
  token?: string;
  events: unknown[];
}

let upload: Awaited<ReturnType<typeof startUploadService>>;

async function startUploadService() {
  const registered: { sessionId: string; token?: string }[] = [];
  const chunks: Chunk[] = [];
  const service = {
    base: '',
    registered,
    chunks,
    registration: {} as Record<string, unknown>,
    /** The answers to the next chunks; then all are taken. */
    statuses: [] as number[],
    close: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
  };
  const server = createServer(async (request, response) => {
    const body = await buffer(request);
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://upload');
    const token = request.headers.authorization;
    if (pathname === '/session') {
      registered.push({ sessionId: JSON.parse(String(body)).sessionId, token });
      const answer = {
        record: true,
        token: `upload-${registered.length}`,
        expiresAt: Date.now() / 1000 + 600,
        maxSessionBytes: 1e6,
        maxChunkBytes: 1e5,
        ...service.registration,
      };
      response.end(JSON.stringify(answer));
      return;
    }
    chunks.push({ seq: searchParams.get('seq'), token, events: JSON.parse(String(gunzipSync(body))) });
    response.writeHead(service.statuses.shift() ?? 204).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  service.base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return service;
}

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  upload = await startUploadService();
});
afterEach(async () => {
  await upload.close();
});

const scroll = (y: number) => ({ type: 3, data: { source: 3, y } });

/** A replay whose recorder records what the test says. */
function setUp({ uploadBase = upload.base, first = [] as unknown[] } = {}) {
  const stored = new Map([['session_replay_opt_in', 'true']]);
  const announced: unknown[] = [];
  const world = { session: 'session-1' as string | undefined, reads: 0 };
  let emit: ((event: unknown) => void) | undefined;
  const replay = createSessionReplay({
    uploadBase,
    preferences: {
      async get({ key }) {
        world.reads += 1;
        return { value: stored.get(key) ?? null };
      },
      set: async ({ key, value }) => void stored.set(key, value),
    },
    telemetrySession: () => world.session,
    telemetryStarted: async () => {},
    pushEvent: (name, attributes) => void announced.push([name, attributes]),
    loadRecorder: async () => ({
      startRecorder(listener) {
        emit = listener;
        for (const event of first) listener(event);
        return () => {
          emit = undefined;
        };
      },
    }),
  });
  return {
    ...replay,
    stored,
    announced,
    world,
    isRecording: () => emit !== undefined,
    record(...events: unknown[]) {
      for (const event of events) emit?.(event);
    },
    async begin() {
      await replay.initSessionReplay();
      await replay.setReplayTokenProvider(() => 'access');
    },
  };
}

test('without an address nothing is read, recorded or sent; the choice is kept', async () => {
  const replay = setUp({ uploadBase: '' });
  await replay.begin();
  await replay.setSessionReplayOptIn(true);
  expect(replay.isSessionReplayAvailable()).toBe(false);
  expect([replay.world.reads, replay.isRecording(), replay.stored.get('session_replay_opt_in')]).toEqual([
    0,
    false,
    'true',
  ]);
  expect(await replay.replaySessionIdForReport()).toBeNull();
});

test('records a signed-in user who opted in, in numbered chunks', async () => {
  const replay = setUp();
  upload.registration = { nextSeq: 3 };
  await replay.initSessionReplay();
  expect(replay.isRecording()).toBe(false);
  await replay.setReplayTokenProvider(() => 'access');
  expect(upload.registered).toEqual([{ sessionId: 'session-1', token: 'Bearer access' }]);
  expect(replay.announced).toEqual([['session_replay', { replay_session_id: 'session-1' }]]);

  replay.record(scroll(1), { type: 5, data: {} }, scroll(2));
  expect(await replay.replaySessionIdForReport()).toBe('session-1');
  replay.record(scroll(3));
  await replay.setReplayTokenProvider();
  expect(replay.isRecording()).toBe(false);
  expect(upload.chunks).toEqual([
    { seq: '3', token: 'Replay upload-1', events: [scroll(1), scroll(2)] },
    { seq: '4', token: 'Replay upload-1', events: [scroll(3)] },
  ]);

  await replay.setReplayTokenProvider(() => 'next user');
  replay.record(scroll(4));
  await replay.flushReplayBuffer();
  expect(upload.registered.at(-1)?.token).toBe('Bearer next user');
  expect(upload.chunks.at(-1)).toEqual({ seq: '5', token: 'Replay upload-2', events: [scroll(4)] });
});

test('events leave after ten seconds, or at once when they are many', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const replay = setUp();
  await replay.begin();
  replay.record(scroll(1));
  vi.advanceTimersByTime(9999);
  expect(replay.replayState.flushing).toBeUndefined();
  vi.advanceTimersByTime(1);
  // What comes during an upload gets a timer of its own.
  replay.record(scroll(2));
  vi.advanceTimersByTime(10_000);
  await replay.replayState.flushing;
  vi.advanceTimersByTime(10_000);
  await replay.replayState.flushing;
  expect(upload.chunks.map(({ events }) => events)).toEqual([[scroll(1)], [scroll(2)]]);

  replay.record({ ...scroll(3), filler: 'x'.repeat(65_536) });
  await replay.replayState.flushing;
  expect(upload.chunks).toHaveLength(3);
});

test('a refused session is never recorded again, a new one is', async () => {
  const replay = setUp();
  await replay.begin();
  upload.statuses = [413];
  replay.record(scroll(1));
  expect(await replay.replaySessionIdForReport()).toBeNull();
  expect(replay.isRecording()).toBe(false);
  await replay.startSessionReplay();
  expect(replay.isRecording()).toBe(false);

  replay.world.session = 'session-2';
  await replay.startSessionReplay();
  expect(replay.isRecording()).toBe(true);
});

test('a chunk whose token has lapsed is sent once more with a new one', async () => {
  const replay = setUp();
  await replay.begin();
  upload.statuses = [401];
  upload.registration = { nextSeq: 7 };
  replay.record(scroll(1));
  expect(await replay.replaySessionIdForReport()).toBe('session-1');
  expect(upload.chunks).toEqual([
    { seq: '0', token: 'Replay upload-1', events: [scroll(1)] },
    { seq: '7', token: 'Replay upload-2', events: [scroll(1)] },
  ]);
});

test.each([
  ['the service wants no recording', { record: false }],
  ['a chunk is too large', { maxChunkBytes: 10 }],
  ['the session is full', { maxSessionBytes: 1000, bytesUsed: 990 }],
])('stops when %s', async (_, registration) => {
  upload.registration = registration;
  const replay = setUp();
  await replay.begin();
  replay.record(scroll(1));
  await replay.flushReplayBuffer();
  expect([replay.isRecording(), upload.chunks.length]).toEqual([false, 0]);
  expect(replay.replayState.declined).toEqual(new Set(['session-1']));
});

test('a lost chunk ends nothing', async () => {
  const replay = setUp();
  await replay.begin();
  upload.statuses = [500];
  replay.record(scroll(1));
  expect(await replay.replaySessionIdForReport()).toBeNull();
  replay.record(scroll(2));
  expect(await replay.replaySessionIdForReport()).toBe('session-1');
});

test('pauses for as long as anyone wants it, and drops what waits when the user opts out', async () => {
  const replay = setUp();
  await replay.begin();
  replay.record(scroll(1));
  await Promise.all([replay.pauseSessionReplay('camera'), replay.pauseSessionReplay('other')]);
  expect(upload.chunks).toHaveLength(1);
  await replay.resumeSessionReplay('camera');
  expect(replay.isRecording()).toBe(false);
  await replay.resumeSessionReplay('other');
  expect(replay.isRecording()).toBe(true);

  replay.record(scroll(2));
  await replay.setSessionReplayOptIn(false);
  await replay.flushReplayBuffer();
  expect([replay.isRecording(), upload.chunks.length]).toEqual([false, 1]);
});

test('follows the telemetry session; each event stays with its own', async () => {
  const replay = setUp();
  await replay.begin();
  replay.record(scroll(1));
  replay.world.session = 'session-2';
  replay.record(scroll(2));
  await expect.poll(() => replay.isRecording()).toBe(true);
  replay.record(scroll(3));
  await replay.flushReplayBuffer();
  expect(upload.registered.map(({ sessionId }) => sessionId)).toEqual(['session-1', 'session-2']);
  expect(upload.chunks.map(({ seq, token, events }) => [seq, token, events])).toEqual([
    ['0', 'Replay upload-1', [scroll(1)]],
    ['0', 'Replay upload-2', [scroll(3)]],
  ]);
});

test.each(['while it starts', 'later'])('a recording that outgrows the buffer %s is given up', async (moment) => {
  const large = { ...scroll(1), filler: 'x'.repeat(1_048_576) };
  const replay = setUp({ first: moment === 'later' ? [] : [large] });
  await replay.begin();
  replay.record(large);
  expect([replay.isRecording(), replay.replayState.buffer.length]).toEqual([false, 0]);
});
