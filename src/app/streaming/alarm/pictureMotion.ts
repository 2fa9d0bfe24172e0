/** How many samples tell whether a picture moves steadily: those of ten seconds. */
const SAMPLES = 5;
/** In the dark some cameras send one frame a second. */
const MIN_FRAMES = 5;
const STEADY_SAMPLES = 3;

/** Judges by the frames that a connection has brought, counted every two seconds, whether its picture moves. */
export class PictureMotion {
  #frames = 0;
  /** The new frames of each sample, the newest first. */
  #recent: number[] = [];

  /** Takes the number of frames since the connection began, or none while there is no connection. */
  count(frames: number): void {
    this.#recent = [Math.max(0, frames - this.#frames), ...this.#recent.slice(0, SAMPLES - 1)];
    this.#frames = frames;
  }

  /** Another connection counts from its own beginning. */
  restart(): void {
    this.#frames = 0;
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
