/*
 * Connects two WebRTC peers within one page and reports what happens between them, so that the
 * window's own peer can be tried against itself and against simple-peer. connectPeers() makes a
 * camera that begins and a viewer that answers, and carries the signals from one to the other. The
 * exported functions then send media and data, change streams, break the connection or measure it,
 * and mostly return plain values that can leave the page. Listeners have to be set before the step
 * that causes the event, as next() only hears what comes after it.
 */
import SimplePeer from 'simple-peer/simplepeer.min.js';
import { applyRelayCap, readRelayPath, videoSenders } from '../../src/app/streaming/camera/turnPath';
import { Peer, type PeerError, type Signal } from '../../src/app/streaming/link/peer';
import { StreamSession } from '../../src/app/streaming/link/streamSession';
import { availableUplinkKbps } from '../../src/app/streaming/link/webrtcStats';
import { LinkSampler } from '../../src/app/streaming/watching/linkTracker';
import { newTileState } from '../../src/app/streaming/watching/tileState';
import { TileVideo } from '../../src/app/streaming/watching/tileVideo';
import { stopTracks } from '../../src/app/util/stopTracks';

/** The other devices speak through simple-peer. */
export type Kind = 'own' | 'simple-peer';

type Data = string | ArrayBuffer | Uint8Array;
/**
 * What the tests use of both kinds of peer. The listener's parameter is of type never so that
 * listeners for any kind of value fit.
 */
interface AnyPeer {
  readonly connected: boolean;
  on(name: string, listener: (value: never) => void): unknown;
  signal(signal: Signal): unknown;
  send(data: string | Uint8Array<ArrayBuffer>): void;
  addStream(stream: MediaStream): void;
  removeStream?(stream: MediaStream): void;
  destroy(): void;
}

interface Options {
  initiator?: boolean;
  stream?: MediaStream;
  config?: RTCConfiguration;
}
const createPeer = (kind: Kind, options: Options): AnyPeer =>
  (kind === 'own' ? new Peer(options) : new SimplePeer(options)) as unknown as AnyPeer;

/**
 * Resolves with the first such event and ignores later ones. It never rejects: if the event does
 * not come, the promise stays open.
 */
const next = <T>(peer: AnyPeer | Peer, name: string) =>
  new Promise<T>((resolve) => (peer as unknown as AnyPeer).on(name, resolve));
const asText = (data: Data) => (typeof data === 'string' ? data : new TextDecoder().decode(data));
/**
 * Sorted, so that the order of the tracks does not matter: a camera with sound gives "audio",
 * "video".
 */
const kinds = (stream: MediaStream) =>
  stream
    .getTracks()
    .map(({ kind }) => kind)
    .sort();

/** Shows the stream until it has a picture. */
async function play(stream: MediaStream): Promise<void> {
  const video = document.createElement('video');
  // Browsers let a muted video start without a click.
  video.muted = true;
  video.srcObject = stream;
  await video.play();
  // Playing alone does not prove that a picture has come; this waits for a frame that is really
  // presented. A stream without video would wait here for good.
  await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  video.srcObject = null;
}

function connectPeers(cameraKind: Kind, viewerKind: Kind, cameraOptions: Options = {}, viewerOptions: Options = {}) {
  // The options come last, so a caller could even override who begins.
  const camera = createPeer(cameraKind, { initiator: true, ...cameraOptions });
  const viewer = createPeer(viewerKind, viewerOptions);
  const signals: string[] = [];
  // Signals travel as JSON, and take their time.
  const pass = (from: AnyPeer, to: AnyPeer) =>
    from.on('signal', (signal: Signal) => {
      // Candidates are passed on but not noted, because their number depends on the machine's
      // network.
      if (signal.type !== 'candidate') signals.push(signal.type);
      // Turned into text at once, so the receiver gets a copy of the signal as it was when sent,
      // not the sender's object.
      const text = JSON.stringify(signal);
      setTimeout(() => to.signal(JSON.parse(text)), 1);
    });
  pass(camera, viewer);
  pass(viewer, camera);
  // The hang-up may reach a side as an error; a simple-peer without a listener for it would never close.
  for (const peer of [camera, viewer]) peer.on('error', () => {});
  const connected = Promise.all([next(camera, 'connect'), next(viewer, 'connect')]);
  return { camera, viewer, signals, connected };
}

