/** How often the frames are counted. */
const SAMPLE_MS = 2_000;
/** How many samples tell whether a picture moves steadily: those of ten seconds. */
const SAMPLES = 5;
/** In the dark some cameras send one frame a second. */
const MIN_FRAMES = 5;
const STEADY_SAMPLES = 3;
/**
 * A phone whose camera another app, a call or the background has taken goes on with one black frame a second. It has
 * nothing in it, while one of a dark room is full of noise.
 */
const MOST_EMPTY_FRAMES = 3;
const EMPTY_FRAME_BYTES = 500;

/** Judges by the frames that a connection has brought, counted every two seconds, whether its picture moves. */
export class PictureMotion {
  #frames = 0;
  #bytes = 0;
  #countedAt = 0;
  /** The new frames of each sample, the newest first. */
  #recent: number[] = [];

  /** Takes the numbers since the connection began, or none while there is none. Without bytes every frame counts. */
  count(frames: number, bytes?: number): void {
    const now = performance.now();
    const samples = Math.max(1, (now - this.#countedAt) / SAMPLE_MS); // a busy page counts late
    const newFrames = Math.max(0, frames - this.#frames);
    const areFew = newFrames <= MOST_EMPTY_FRAMES * samples;
    const areEmpty = bytes !== undefined && bytes - this.#bytes < newFrames * EMPTY_FRAME_BYTES;
    this.#recent = [areFew && areEmpty ? 0 : newFrames, ...this.#recent.slice(0, SAMPLES - 1)];
    [this.#frames, this.#bytes, this.#countedAt] = [frames, bytes ?? 0, now];
  }

  /** Another connection counts from its own beginning. */
  restart(): void {
    [this.#frames, this.#bytes, this.#countedAt] = [0, 0, performance.now()];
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
