// Plays a phone that watches a camera.

import SimplePeer from 'simple-peer/simplepeer.min.js';
import { io } from 'socket.io-client';

interface Viewer {
  /** The types of the camera's messages, 'picture' for each connection's first, and 'closed', in their order. */
  events: string[];
  /** The last message of each type. */
  messages: Record<string, object>;
  peer?: SimplePeer.Instance;
  /** Passes on the signals that were held back, and all that come. */
  openDirectPath(): void;
  leave(): void;
}

interface ViewerOptions {
  url: string;
  token: string;
  camera: string;
  /** How to reach the relay. It is the only way at first. */
  relay?: RTCIceServer;
}

const viewers: Viewer[] = [];
const viewerOf = (number: number) => viewers[number] as Viewer;

const isDirect = (signal: object) => / typ (?!relay)/.test(JSON.stringify(signal)) && !('sdp' in signal);
/** The description may already hold some of the addresses, which all come on their own, too. */
const withoutAddresses = <Signal extends object>(signal: Signal): Signal =>
  'sdp' in signal ? { ...signal, sdp: String(signal.sdp).replace(/^a=candidate.*\r\n/gm, '') } : signal;

/** Answers the viewer's number. */
export function watch({ url, token, camera, relay }: ViewerOptions): number {
  let held: (() => void)[] | undefined = relay && [];
  const viewer: Viewer = {
    events: [],
    messages: {},
    openDirectPath() {
      const waiting = held ?? [];
      held = undefined;
      for (const pass of waiting) pass();
    },
    leave() {
      socket.disconnect();
      viewer.peer?.destroy();
    },
  };
  const { events, messages } = viewer;
  const socket = io(url, { transports: ['websocket'], forceNew: true, auth: { token } });
  const pass = <Signal extends object>(signal: Signal, to: (signal: Signal) => void) => {
    if (!held) to(signal);
    else if (isDirect(signal)) held.push(() => to(signal));
    else to(withoutAddresses(signal));
  };

  socket.on('connect', () => socket.emit('register', { mode: 'parent', device: 'Phone', camera: { id: camera } }));
  socket.on('joined', ({ socket: to, mode }: { socket: string; mode: string }) => {
    if (mode !== 'baby') return;
    viewer.peer?.destroy();
    const peer = new SimplePeer({ config: { iceServers: relay ? [relay] : [] } });
    viewer.peer = peer;
    peer.on('signal', (signal: { type: string }) =>
      pass(signal, (data) => socket.emit(data.type, { to, camera, data })),
    );
    peer.on('data', (data: Uint8Array) => {
      const message = JSON.parse(new TextDecoder().decode(data));
      events.push(message.type);
      messages[message.type] = message;
    });
    peer.on('stream', async (stream: MediaStream) => {
      const video = Object.assign(document.createElement('video'), { muted: true, srcObject: stream });
      await video.play();
      await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
      events.push('picture');
    });
    peer.on('close', () => events.push('closed'));
    peer.on('error', () => {});
  });
  socket.on('left', ({ camera: stopped }: { camera?: string }) => stopped && viewer.peer?.destroy());
  for (const type of ['offer', 'answer', 'candidate']) {
    socket.on(type, ({ data }) => pass(data, (signal) => viewer.peer?.signal(signal)));
  }
  return viewers.push(viewer) - 1;
}

/** What has happened since the last call. */
export const events = (number: number): string[] => viewerOf(number).events.splice(0);
export const lastMessage = (number: number, type: string): object | undefined => viewerOf(number).messages[type];
export const send = (number: number, message: object): void => viewerOf(number).peer?.send(JSON.stringify(message));
export const openDirectPath = (number: number): void => viewerOf(number).openDirectPath();
export const leave = (number: number): void => viewerOf(number).leave();

/** Adds the microphone, as at the first press of the talk button. */
export async function talk(number: number): Promise<void> {
  viewerOf(number).peer?.addStream(await navigator.mediaDevices.getUserMedia({ audio: true }));
}
