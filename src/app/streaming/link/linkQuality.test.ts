import { expect, test } from 'vitest';
import {
  LinkQualitySmoother,
  type LinkReason,
  type LinkReport,
  type LinkSample,
  linkTone,
  networkKind,
  parseLinkReport,
  scoreLinkQuality,
} from './linkQuality';

type Expected = [bars: number, reason: LinkReason];

test.each<[string, Partial<LinkSample>, Partial<LinkReport>, Expected]>([
  ['nothing speaks against it', {}, {}, [4, 'good']],
  ['the worst metric counts', { lossPct: 2, rttMs: 400 }, {}, [2, 'slow']],
  ['of equal ones the first counts', { jitterMs: 100, rttMs: 400 }, {}, [2, 'slow']],
  ['a value on a step has lost it', { lossPct: 15 }, {}, [0, 'packetsLost']],
  ['a signal on a step has it', {}, { wifiRssi: -67 }, [3, 'weakWifi']],
  ['the signal counts before the level', {}, { wifiRssi: -70, wifiLevel: 0 }, [2, 'weakWifi']],
  ['a level alone counts', {}, { wifiLevel: 1 }, [1, 'weakWifi']],
  ['mobile signal', {}, { cellularLevel: 2 }, [2, 'weakCellular']],
  ['the weaker half of the source link', {}, { sourceLossPct: 0, sourceJitterMs: 130 }, [1, 'cameraLink']],
  ['a slow upload', {}, { uplinkKbps: 49 }, [0, 'cameraUpload']],
  ['a stall beats all', { stalled: true, lossPct: 50 }, {}, [0, 'stalled']],
  ['a stall of the source', {}, { sourceStalled: true }, [0, 'stalled']],
  ['one failure', { reconnects: 1 }, {}, [3, 'reconnected']],
  ['three failures', { reconnects: 3 }, {}, [1, 'reconnected']],
  ['five failures', { reconnects: 5 }, {}, [1, 'reconnected']],
])('%s', (_title, sample, report, [bars, reason]) => {
  expect(scoreLinkQuality({ stalled: false, ...sample }, report)).toEqual({ bars, reason });
});

test.each<[string, Partial<LinkSample>, Partial<LinkReport>, Expected]>([
  ['gets no fourth bar', {}, {}, [3, 'relayed']],
  ['is not judged by the way from the relay', { rttMs: 2_000, lossPct: 50, jitterMs: 900 }, {}, [3, 'relayed']],
  ['is judged by the way to it', {}, { sourceLossPct: 9 }, [1, 'cameraLink']],
  ['can stall', { stalled: true }, {}, [0, 'stalled']],
  ['can have failed', { reconnects: 2 }, {}, [2, 'reconnected']],
])('a relayed camera %s', (_title, sample, report, [bars, reason]) => {
  expect(scoreLinkQuality({ stalled: false, ...sample }, report, true)).toEqual({ bars, reason });
});

const stalled: Expected = [0, 'stalled'];
const good: Expected = [4, 'good'];
test.each<[string, Expected[], [bars: number | undefined, reason: LinkReason][]]>([
  [
    'three samples are needed',
    [good, good, [1, 'packetsLost']],
    [
      [undefined, 'measuring'],
      [undefined, 'measuring'],
      [3, 'packetsLost'],
    ],
  ],
  [
    'a stall shows at once, and its reason stays until all is good',
    [stalled, good, good, good, good, good, good, good, good],
    [stalled, ...[1, 2, 2, 3, 3, 3, 3].map((bars): Expected => [bars, 'stalled']), good],
  ],
  [
    'a single bad sample changes nothing',
    [good, good, good, [2, 'slow'], good],
    [[undefined, 'measuring'], [undefined, 'measuring'], good, good, good],
  ],
  [
    'a lasting one does',
    [good, good, good, [1, 'slow'], [1, 'slow'], [1, 'slow']],
    [[undefined, 'measuring'], [undefined, 'measuring'], good, [3, 'slow'], [3, 'slow'], [2, 'slow']],
  ],
])('smoothing: %s', (_title, samples, expected) => {
  const smoother = new LinkQualitySmoother();
  const shown = samples.map(([bars, reason]) => smoother.push({ bars, reason }));
  expect(shown.map(({ bars, reason }) => [bars, reason])).toEqual(expected);
  smoother.reset();
  expect(smoother.value).toEqual({ bars: undefined, reason: 'measuring' });
});

test.each([
  [{ network: 'bluetooth', wifiRssi: 5 }, { network: 'unknown' }],
  [
    { network: 'wifi', wifiRssi: -130, wifiLevel: 7 },
    { network: 'wifi', wifiLevel: 4 },
  ],
  [
    { network: 'cellular', wifiLevel: -1, cellularLevel: 2.6, uplinkKbps: -1 },
    { network: 'cellular', wifiLevel: 0, cellularLevel: 3 },
  ],
  [
    { camera: 'c1', wifiRssi: -60.4, uplinkKbps: 99.6, sourceLossPct: 0.25, sourceJitterMs: '5', sourceStalled: false },
    { network: 'unknown', wifiRssi: -60, uplinkKbps: 100, sourceLossPct: 0.25, sourceStalled: false },
  ],
  [{ camera: 'c2', network: 'wifi' }, undefined],
])('the report %j is taken as %j', (message, expected) => {
  expect(parseLinkReport({ type: 'link-quality', ...message }, 'c1')).toEqual(expected);
});

test('bars have a tone, and the platform has a network', () => {
  expect([undefined, 0, 1, 2, 3, 4].map(linkTone)).toEqual(['unknown', 'poor', 'poor', 'fair', 'good', 'good']);
  expect(['wifi', 'bluetooth', 'none', undefined].map((type) => networkKind({ type }))).toEqual([
    'wifi',
    'other',
    'unknown',
    'unknown',
  ]);
});