/** The window's own peers put the new tracks in the place of the old ones, and the other side keeps its stream. */
async function replaceStream(from: AnyPeer, old: MediaStream, stream: MediaStream, to: AnyPeer, shown: MediaStream) {
  if (from instanceof Peer) {
    // The old tracks are stopped here by the caller, before the new stream is handed over.
    stopTracks(old);
    from.addStream(stream);
    return shown;
  }
  // With simple-peer the other side gets a new stream, so the listener has to be there before the
  // change begins.
  const arrived = next<MediaStream>(to, 'stream');
  from.removeStream?.(old);
  from.addStream(stream);
  return arrived;
}

/** Both sides send media and data, change their streams, and one hangs up. */
export async function stream(cameraKind: Kind, viewerKind: Kind, hangUp: 'camera' | 'viewer') {
  const capture = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: true });
  const { camera, viewer, signals, connected } = connectPeers(
    cameraKind,
    viewerKind,
    { stream: capture },
    { stream: microphone },
  );
  // Set before waiting for the connection, since a stream may arrive before the peers report that
  // they are connected.
  const arrived = Promise.all([next<MediaStream>(viewer, 'stream'), next<MediaStream>(camera, 'stream')]);
  await connected;
  const [picture, voice] = await arrived;
  await play(picture);
  // Takes the signals noted so far out of the list, so the result covers only the first agreement
  // and none of the later changes.
  const first = { picture: kinds(picture), voice: kinds(voice), signals: signals.splice(0) };

  const heard = Promise.all([next<Data>(viewer, 'data'), next<Data>(camera, 'data')]);
  camera.send('from the camera');
  // These two bytes are "hi" in UTF-8. One side sends text and the other bytes, so both ways
  // through asText() are used.
  viewer.send(new Uint8Array([0x68, 0x69]));
  const texts = (await heard).map(asText);

  // The camera turns to its other side.
  const otherCapture = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  const otherPicture = await replaceStream(camera, capture, otherCapture, viewer, picture);
  await play(otherPicture);
  const otherMicrophone = await navigator.mediaDevices.getUserMedia({ audio: true });
  const otherVoice = await replaceStream(viewer, microphone, otherMicrophone, camera, voice);

  const [leaving, staying] = hangUp === 'camera' ? [camera, viewer] : [viewer, camera];
  // Listens on the side that stays before the other hangs up; its connected flag is read only
  // after it has closed.
  const closed = next(staying, 'close');
  leaving.destroy();
  await closed;
  return {
    first,
    texts,
    otherPicture: kinds(otherPicture),
    otherVoice: kinds(otherVoice),
    connected: staying.connected,
  };
}

/** The offer has no room for the viewer's picture, so the viewer has to ask for some. */
export async function askForRoom(cameraKind: Kind, viewerKind: Kind) {
  const { camera, signals, connected } = connectPeers(
    cameraKind,
    viewerKind,
    {},
    { stream: await navigator.mediaDevices.getUserMedia({ video: true }) },
  );
  const picture = next<MediaStream>(camera, 'stream');
  await connected;
  await play(await picture);
  camera.destroy();
  // The types of the signals in the order they were sent, candidates left out, show how the room
  // was asked for.
  return signals;
}

/** Both sides change their streams again while the last change is still being agreed on. */
export async function changeInHaste(cameraKind: Kind, viewerKind: Kind) {
  const streams = await Promise.all(
    Array.from({ length: 6 }, () => navigator.mediaDevices.getUserMedia({ audio: true })),
  );
  const { camera, viewer, connected } = connectPeers(cameraKind, viewerKind);
  await connected;
  const arrived: string[] = [];
  const all = new Promise<void>((resolve) => {
    for (const peer of [camera, viewer]) {
      peer.on('stream', ({ id }: MediaStream) => {
        arrived.push(id);
        // Six streams are expected over both sides together, so the sixth arrival, on whichever
        // side, ends the wait.
        if (arrived.length === streams.length) resolve();
      });
    }
  });
  for (const [index, stream] of streams.entries()) {
    // Streams 0, 2 and 4 go to the camera and 1, 3 and 5 to the viewer.
    (index % 2 ? viewer : camera).addStream(stream);
    // Pauses of 0, 2, 4, 6, 8 and 10 ms. A signal alone takes at least 1 ms each way, so the early
    // changes come before the last one can be settled.
    await new Promise((resolve) => setTimeout(resolve, index * 2));
  }
  await all;
  camera.destroy();
  // The ids are compared because the count alone would also be reached if one stream were reported
  // twice.
  return streams.every(({ id }) => arrived.includes(id));
}

