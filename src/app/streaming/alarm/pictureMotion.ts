import { LINK_TIMING } from '../link/linkQuality';

/** How many samples tell whether a picture moves steadily: those of ten seconds. */
const SAMPLES = 5;
/** In the dark some cameras send one frame a second. */
const MIN_FRAMES = 5;
const STEADY_SAMPLES = 3;
/**
 * A phone whose camera another app, a call or the background has taken goes on with one black frame a second. Each
 * was measured with 10 to 150 bytes, and one of a dark room, which is full of noise, with 300 to thousands. Only a very
 * faint noise may get lost in H.264.
 */
const MOST_EMPTY_FRAMES = 3;
const EMPTY_FRAME_BYTES = 250;
/** After a page has hung, its newest frames may be old: the picture has stopped meanwhile. */
const OLD_MS = 5_000;

/** What a connection has brought since its beginning, as far as it is known. */
export interface Film {
  frames?: number;
  bytes?: number;
  /** How long ago the last of it came, by two clocks that may differ. */
  ageMs?: number;
  /** Whether the browser shows it. */
  isPlayed?: boolean;
}

/** Judges by the frames that a connection has brought, counted every two seconds, whether its picture moves. */
export class PictureMotion {
  /** What each connection had brought when it was last counted. */
  readonly #counted = new WeakMap<object, { frames: number; bytes: number; at: number }>();
  /** The new frames of each sample, the newest first. */
  #recent: number[] = [];
  /** The browser sets its two clocks at different times, between which that of the computer may have been corrected. */
  #leastAgeMs = Number.POSITIVE_INFINITY;

  count(connection: object, { frames = 0, bytes, ageMs, isPlayed = true }: Film): void {
    const at = performance.now();
    if (ageMs !== undefined) this.#leastAgeMs = Math.min(this.#leastAgeMs, ageMs);
    const isOld = ageMs !== undefined && ageMs - this.#leastAgeMs >= OLD_MS;
    const last = this.#counted.get(connection) ?? { frames: 0, bytes: 0, at: at - LINK_TIMING.sampleIntervalMs };
    this.#counted.set(connection, { frames, bytes: bytes ?? 0, at });
    const newFrames = Math.max(0, frames - last.frames);
    const samples = Math.max(1, (at - last.at) / LINK_TIMING.sampleIntervalMs); // a busy page counts late
    const areFew = newFrames <= MOST_EMPTY_FRAMES * samples;
    const areEmpty = bytes !== undefined && bytes - last.bytes < newFrames * EMPTY_FRAME_BYTES;
    const isMoving = isPlayed && !isOld && !(areFew && areEmpty);
    this.#recent = [isMoving ? newFrames : 0, ...this.#recent.slice(0, SAMPLES - 1)];
  }

  /** The newest frames were no new pictures. */
  forget(): void {
    this.#recent = [];
  }

  get isMoving(): boolean {
    return Boolean(this.#recent[0]);
  }

  /** For a few seconds no frame has come. */
  get isStill(): boolean {
    return !this.#recent[0] && !this.#recent[1];
  }

  /** As against a frame now and then. */
  get isFluent(): boolean {
    return this.isMoving && this.#recent.reduce((sum, frames) => sum + frames, 0) >= MIN_FRAMES;
  }

  /** As against a picture that comes for a moment and goes again, too. */
  get isSteady(): boolean {
    return this.isFluent && this.#recent.filter((frames) => frames > 0).length >= STEADY_SAMPLES;
  }
}
