// What the simulated camera does in its browser page: it films, and offers a connection to every viewer.

import type SimplePeerType from 'simple-peer';
import type { io as connect } from 'socket.io-client';

export interface CameraPageOptions {
  url: string;
  /** The camera's record in the account. */
  record: { id: string; name: string; account: string; preview: string };
}

/** What a viewer has done, with its time in milliseconds. */
export type ViewerEvent = { viewer: string; at: number } & Deed;
type Deed =
  { kind: 'connected' } | { kind: 'closed' } | { kind: 'message'; text: string } | { kind: 'frame'; bytes: number[] };

/** Scripts in the page, and the functions that this process lends it. */
declare const io: typeof connect;
declare const SimplePeer: typeof SimplePeerType;
declare const issueToken: () => Promise<string>;
declare const report: (event: ViewerEvent) => Promise<void>;

/** Its source text runs in the page: it uses nothing from outside but the four names above. */
export async function runCamera({ url, record }: CameraPageOptions) {
  const FRAMES_PER_SECOND = 15;
  const RETRY_MS = 2_000;
  const viewers = new Map<string, SimplePeerType.Instance>();
  let draw = () => {};
  let clock: ReturnType<typeof setInterval> | undefined;

  /** None at all stops the picture, while the connections stay. */
  function setRate(framesPerSecond: number) {
    clearInterval(clock);
    if (framesPerSecond) clock = setInterval(() => draw(), 1_000 / framesPerSecond);
  }

  /** The room as the account shows it, with a running clock. */
  async function film(): Promise<MediaStream> {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
    const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
    if (record.preview) {
      const room = Object.assign(new Image(), { src: record.preview });
      await room.decode();
      context.drawImage(room, 0, 0, canvas.width, canvas.height);
    }
    context.font = '28px sans-serif';
    draw = () => {
      if (!viewers.size) return;
      const now = new Date();
      const tenth = Math.floor(now.getMilliseconds() / 100);
      context.fillStyle = '#000';
      context.fillRect(200, 100, 360, 44); // where a tile has no buttons
      context.fillStyle = '#fff';
      context.textAlign = 'left';
      context.fillText(record.name, 212, 132, 160);
      context.textAlign = 'right';
      context.fillText(`${now.toTimeString().slice(0, 8)}.${tenth}`, 548, 132);
    };
    setRate(FRAMES_PER_SECOND);
    return canvas.captureStream();
  }

  function hum(): MediaStream {
    const audio = new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions); // needs no sound device
    const microphone = audio.createMediaStreamDestination();
    const tone = new OscillatorNode(audio, { frequency: 330 });
    tone.connect(new GainNode(audio, { gain: 0.05 })).connect(microphone);
    tone.start();
    return microphone.stream;
  }

  const stream = new MediaStream([...(await film()).getTracks(), ...hum().getTracks()]);
  const socket = io(url, {
    transports: ['websocket'],
    auth: (answer) => void issueToken().then((token) => answer({ token })),
  });

  function drop(viewer: string) {
    viewers.get(viewer)?.destroy();
    viewers.delete(viewer);
  }
  function offer(viewer: string) {
    drop(viewer);
    const peer = new SimplePeer({
      initiator: true,
      stream,
      objectMode: true, // texts stay texts
      config: { iceServers: [] }, // its own list asks servers on the internet
    });
    viewers.set(viewer, peer);
    const tell = (deed: Deed) => void report({ viewer, at: Date.now(), ...deed });
    peer.on('signal', (data: { type: string }) => {
      socket.emit(data.type, { account: record.account, to: viewer, camera: record.id, data });
    });
    peer.on('connect', () => tell({ kind: 'connected' }));
    peer.on('data', (data: string | Uint8Array) =>
      tell(typeof data === 'string' ? { kind: 'message', text: data } : { kind: 'frame', bytes: [...data] }),
    );
    peer.on('error', () => {}); // without a listener it would never close
    peer.on('close', () => {
      if (viewers.get(viewer) === peer) viewers.delete(viewer);
      tell({ kind: 'closed' });
    });
  }

  /** After a refusal the client doesn't come back by itself. */
  const retry = () => {
    if (!socket.active) setTimeout(() => socket.connect(), RETRY_MS);
  };
  socket.on('connect', () => {
    socket.emit('register', { mode: 'baby', account: record.account, device: 'Simulated camera', camera: record });
  });
  socket.on('connect_error', retry);
  socket.on('disconnect', () => {
    for (const viewer of [...viewers.keys()]) drop(viewer); // the server announces them anew
    retry();
  });
  socket.on('joined', ({ socket: viewer, mode }) => {
    if (mode === 'parent') offer(viewer);
  });
  socket.on('left', ({ socket: viewer }) => drop(viewer));
  for (const signal of ['answer', 'candidate', 'renegotiate', 'transceiverRequest']) {
    socket.on(signal, ({ from, data }) => viewers.get(from)?.signal(data));
  }

  return {
    /** To one viewer, or to all. */
    send(text: string, viewer?: string) {
      for (const [id, peer] of viewers) if (peer.connected && id === (viewer ?? id)) peer.send(text);
    },
    setRate,
    freeze: (on: boolean) => setRate(on ? 0 : FRAMES_PER_SECOND),
    /** As a lost network does; the client comes back. */
    loseSocket: () => void socket.io.engine.close(),
  };
}

export type CameraPage = Awaited<ReturnType<typeof runCamera>>;
