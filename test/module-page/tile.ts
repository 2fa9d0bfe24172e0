// Plays the app's side of a watched camera, with the window's own connection and voice capture.

import { io, type Socket } from 'socket.io-client';
import { Peer, type Signal } from '../../src/app/streaming/link/peer';
import { startTalkCapture } from '../../src/app/streaming/watching/relayTalkAudio';

const SIGNALS = ['offer', 'answer', 'candidate', 'renegotiate', 'transceiverRequest'];

interface Tile {
  socket: Socket;
  video: HTMLVideoElement;
  peer?: Peer;
  /** Those that nobody has waited for yet. */
  messages: Record<string, unknown>[];
}

const tiles: Tile[] = [];
const tileOf = (number: number) => tiles[number] as Tile;

/** Answers the tile's number. */
export function watch({ url, token, camera }: { url: string; token: string; camera: string }): number {
  const socket = io(url, { transports: ['websocket'], forceNew: true, auth: { token } });
  const video = document.createElement('video');
  const tile: Tile = { socket, video, messages: [] };
  socket.on('connect', () => socket.emit('register', { mode: 'parent', device: 'Tile', camera: { id: camera } }));
  socket.on('joined', ({ socket: to }) => {
    tile.peer?.destroy();
    const peer = new Peer();
    tile.peer = peer;
    peer.on('signal', (data) => socket.emit(data.type, { to, camera, data }));
    peer.on('data', (text) => tile.messages.push(JSON.parse(String(text))));
    peer.on('stream', (stream) => {
      video.srcObject = stream;
      void video.play();
    });
  });
  for (const name of SIGNALS) socket.on(name, ({ data }: { data: Signal }) => tile.peer?.signal(data));
  return tiles.push(tile) - 1;
}

export const isConnected = (number: number): boolean => tileOf(number).peer?.connected ?? false;
export const send = (number: number, message: object): void => tileOf(number).peer?.send(JSON.stringify(message));
export const leave = (number: number): void => void tileOf(number).socket.disconnect();

/** Waits for the camera's next message of this type; earlier ones are forgotten. */
export async function hear(number: number, type: string): Promise<Record<string, unknown>> {
  const { messages } = tileOf(number);
  for (;;) {
    const message = messages.shift();
    if (message?.type === type) return message;
    if (!message) await new Promise(requestAnimationFrame);
  }
}

/** How many pictures have come, and the colours at some places of the last one. */
export function look(number: number, places: [x: number, y: number][]) {
  const { video } = tileOf(number);
  const canvas = new OffscreenCanvas(video.videoWidth || 1, video.videoHeight || 1);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(video, 0, 0);
  return {
    size: [video.videoWidth, video.videoHeight],
    frames: video.getVideoPlaybackQuality().totalVideoFrames,
    colors: places.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)]),
  };
}

/** How loud the camera's sound is. */
export async function listen(number: number): Promise<number> {
  const report = await tileOf(number).peer?.getStats();
  const sound = [...(report?.values() ?? [])].find((item) => item.type === 'inbound-rtp' && item.kind === 'audio');
  return sound?.totalAudioEnergy ?? 0;
}

/** Sends a tone as the parent's voice. */
export async function talk(number: number, { frequency, seconds }: { frequency: number; seconds: number }) {
  const audio = new AudioContext();
  const microphone = audio.createMediaStreamDestination();
  const tone = new OscillatorNode(audio, { frequency });
  tone.connect(microphone);
  tone.start();
  const stop = await startTalkCapture({
    stream: microphone.stream,
    onFrame: (frame) => tileOf(number).peer?.send(frame),
  });
  await new Promise((resolve) => setTimeout(resolve, seconds * 1_000));
  stop();
  await audio.close();
}
