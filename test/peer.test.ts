/*
 * Lets two kinds of peer, 'own' and 'simple-peer', talk to each other inside a browser page and
 * checks what they report. A test sends plain strings into the page, calls a function of
 * `windowModules.peer()` there and compares the serialised result in Node. The tests share one
 * page, opened before the first of them. The slow search for a path starts right after that and is
 * awaited in the last test.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openModulePage } from './support/module-page';

let modules: Awaited<ReturnType<typeof openModulePage>>;
/** The browser looks for a path for a quarter of a minute, meanwhile the other tests run. */
let unreachable: Promise<unknown>;

beforeAll(async () => {
  modules = await openModulePage();
  // Not awaited here, so the hook ends while the page still searches. The result keeps the order
  // own, simple-peer, on which the last test relies.
  unreachable = modules.page.evaluate(async () => {
    const { findNoPath } = await windowModules.peer();
    return Promise.all([findNoPath('own'), findNoPath('simple-peer')]);
  });
  // Without a handler, a rejection before the last test would count as unhandled and fail the run.
  // `unreachable` itself still rejects for whoever awaits it.
  unreachable.catch(() => {}); // its own test tells
});
// The hook also runs after a failed start, when `modules` is not set.
afterAll(() => modules?.close());

test.each([
  ['own', 'simple-peer', 'camera'],
  ['own', 'simple-peer', 'viewer'],
  ['simple-peer', 'own', 'camera'],
  ['simple-peer', 'own', 'viewer'],
  ['own', 'own', 'camera'],
] as const)('%s streams to %s, both change their streams, and the %s hangs up', async (camera, viewer, hangUp) => {
  // The function is serialised for the page and cannot see this test's variables, so the names
  // travel as an argument.
  const run = modules.page.evaluate(async ([from, to, end]) => (await windowModules.peer()).stream(from, to, end), [
    camera,
    viewer,
    hangUp,
  ] as const);
  expect(await run).toEqual({
    first: { picture: ['audio', 'video'], voice: ['audio'], signals: ['offer', 'answer'] },
    texts: ['from the camera', 'hi'],
    otherPicture: ['audio', 'video'],
    otherVoice: ['audio'],
    connected: false,
  });
});

test.each([
  ['own', 'simple-peer'],
  ['simple-peer', 'own'],
  ['own', 'own'],
] as const)('%s makes room for what %s wants to send', async (camera, viewer) => {
  const run = modules.page.evaluate(async ([from, to]) => (await windowModules.peer()).askForRoom(from, to), [
    camera,
    viewer,
  ] as const);
  expect(await run).toEqual(['offer', 'answer', 'transceiverRequest', 'offer', 'answer']);
});

test.each([
  ['own', 'simple-peer'],
  ['simple-peer', 'own'],
] as const)('no change gets lost between %s and %s', async (camera, viewer) => {
  const run = modules.page.evaluate(async ([from, to]) => (await windowModules.peer()).changeInHaste(from, to), [
    camera,
    viewer,
  ] as const);
  expect(await run).toBe(true);
});

test('the quality is read from the statistics, and the video capped', async () => {
  const found = await modules.page.evaluate(async () => (await windowModules.peer()).measure());
  const session = { values: { freeze_count: 0, relay_s: 0 }, context: { path: 'direct' } };
  // Other fields may be present: `fps_avg` varies with the machine and gets a lower bound below.
  expect(found).toMatchObject({
    sample: { stalled: false, lossPct: 0 },
    path: { relayed: false, localCandidateType: 'host', protocol: 'udp' },
    capped: [1, [500_000]],
    restored: [1, [undefined]],
    camera: session,
    viewer: session,
  });
  for (const { values } of [found.camera, found.viewer]) expect(values.fps_avg).toBeGreaterThan(5);
  expect(found.uplink).toBeGreaterThan(100);
});

test('of two videos in one stream the one that shows is measured', async () => {
  const { shown, measured } = await modules.page.evaluate(async () => (await windowModules.peer()).showTwoVideos());
  expect(measured).toBe(shown);
});

test('an owner can tell offers of new connections, and drop a peer in silence', async () => {
  expect(await modules.page.evaluate(async () => (await windowModules.peer()).ownership())).toEqual({
    outdated: [false, false, false, true],
    events: ['close'],
    refused: 'Error: The peer is not connected',
  });
});

test('fails with the codes of simple-peer, and tells whether it was connected', async () => {
  const failures = await modules.page.evaluate(async () => {
    const { refuseAnswer, refuseConfiguration } = await windowModules.peer();
    return [refuseConfiguration(), await refuseAnswer('own'), await refuseAnswer('simple-peer')];
  });
  const code = 'ERR_SET_REMOTE_DESCRIPTION';
  expect(failures).toEqual(['ERR_PC_CONSTRUCTOR', { code, wasConnected: true }, { code }]);
  const [own, other] = (await unreachable) as { code: string }[];
  // Compared with the code of the other kind, since either of two codes may come but both kinds
  // have to agree.
  expect(own).toEqual({ code: other?.code, wasConnected: false });
  expect(['ERR_ICE_CONNECTION_FAILURE', 'ERR_CONNECTION_FAILURE']).toContain(own?.code);
});