/** What the browser's own statistics and senders say to those who read and set them. */
export async function measure() {
  const { connected, ...both } = connectPeers('own', 'own', {
    stream: await navigator.mediaDevices.getUserMedia({ audio: true, video: true }),
  });
  // Both are known to be the window's own peers here, which is what gives access to getStats() and
  // the connection.
  const { camera, viewer } = both as unknown as { camera: Peer; viewer: Peer };
  const picture = next<MediaStream>(viewer, 'stream');
  await connected;
  const sampler = new LinkSampler();
  const sessions = { camera: new StreamSession('camera').start(), viewer: new StreamSession('parent').start() };
  for (const session of Object.values(sessions)) {
    session.newPeer();
    session.setConnected(true);
  }
  // The viewer's session and the sampler get the same report, so their numbers describe the same
  // moment.
  const measureOnce = async () => {
    const report = await viewer.getStats();
    sessions.viewer.addStats(report);
    sessions.camera.addStats(await camera.getStats());
    return sampler.sample(report, Date.now());
  };
  await play(await picture);
  // Measured twice, 1.5 seconds apart; only the second sample is returned.
  await measureOnce();
  await new Promise((resolve) => setTimeout(resolve, 1_500));
  const sample = await measureOnce();

  // Read anew on every call. A sender without a limit gives undefined.
  const limits = () => videoSenders(camera.connection).map((sender) => sender.getParameters().encodings[0]?.maxBitrate);
  const uplink = availableUplinkKbps(await camera.getStats());
  const path = readRelayPath(await camera.getStats());
  // The entries of the list are worked out in order, so the limits are read only after the cap has
  // been applied.
  const capped = [await applyRelayCap(camera.connection, true), limits()];
  const restored = [await applyRelayCap(camera.connection, false), limits()];
  camera.destroy();
  return {
    sample,
    uplink,
    path,
    capped,
    restored,
    camera: sessions.camera.toItem('stopped'),
    viewer: sessions.viewer.toItem('stopped'),
  };
}

type Failure = Error & { code: string };

/** How a working connection ends that is told nonsense. */
export async function refuseAnswer(kind: Kind) {
  const { camera, connected } = connectPeers(kind, 'own');
  await connected;
  const failed = next<Failure>(camera, 'error');
  // Sent after the connection stands, so the error has to tell that there had been one.
  camera.signal({ type: 'answer', sdp: 'nonsense' });
  const error = await failed;
  return { code: error.code, wasConnected: (error as Partial<PeerError>).wasConnected };
}

/** The other device can be told of, but not reached. */
export async function findNoPath(kind: Kind) {
  const camera = createPeer(kind, { initiator: true });
  const viewer = new Peer();
  const failed = next<Failure>(camera, 'error');
  // Only the offer is passed on, and only the answer comes back. The candidates that the two find
  // are dropped, so signalling gives them no working path to each other.
  camera.on('signal', (signal: Signal) => signal.type === 'offer' && viewer.signal(signal));
  viewer.on('signal', (signal) => signal.type === 'answer' && camera.signal(signal));
  const candidate = 'candidate:1 1 udp 2113937151 198.51.100.1 40000 typ host'; // an address that is nobody's
  // Handed over before any answer has arrived, so the peer has to keep it until it knows the other
  // side.
  camera.signal({ type: 'candidate', candidate: { candidate, sdpMid: '0', sdpMLineIndex: 0 } });
  const error = await failed;
  viewer.destroy();
  return { code: error.code, wasConnected: (error as Partial<PeerError>).wasConnected };
}

