import type { Timer } from '../../util/timers';

/** The other side knows a new track only once its first packets have come. */
const FIRST_PACKETS_MS = 1_000;
const RETRY_MS = 200;

/** Lets a connection send the parent's sound only while the parent talks: a silent night is 100 MB for each camera. */
export class VoiceSwitch {
  readonly #connection: Pick<RTCPeerConnection, 'getSenders'>;
  readonly #isTalking: () => boolean;
  #isNew = false;
  #isChanging = false;
  #ended = false;
  #timer: Timer | undefined;

  constructor(connection: Pick<RTCPeerConnection, 'getSenders'>, isTalking: () => boolean) {
    this.#connection = connection;
    this.#isTalking = isTalking;
  }

  /** The connection, or its microphone, has just come. */
  restart(): void {
    this.#isNew = true;
    void this.update(); // a microphone that takes the place of another finds the sound switched off
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#isNew = false;
      void this.update();
    }, FIRST_PACKETS_MS);
  }

  /** The parent begins or ends to talk. An overlapping change would fail, so the running one looks again at its end. */
  async update(): Promise<void> {
    if (this.#isChanging) return;
    this.#isChanging = true;
    let isDone = false;
    while (!isDone && !this.#ended) {
      try {
        isDone = !(await this.#change());
      } catch (error) {
        console.debug('The sound could not be switched yet:', error);
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      }
    }
    this.#isChanging = false;
  }

  stop(): void {
    this.#ended = true;
    clearTimeout(this.#timer);
  }

  /** Answers whether there was anything to change. */
  async #change(): Promise<boolean> {
    const active = this.#isNew || this.#isTalking();
    for (const sender of this.#connection.getSenders()) {
      if (sender.track?.kind !== 'audio') continue;
      const parameters = sender.getParameters();
      if (parameters.encodings.length === 0) this.restart(); // the other side has not agreed yet
      if (parameters.encodings.every((encoding) => encoding.active === active)) continue;
      for (const encoding of parameters.encodings) encoding.active = active;
      await sender.setParameters(parameters);
      return true;
    }
    return false;
  }
}
