import { startTalkCapture, type TalkFrame } from '../../src/app/streaming/watching/relayTalkAudio';

const FRAMES = 100;

/** Captures two seconds of talk. */
export async function capture() {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const frames: TalkFrame[] = [];
  let talking = false;
  const stop = await startTalkCapture({ stream, onFrame: (frame) => frames.push(frame), isOn: () => talking });
  await new Promise((resolve) => setTimeout(resolve, 200));
  const unwanted = frames.length;

  talking = true;
  const start = performance.now();
  while (frames.length < FRAMES) await new Promise(requestAnimationFrame);
  const seconds = (performance.now() - start) / 1_000;
  stop();
  stop();
  const atStop = frames.length;
  await new Promise((resolve) => setTimeout(resolve, 200));
  return {
    unwanted,
    seconds,
    late: frames.length - atStop,
    lengths: [...new Set(frames.map((frame) => frame.length))],
    /** Silence has one code alone. */
    codes: new Set(frames.flatMap((frame) => [...frame])).size,
    microphone: stream.getAudioTracks().map((track) => track.readyState),
  };
}

/** Starts with a page in place of the module. */
export async function fail() {
  const context = new AudioContext();
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const started = startTalkCapture({ stream, onFrame() {}, createContext: () => context, moduleUrl: location.href });
  const failed = await started.then(
    () => false,
    () => true,
  );
  while (context.state !== 'closed') await new Promise(requestAnimationFrame);
  return failed;
}
