// What the parent watches, noted where the window's next page finds it when this one crashes: the parent sleeps on.
import { f7ready } from 'framework7-vue';
import type { LostCamera } from './cameraLosses';

const STORAGE_KEY = 'watched_cameras';

export class WatchNotes {
  readonly #storage: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  readonly #watched = new Map<string, LostCamera>();

  constructor(storage: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> = () => globalThis.sessionStorage) {
    this.#storage = storage;
  }

  /** For a camera that has shown video. */
  keep({ id, name, cameraKind }: LostCamera): void {
    this.#watched.set(id, { id, name, cameraKind });
    this.#write();
  }

  /** Every regular end removes the note. */
  drop(id: string): void {
    if (this.#watched.delete(id)) this.#write();
  }

  /** What a crashed page has left behind, once. */
  take(): LostCamera[] {
    try {
      const cameras: LostCamera[] = JSON.parse(this.#storage().getItem(STORAGE_KEY) ?? '[]');
      this.#storage().removeItem(STORAGE_KEY);
      return cameras;
    } catch {
      return [];
    }
  }

  #write(): void {
    try {
      this.#storage().setItem(STORAGE_KEY, JSON.stringify([...this.#watched.values()]));
    } catch {
      // without a storage only a crash goes unnoticed
    }
  }
}

export const watchNotes = new WatchNotes();

/** Sounds the alarm for what the parent watched when the window's last page crashed. */
export async function wakeAfterCrash(): Promise<void> {
  const cameras = watchNotes.take();
  if (cameras.length === 0) return;
  const { CameraLosses } = await import('./cameraLosses'); // the other starts do without it
  f7ready(() => new CameraLosses().crashed(cameras));
}
