// Runs on the audio thread, where it hands the microphone's samples to the window.

// The compiler has no types for the audio thread.
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, type: typeof AudioWorkletProcessor): void;

class TalkCaptureProcessor extends AudioWorkletProcessor {
  process([input]: Float32Array[][]): boolean {
    const samples = input?.[0];
    if (samples?.length) this.port.postMessage(samples); // posting copies them
    return true;
  }
}
registerProcessor('dormelo-talk-capture', TalkCaptureProcessor);
