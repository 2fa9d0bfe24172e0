// Loaded with the first recording.
import { record } from '@rrweb/record';
import { replayMaskInput, replayMaskText } from './replayFilter';

const BLOCKED = [
  'video, audio, canvas, img, picture, svg image, iframe, object, embed',
  '.video-container, .video-connecting-splash, [data-replay-block]',
].join(', ');

export const replayRecorderOptions: NonNullable<Parameters<typeof record>[0]> = {
  blockSelector: BLOCKED,
  maskAllInputs: true,
  maskInputFn: replayMaskInput,
  maskTextSelector: '*',
  maskTextFn: replayMaskText,
  recordCanvas: false, // it would start a worker from a blob, which the policy forbids
  recordCrossOriginIframes: false,
  inlineImages: false,
  collectFonts: false,
  inlineStylesheet: true,
  slimDOMOptions: 'all',
  userTriggeredOnInput: false,
  sampling: { mousemove: false, mouseInteraction: true, scroll: 300, media: 1000, input: 'last' },
  checkoutEveryNms: 600_000,
};

/** Records what the page shows; the answer ends it. */
export function startRecorder(emit: (event: unknown) => void): () => void {
  const stop = record({ ...replayRecorderOptions, emit });
  if (!stop) throw new Error('The recorder did not start');
  return stop;
}
