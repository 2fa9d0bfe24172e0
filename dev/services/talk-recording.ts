// What a camera's speaker was given to play: frames of 20 ms in G.711 mu-law, 8 kHz.

import { writeFile } from 'node:fs/promises';

const SAMPLE_RATE = 8_000;

export interface TalkFrame {
  /** When it came, in milliseconds. */
  at: number;
  bytes: Uint8Array;
}

function decodeMuLaw(code: number): number {
  const bits = ~code;
  const magnitude = ((((bits & 0x0f) << 3) + 0x84) << ((bits >> 4) & 0x07)) - 0x84;
  return bits & 0x80 ? -magnitude : magnitude;
}

/** One time that a viewer talked. */
export class TalkRecording {
  readonly viewer: string;
  readonly frames: TalkFrame[] = [];
  /** Whether the viewer may still talk. */
  open = true;

  constructor(viewer: string) {
    this.viewer = viewer;
  }

  /** All sound so far, as samples of 16 bits. */
  get samples(): Int16Array {
    return Int16Array.from(
      this.frames.flatMap(({ bytes }) => [...bytes]),
      decodeMuLaw,
    );
  }

  async saveWav(path: string): Promise<void> {
    const sound = Buffer.from(this.samples.buffer);
    const header = Buffer.alloc(44);
    header.write('RIFF', 0);
    header.writeUInt32LE(36 + sound.length, 4);
    header.write('WAVEfmt ', 8);
    header.writeUInt32LE(16, 16); // length of the format, which follows
    header.writeUInt16LE(1, 20); // PCM
    header.writeUInt16LE(1, 22); // one channel
    header.writeUInt32LE(SAMPLE_RATE, 24);
    header.writeUInt32LE(SAMPLE_RATE * 2, 28);
    header.writeUInt16LE(2, 32);
    header.writeUInt16LE(16, 34);
    header.write('data', 36);
    header.writeUInt32LE(sound.length, 40);
    await writeFile(path, Buffer.concat([header, sound]));
  }
}
