// Functions whose source text runs in the window: they use nothing from outside themselves.

import type { io as connect } from 'socket.io-client';

/** Comes from the client's own file. */
declare const io: typeof connect;

/** Watches a camera on the Monitor page, and answers the milliseconds from the click to the first frame. */
export async function watchOnce(camera: string): Promise<number> {
  const find = async <E extends HTMLElement>(selector: string): Promise<E> => {
    for (;;) {
      const found = document.querySelector<E>(selector);
      if (found) return found;
      await new Promise(requestAnimationFrame);
    }
  };
  (await find(`.camera-choice input[value="${camera}"]:not(:checked)`)).click();
  const button = await find('.watch-cameras:not(.disabled):not([disabled])');
  const start = performance.now();
  button.click();
  const video = await find<HTMLVideoElement>('.camera-tile video');
  await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  return performance.now() - start;
}

/** Settles when the page offers its cameras again. */
export async function stopWatching(): Promise<void> {
  document.querySelector<HTMLElement>('.tile-stop')?.click();
  while (!document.querySelector('.watch-cameras')) await new Promise(requestAnimationFrame);
}

/** Joins two connections in this page, and answers the milliseconds to the first frame. */
export async function connectBarePair(): Promise<number> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  const drawing = setInterval(() => context.fillRect(Math.random() * 600, Math.random() * 300, 9, 9), 1_000 / 15);
  const audio = new AudioContext({ sinkId: { type: 'none' } } as AudioContextOptions);
  const microphone = audio.createMediaStreamDestination();
  const stream = new MediaStream([...canvas.captureStream().getTracks(), ...microphone.stream.getTracks()]);
  await new Promise((resolve) => setTimeout(resolve, 200)); // a camera films before somebody watches

  const start = performance.now();
  const video = Object.assign(document.createElement('video'), { muted: true, autoplay: true });
  const [camera, viewer] = [new RTCPeerConnection(), new RTCPeerConnection()];
  camera.onicecandidate = ({ candidate }) => void viewer.addIceCandidate(candidate ?? undefined);
  viewer.onicecandidate = ({ candidate }) => void camera.addIceCandidate(candidate ?? undefined);
  viewer.ontrack = ({ streams }) => {
    video.srcObject = streams[0] ?? null;
  };
  const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  for (const track of stream.getTracks()) camera.addTrack(track, stream);
  await camera.setLocalDescription();
  await viewer.setRemoteDescription(camera.localDescription as RTCSessionDescription);
  await viewer.setLocalDescription();
  await camera.setRemoteDescription(viewer.localDescription as RTCSessionDescription);
  await shown;
  const time = performance.now() - start;

  for (const connection of [camera, viewer]) connection.close();
  for (const track of stream.getTracks()) track.stop();
  clearInterval(drawing);
  video.srcObject = null;
  await audio.close();
  return time;
}

export interface BareVideoOptions {
  url: string;
  token: string;
  videos: { camera: string; x: number; y: number; width: number; height: number }[];
}

/** Plays cameras in video elements at these places, and does nothing else. */
export async function playBareVideos({ url, token, videos }: BareVideoOptions): Promise<void> {
  async function play({ camera, x, y, width, height }: BareVideoOptions['videos'][number]) {
    const video = Object.assign(document.createElement('video'), { autoplay: true, width, height });
    Object.assign(video.style, { position: 'absolute', left: `${x}px`, top: `${y}px` });
    document.body.append(video);
    const socket = io(url, { transports: ['websocket'], forceNew: true, auth: { token } });
    const viewer = new RTCPeerConnection();
    let to = '';
    let lastStep: Promise<unknown> = Promise.resolve();
    const next = (step: () => Promise<unknown>) => {
      lastStep = lastStep.then(step);
    };
    const send = (type: string, data: object) => socket.emit(type, { to, camera, data: { type, ...data } });
    viewer.onicecandidate = ({ candidate }) => candidate && send('candidate', { candidate: candidate.toJSON() });
    viewer.ontrack = ({ streams }) => {
      video.srcObject = streams[0] ?? null;
    };
    socket.on('connect', () => socket.emit('register', { mode: 'parent', device: 'Bench', camera: { id: camera } }));
    socket.on('candidate', ({ data }) => next(() => viewer.addIceCandidate(data.candidate)));
    socket.on('offer', ({ from, data }) =>
      next(async () => {
        to = from;
        await viewer.setRemoteDescription(data);
        await viewer.setLocalDescription();
        send('answer', { sdp: viewer.localDescription?.sdp });
      }),
    );
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  }
  await Promise.all(videos.map(play));
}