/** What an owner relies on who replaces and drops peers. */
export async function ownership() {
  const offers: Signal[] = [];
  const { connected, ...both } = connectPeers('own', 'own');
  const { camera, viewer } = both as unknown as { camera: Peer; viewer: Peer };
  // A stranger to this connection: it begins too, and its signal serves below as an offer from
  // another peer.
  const other = new Peer({ initiator: true });
  camera.on('signal', (signal) => signal.type === 'offer' && offers.push(signal));
  const foreign = next<Signal>(other, 'signal');
  await connected;
  // The added stream needs another agreement, which gives a second offer to compare with the
  // first.
  camera.addStream(await navigator.mediaDevices.getUserMedia({ audio: true }));
  await next(viewer, 'stream');
  // Some devices give each of their offers another number.
  const renumbered = offers.map((offer) => ({
    ...offer,
    sdp: `${'sdp' in offer && offer.sdp}`.replace(/^o=\S+ \S+/m, 'o=- 1'),
  }));
  // The answers come in this order: the camera's offers from oldest to newest, the newest with
  // another session number, and the stranger's. The renumbering turns "o=- 4611 2 IN" into "o=- 1
  // 2 IN", so the version stays.
  const outdated = [...offers, renumbered.at(-1) as Signal, await foreign].map((signal) => viewer.isOutdatedBy(signal));
  other.destroy();

  const events: string[] = [];
  viewer.on('error', () => events.push('error'));
  viewer.on('close', () => events.push('close'));
  camera.on('close', () => events.push('close of a dropped one'));
  const closed = next(viewer, 'close');
  // With its listeners gone, the dropped peer must not report its own close; if it did, "close of
  // a dropped one" would be in the events.
  camera.removeAllListeners();
  camera.destroy();
  // A second call must change nothing, since an owner may drop the same peer twice.
  camera.destroy();
  await closed;
  let refused = '';
  try {
    viewer.send('too late');
  } catch (error) {
    refused = String(error);
  }
  // Both sides have ended, so nothing of this may do or say anything.
  viewer.signal({ type: 'answer', sdp: 'nonsense' });
  viewer.addStream(new MediaStream());
  // Gives late events time to be noted before the list is returned.
  await new Promise((resolve) => setTimeout(resolve, 50));
  return { outdated, events, refused };
}

export function refuseConfiguration() {
  try {
    return new Peer({ config: { iceServers: [{ urls: 'nonsense' }] } });
  } catch (error) {
    // The constructor itself has to throw. If it did not, the peer would be returned in place of
    // the code.
    return (error as PeerError).code;
  }
}

/** A film of one colour that is never quite the same, as else no frames would come. */
function filmColor(color: string): MediaStreamTrack {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  setInterval(() => {
    context.fillStyle = color;
    context.fillRect(0, 0, 320, 180);
    // Clears a small square somewhere in the top four rows, which changes the picture but leaves
    // its middle, where colorOf() looks, in full colour.
    context.clearRect(Math.random() * 320, 0, 4, 4);
  }, 50);
  return canvas.captureStream().getVideoTracks()[0] as MediaStreamTrack;
}

/** The strongest of red, green and blue in the video's next picture. */
async function colorOf(video: HTMLVideoElement): Promise<number> {
  await video.play();
  await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  // Moves the picture so that its point (160, 90), the middle of 320 by 180, falls on the canvas's
  // only pixel.
  context.drawImage(video, -160, -90);
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data;
  // Gives 0 for red, 1 for green and 2 for blue. Encoding shifts colours a little, so the
  // strongest is taken instead of an exact value.
  return [red, green, blue].indexOf(Math.max(red, green, blue));
}

/** A phone that switches its camera may leave the old video in its stream: what shows, and what is measured. */
export async function showTwoVideos() {
  const { viewer, connected } = connectPeers('own', 'own', {
    stream: new MediaStream([filmColor('#f00'), filmColor('#0f0')]),
  });
  const arrived = next<MediaStream>(viewer, 'stream');
  await connected;
  const stream = await arrived;
  const [shown, alone] = [document.createElement('video'), document.createElement('video')];
  const tile = new TileVideo(newTileState());
  tile.attach(shown);
  tile.show(stream);
  // Contains only the track that the tile names as its own. Equal numbers in the result mean that
  // the video shown is also the one measured.
  alone.srcObject = new MediaStream(stream.getVideoTracks().filter(({ id }) => id === tile.track));
  const colors = { shown: await colorOf(shown), measured: await colorOf(alone) };
  viewer.destroy();
  return colors;
}
