// What a simulated camera can do to its picture, beyond freezing it.
import type { Page } from 'playwright-core';
import type SimplePeer from 'simple-peer';
import type { Socket } from 'socket.io-client';
import { readObjects } from '../../../test/support/live-objects';
import type { Stage } from '../stage';

export type Scene = 'still' | 'black' | 'noise' | 'dark';

/** From now on the camera films this, at its usual rate. */
export const paint = (film: Page, scene: Scene): Promise<void> =>
  film.evaluate((kind) => {
    const { prototype } = CanvasRenderingContext2D;
    // The camera draws a picture with its last text.
    prototype.fillText = function (this: CanvasRenderingContext2D) {
      const { width, height } = this.canvas;
      if (kind === 'still') return;
      if (kind === 'black') {
        this.fillStyle = '#000';
        this.fillRect(0, 0, width, height);
        return;
      }
      const picture = this.createImageData(width, height);
      const [base, spread] = kind === 'dark' ? [6, 5] : [20, 60];
      for (let index = 0; index < picture.data.length; index += 4) {
        const grey = base + Math.random() * spread;
        picture.data.set([grey, grey, grey, 255], index);
      }
      this.putImageData(picture, 0, 0);
    };
  }, scene);

/** Another app has taken an iPhone's camera, which goes on with one black frame a second. */
export async function takeCamera({ films, cameras }: Stage): Promise<void> {
  await paint(films.Nursery, 'black');
  await cameras.Nursery.setRate(1);
}

/** The phone has switched its camera, and leaves the former video in the stream beside the new one. */
export const addVideo = (film: Page, framesPerSecond: number): Promise<void> =>
  film
    .evaluate((rate) => {
      const canvas = document.createElement('canvas');
      const context = canvas.getContext('2d') as CanvasRenderingContext2D;
      const draw = () => {
        context.fillStyle = `hsl(${Date.now() % 360} 50% 50%)`;
        context.fillRect(0, 0, canvas.width, canvas.height);
      };
      draw();
      if (rate) setInterval(draw, 1_000 / rate);
      Object.assign(globalThis, { addedVideo: canvas.captureStream().getVideoTracks()[0] });
    }, framesPerSecond)
    .then(() =>
      readObjects(film, 'SimplePeer', (all: (SimplePeer.Instance & { streams: MediaStream[] })[]) => {
        const { addedVideo } = globalThis as unknown as { addedVideo: MediaStreamTrack };
        for (const peer of all) if (peer.connected) peer.addTrack(addedVideo, peer.streams[0] as MediaStream);
      }),
    );

/** The camera alone closes its connections, and stays in its room. */
export const hangUp = (film: Page): Promise<void> =>
  readObjects(film, 'RTCPeerConnection', (all: RTCPeerConnection[]) => {
    for (const peer of all) peer.close();
  });

/** The camera loses its signaling for good, and its connections stay. */
export const loseSignaling = (film: Page): Promise<void> =>
  readObjects(film, 'io.Socket', (all: Socket[]) => {
    for (const socket of all) socket.off('disconnect').disconnect();
  });

/** The connections stay, with their sound. */
export const sendNoVideo = (film: Page): Promise<void> =>
  readObjects(film, 'RTCPeerConnection', (all: RTCPeerConnection[]) => {
    for (const sender of all.flatMap((peer) => peer.getSenders())) {
      if (sender.track?.kind === 'video') void sender.replaceTrack(null);
    }
  });

export const endVideo = (film: Page): Promise<void> =>
  readObjects(film, 'RTCPeerConnection', (all: RTCPeerConnection[]) => {
    for (const { track } of all.flatMap((peer) => peer.getSenders())) if (track?.kind === 'video') track.stop();
  });

/** Lets later connections send their frames through a place where `garble` can spoil them. */
export const makeGarbler = (film: Page): Promise<void> =>
  film.evaluate(() => {
    const script = `let isSpoiling = false;
      onmessage = () => { isSpoiling = true; };
      onrtctransform = ({ transformer: { readable, writable } }) => {
        const transform = (frame, output) => {
          if (isSpoiling) frame.data = crypto.getRandomValues(new Uint8Array(500)).buffer;
          output.enqueue(frame);
        };
        readable.pipeThrough(new TransformStream({ transform })).pipeTo(writable);
      };`;
    const garbler = new Worker(URL.createObjectURL(new Blob([script])));
    const { prototype } = RTCPeerConnection;
    const { addTrack } = prototype;
    prototype.addTrack = function (this: RTCPeerConnection, track, ...streams) {
      const sender = addTrack.call(this, track, ...streams);
      if (track.kind === 'video') sender.transform = new RTCRtpScriptTransform(garbler);
      return sender;
    };
    Object.assign(globalThis, { garbler });
  });

/** Every frame arrives, and none can be decoded. */
export const garble = (film: Page): Promise<void> =>
  film.evaluate(() => (globalThis as unknown as { garbler: Worker }).garbler.postMessage(''));

/** Also for later connections. */
export const neverSendVideo = (film: Page): Promise<void> =>
  film.evaluate(() => {
    const { prototype } = RTCPeerConnection;
    const { addTrack } = prototype;
    prototype.addTrack = function (this: RTCPeerConnection, track, ...streams) {
      const sender = addTrack.call(this, track, ...streams);
      if (track.kind === 'video') void sender.replaceTrack(null);
      return sender;
    };
  });

/** As a phone does on a weak Wi-Fi: `divisor` makes the picture smaller and coarser. */
export const coarsen = (film: Page, divisor: number): Promise<void> =>
  film
    .evaluate((by) => Object.assign(globalThis, { divisor: by }), divisor)
    .then(() =>
      readObjects(film, 'RTCPeerConnection', (all: RTCPeerConnection[]) => {
        const { divisor: by } = globalThis as unknown as { divisor: number };
        for (const sender of all.flatMap((peer) => peer.getSenders())) {
          if (sender.track?.kind !== 'video') continue;
          const settings = sender.getParameters();
          for (const encoding of settings.encodings) {
            Object.assign(encoding, { scaleResolutionDownBy: by, maxBitrate: 400_000 / by });
          }
          void sender.setParameters(settings);
        }
      }),
    );
