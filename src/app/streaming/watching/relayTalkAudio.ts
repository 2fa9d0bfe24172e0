// Turns the microphone into the sound frames that a relay service plays on a camera's speaker: G.711 mu-law at 8 kHz.
import { PCMU_FRAME_SAMPLES } from './relayControls';
// '?worker&url' compiles the module and gives its address; '?url' would ship the TypeScript as it is.
import talkCaptureWorklet from './talkCaptureWorklet.ts?worker&url';

const TALK_SAMPLE_RATE = 8_000;
/** The worklet, which cannot import anything, registers itself under the same name. */
const TALK_CAPTURE_PROCESSOR = 'dormelo-talk-capture';

export type TalkFrame = Uint8Array<ArrayBuffer>;

export function encodeMuLaw(sample: number): number {
  const linear = Math.min(32_767, Math.max(-32_768, Math.round(sample * 32_767))) || 0;
  const sign = linear < 0 ? 0x80 : 0;
  const biased = Math.min(32_635, Math.abs(linear)) + 0x84;
  const exponent = 24 - Math.clz32(biased); // of the highest bit: 14 gives 7, 7 gives 0
  const mantissa = (biased >> (exponent + 3)) & 0x0f;
  return ~(sign | (exponent << 4) | mantissa) & 0xff;
}

/** Cuts samples into frames; the rest waits for the next samples. */
export class FrameChunker {
  readonly #onFrame: (frame: TalkFrame) => void;
  readonly #buffer = new Float32Array(PCMU_FRAME_SAMPLES);
  #filled = 0;

  constructor(onFrame: (frame: TalkFrame) => void) {
    this.#onFrame = onFrame;
  }

  push(samples: Iterable<number>): void {
    for (const sample of samples) {
      this.#buffer[this.#filled] = sample;
      this.#filled += 1;
      if (this.#filled < PCMU_FRAME_SAMPLES) continue;
      this.#filled = 0;
      this.#onFrame(Uint8Array.from(this.#buffer, encodeMuLaw));
    }
  }
}

interface TalkCaptureOptions {
  stream: MediaStream;
  onFrame: (frame: TalkFrame) => void;
  /** Whether sound is wanted now; the capture itself goes on. */
  isOn?: () => boolean;
  createContext?: () => AudioContext;
  moduleUrl?: string;
}

/** Resolves to a function that ends the capture; the microphone stays the caller's. */
export async function startTalkCapture({
  stream,
  onFrame,
  isOn = () => true,
  createContext = () => new AudioContext({ sampleRate: TALK_SAMPLE_RATE }),
  moduleUrl = talkCaptureWorklet,
}: TalkCaptureOptions): Promise<() => void> {
  const context = createContext();
  const close = () => void context.close().catch(() => {}); // it may be closed already
  try {
    await context.audioWorklet.addModule(moduleUrl);
    const source = context.createMediaStreamSource(stream);
    const worklet = new AudioWorkletNode(context, TALK_CAPTURE_PROCESSOR, {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      outputChannelCount: [1],
    });
    const silence = new GainNode(context, { gain: 0 });
    source.connect(worklet).connect(silence).connect(context.destination);

    const chunker = new FrameChunker(onFrame);
    worklet.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
      if (isOn()) chunker.push(data);
    };
    return () => {
      worklet.port.onmessage = null;
      worklet.port.close();
      for (const node of [source, worklet, silence]) node.disconnect();
      close();
    };
  } catch (error) {
    close();
    throw error;
  }
}
