import { expect, test } from 'vitest';
import { StreamSession } from './streamSession';

interface Report {
  frames?: number;
  bytes?: number;
  packets?: number;
  lost?: number;
  path?: 'host' | 'relay';
  rtt?: number;
}

/** What the browser would tell of a viewer's connection. */
const received = ({ frames, bytes = 0, packets, lost, path, rtt }: Report = {}) => [
  { type: 'inbound-rtp', kind: 'audio', bytesReceived: 0 },
  {
    type: 'inbound-rtp',
    kind: 'video',
    bytesReceived: bytes,
    framesDecoded: frames,
    packetsReceived: packets,
    packetsLost: lost,
    jitter: 0.0123,
  },
  ...(path
    ? [
        { type: 'transport', selectedCandidatePairId: 'pair' },
        { type: 'candidate-pair', id: 'pair', localCandidateId: 'local', currentRoundTripTime: rtt },
        { type: 'local-candidate', id: 'local', candidateType: path },
      ]
    : []),
];

test('a stream that never connected has hardly anything to tell', () => {
  const session = new StreamSession('parent', 'ip_direct', 'id-1').start(0);
  expect(session.toItem('bored', 4_240)).toEqual({
    values: { duration_s: 4.2, connected_s: 0, reconnects: 0 },
    context: {
      role: 'parent',
      camera_kind: 'ip_direct',
      path: 'none',
      network: 'unknown',
      end_reason: 'stopped',
      stream_session_id: 'id-1',
    },
  });
});

test('a viewer measures the picture, the path and the losses', () => {
  const session = new StreamSession('parent').start(0);
  session.newPeer(100);
  session.setConnected(true, 1_000);
  session.addStats(received({ frames: 0, bytes: 1_000, packets: 0, lost: 0, path: 'host', rtt: 0.04 }), 1_500);
  session.addStats(received({ frames: 30, bytes: 51_000, packets: 95, lost: 5, path: 'host', rtt: 0.06 }), 3_500);
  session.addStats(received({ frames: 90, bytes: 251_000, packets: 195, lost: 5, path: 'relay' }), 5_500);
  for (const bars of [3, 4, undefined, Number.NaN, 4]) session.addBars(bars);
  expect(session.toItem('peer_left', 6_000)).toMatchObject({
    values: {
      duration_s: 6,
      connected_s: 5,
      reconnects: 0,
      ttff_ms: 3_500,
      bitrate_avg_kbps: 500,
      bitrate_p10_kbps: 200,
      fps_avg: 22.5,
      freeze_count: 0,
      freeze_s: 0,
      packet_loss_pct: 2.5,
      rtt_avg_ms: 50,
      jitter_avg_ms: 12.3,
      relay_s: 2,
      bars_avg: 3.7,
      bytes_mb: 0.25,
    },
    context: { camera_kind: 'phone', path: 'mixed', end_reason: 'peer_left' },
  });
});

test('a camera measures what it sends, and the losses that the viewer reports', () => {
  const sent = (frames: number, packets: number, lost: number) => [
    {
      type: 'outbound-rtp',
      mediaType: 'video',
      bytesSent: frames * 1_000,
      framesEncoded: frames,
      packetsSent: packets,
    },
    { type: 'remote-inbound-rtp', mediaType: 'video', packetsLost: lost },
  ];
  const session = new StreamSession('camera').start(0);
  session.newPeer(0);
  session.setConnected(true, 0);
  session.addStats(sent(10, 100, 0), 1_000);
  session.addStats(sent(40, 200, 10), 3_000);
  const { values, context } = session.toItem('stopped', 3_000);
  expect(values).toMatchObject({ packet_loss_pct: 10, fps_avg: 15, bitrate_avg_kbps: 120, bytes_mb: 0.03 });
  expect(values).not.toHaveProperty('jitter_avg_ms');
  expect(values).not.toHaveProperty('relay_s');
  expect(context.path).toBe('direct');
});

// Frames by second, as reported every two seconds from the connect on.
test.each([
  ['moves on in time', [10, 20, 20, 30], [0, 0]],
  ['stands still for a while', [10, 10, 10, 10, 10, 40], [1, 10]],
  ['stands still twice', [10, 10, 10, 20, 20, 20, 30], [2, 12]],
  ['stands still at the end', [10, 20, 20, 20], [1, 4]],
  ['never comes', [0, 0, 0, 0], [0, 0]],
])('a picture that %s', (_title, frames, [count, seconds]) => {
  const session = new StreamSession('parent').start(0);
  session.newPeer(0);
  session.setConnected(true, 0);
  for (const [index, frame] of frames.entries()) session.addStats(received({ frames: frame }), (index + 1) * 2_000);
  const { values } = session.toItem('stopped', frames.length * 2_000);
  expect([values.freeze_count, values.freeze_s]).toEqual([count, seconds]);
});

test('new connections count as reconnects, and their counters start anew', () => {
  const session = new StreamSession('parent').start(0);
  session.newPeer(0);
  session.setConnected(true, 0);
  session.addStats(received({ frames: 100, bytes: 1_000_000 }), 0);
  session.addStats(received({ frames: 200, bytes: 3_000_000 }), 2_000);
  session.newPeer(5_000);
  session.newPeer(9_000);
  session.setConnected(true, 10_000);
  session.addStats(received({ frames: 500, bytes: 9_000_000 }), 10_000);
  session.addStats(received({ frames: 50, bytes: 1_000_000 }), 12_000); // went backwards
  expect(session.toItem('stopped', 12_000).values).toMatchObject({
    reconnects: 2,
    connected_s: 7,
    bytes_mb: 2,
    fps_avg: 50,
    ttff_ms: 0,
  });
});

test.each([
  [30, 100],
  [31, 200],
])('the tenth percentile of %i bitrates, of which each comes three times, is %i', (intervals, expected) => {
  const session = new StreamSession('parent').start(0);
  let bytes = 0;
  session.addStats(received({ bytes }), 0);
  for (let index = 1; index <= intervals; index += 1) {
    bytes += (Math.ceil(index / 3) * 100 * 1_000) / 8;
    session.addStats(received({ bytes }), index * 1_000);
  }
  expect(session.toItem('stopped', 0).values.bitrate_p10_kbps).toBe(expected);
});
