import { beforeEach, expect, test, vi } from 'vitest';
import type { StatsEntry } from '../link/webrtcStats';
import { applyRelayCap, capVideoWhileRelayed, type RelayPath, readRelayPath } from './turnPath';

beforeEach(() => void vi.useFakeTimers());

const pair = (fields: StatsEntry) => ({
  type: 'candidate-pair',
  localCandidateId: 'l',
  remoteCandidateId: 'r',
  ...fields,
});
const local = (fields: StatsEntry) => ({ type: 'local-candidate', id: 'l', candidateType: 'host', ...fields });
const remote = { type: 'remote-candidate', id: 'r', candidateType: 'srflx' };
const transport = { type: 'transport', selectedCandidatePairId: 'p' };

test.each<[string, StatsEntry[], Partial<RelayPath> | undefined]>([
  [
    'the transport names the pair',
    [transport, pair({ id: 'p' }), local({ protocol: 'udp' }), remote],
    { relayed: false, remoteCandidateType: 'srflx', protocol: 'udp' },
  ],
  [
    'the named pair is missing',
    [transport, pair({ id: 'q', selected: true }), local({ candidateType: 'relay' })],
    { relayed: true, remoteCandidateType: 'unknown' },
  ],
  [
    'a selected pair wins over a nominated one',
    [
      pair({ id: 'n', nominated: true, state: 'succeeded', localCandidateId: 'x' }),
      pair({ id: 's', selected: true }),
      local({}),
      remote,
    ],
    { relayed: false },
  ],
  [
    'the relay has a protocol',
    [pair({ selected: true }), local({ relayProtocol: 'tls', protocol: 'udp' })],
    { relayed: true, protocol: 'tls' },
  ],
  [
    'the relay has an address',
    [pair({ selected: true }), local({ url: 'TURNS:turn.example:443' })],
    { relayed: true, localCandidateType: 'host' },
  ],
  [
    'the relay is on the other side',
    [pair({ selected: true }), { ...remote, candidateType: 'relay' }],
    { relayed: true },
  ],
  ['a pair without ends', [pair({ selected: true })], undefined],
  ['a pair that is only tried', [pair({ state: 'in-progress' }), local({})], undefined],
])('the path when %s', (_title, report, expected) => {
  const path = readRelayPath(new Map(report.map((entry, index) => [entry.id ?? `${index}`, entry])));
  if (expected) expect(path).toMatchObject(expected);
  else expect(path).toBeUndefined();
});

/** Sends two qualities of one picture. */
function createSender(...encodings: Partial<RTCRtpEncodingParameters>[]) {
  let parameters = { encodings } as RTCRtpSendParameters;
  return {
    changes: 0,
    track: { kind: 'video' } as MediaStreamTrack,
    transport: null,
    getParameters: () => structuredClone(parameters),
    async setParameters(next: RTCRtpSendParameters) {
      parameters = structuredClone(next);
      this.changes += 1;
    },
    encodings: () => parameters.encodings,
  };
}
type Connection = Parameters<typeof capVideoWhileRelayed>[0]['connection'];

test.each([
  ['the picture keeps its size', {}, [{ maxBitrate: 300_000 }, { maxBitrate: 500_000, active: true }]],
  [
    'the picture shrinks',
    { maxBitrate: 200_000, scaleResolutionDownBy: 2 },
    [
      { maxBitrate: 200_000, scaleResolutionDownBy: 2 },
      { maxBitrate: 200_000, active: true, scaleResolutionDownBy: 2 },
    ],
  ],
])('a relayed video is capped and gets back what it had; %s', async (_title, options, capped) => {
  const before = [{ maxBitrate: 300_000 }, { active: true }];
  const sender = createSender(...before);
  const connection = {
    getSenders: () => [sender, { track: null }, { track: { kind: 'audio' } }],
  } as unknown as Connection;
  const changed = async (relayed: boolean) => [await applyRelayCap(connection, relayed, options), sender.encodings()];
  expect(await changed(false)).toEqual([0, before]);
  expect(await changed(true)).toEqual([1, capped]);
  expect(await changed(true)).toEqual([0, capped]);
  expect(await changed(false)).toEqual([1, before]);
  expect(await changed(false)).toEqual([0, before]);
});

test('a sender that refuses the cap is tried again', async () => {
  const sender = createSender({});
  const { setParameters } = sender;
  sender.setParameters = () => Promise.reject(new Error('InvalidModificationError'));
  vi.spyOn(console, 'debug').mockReturnValueOnce();
  const connection = { getSenders: () => [sender] } as unknown as Connection;
  expect(await applyRelayCap(connection, true)).toBe(0);
  sender.setParameters = setParameters;
  expect(await applyRelayCap(connection, true)).toBe(1);
});

test('a peer is watched from its connect to its close, and each change of the path is told once', async () => {
  const sender = createSender({});
  const state = { candidateType: 'relay', requests: 0 };
  const connection = Object.assign(new EventTarget(), {
    connectionState: 'connected',
    signalingState: 'stable',
    getSenders: () => [sender],
    async getStats() {
      state.requests += 1;
      return [pair({ selected: true }), local({ candidateType: state.candidateType })];
    },
  });
  const listeners = new Map<string, () => void>();
  const peer = { connection, on: (name: string, listener: () => void) => listeners.set(name, listener) };
  const paths: boolean[] = [];
  capVideoWhileRelayed(peer as unknown as Parameters<typeof capVideoWhileRelayed>[0], {
    onPathChange: ({ relayed }) => paths.push(relayed),
  });
  expect(vi.getTimerCount()).toBe(0);

  listeners.get('connect')?.();
  connection.dispatchEvent(new Event('connectionstatechange')); // joins the check that runs
  await vi.advanceTimersByTimeAsync(30_000);
  expect([state.requests, paths, sender.changes]).toEqual([4, [true], 1]);

  state.candidateType = 'host';
  connection.dispatchEvent(new Event('iceconnectionstatechange'));
  await vi.advanceTimersByTimeAsync(0);
  expect([paths, sender.encodings()]).toEqual([[true, false], [{}]]);

  // An owner that drops its listeners closes without a word.
  connection.signalingState = 'closed';
  await vi.advanceTimersByTimeAsync(10_000);
  expect([state.requests, vi.getTimerCount()]).toEqual([5, 0]);

  listeners.get('close')?.();
  connection.signalingState = 'stable';
  listeners.get('connect')?.();
  expect(vi.getTimerCount()).toBe(1);
  listeners.get('close')?.();
  expect(vi.getTimerCount()).toBe(0);
});
