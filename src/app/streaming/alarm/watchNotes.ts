// What the parent watches or is woken for, noted where the window's next page finds it when this one crashes: the
// parent sleeps on.
import type { CameraKind } from '../link/streamSession';

const STORAGE_KEY = 'watched_cameras';

export interface LostCamera {
  readonly id: string;
  readonly name: string;
  readonly cameraKind: CameraKind;
}

export class WatchNotes {
  readonly #storage: () => Pick<Storage, 'getItem' | 'setItem'>;
  readonly #watched = new Map<string, LostCamera>();
  /** What the alarm has sounded for, with its token, until the parent has acted. */
  readonly #alarms = new Map<string, { token: number; camera: LostCamera }>();

  constructor(storage: () => Pick<Storage, 'getItem' | 'setItem'> = () => globalThis.sessionStorage) {
    this.#storage = storage;
  }

  /** For a camera that has shown video. */
  keep({ id, name, cameraKind }: LostCamera): void {
    this.#watched.set(id, { id, name, cameraKind });
    this.#write();
  }

  /** The camera is no longer watched. */
  drop(id: string): void {
    if (this.#watched.delete(id)) this.#write();
  }

  ring(token: number, camera: LostCamera): void {
    this.#alarms.set(camera.id, { token, camera });
    this.#write();
  }

  answer(token: number | undefined): void {
    const answered = [...this.#alarms].find(([, alarm]) => alarm.token === token);
    if (answered && this.#alarms.delete(answered[0])) this.#write();
  }

  answerAll(): void {
    this.#alarms.clear();
    this.#write();
  }

  /** What a crashed page has left behind. It stays until this page writes its own, as this one may crash, too. */
  read(): LostCamera[] {
    try {
      return JSON.parse(this.#storage().getItem(STORAGE_KEY) ?? '[]');
    } catch {
      return [];
    }
  }

  #write(): void {
    const alarms = [...this.#alarms].map(([id, { camera }]) => [id, camera] as const);
    const cameras = new Map([...alarms, ...this.#watched]);
    try {
      this.#storage().setItem(STORAGE_KEY, JSON.stringify([...cameras.values()]));
    } catch {
      // without a storage only a crash goes unnoticed
    }
  }
}

export const watchNotes = new WatchNotes();
