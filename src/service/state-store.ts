import { readFileSync } from 'node:fs';
import { isPlainObject } from '../shared/plain-object';
import { unreadableName, writeFileAtomically } from './atomic-file';

type Entries = Record<string, unknown>;

/** A copy with the entry set, or without it for no value. */
function withEntry(entries: Entries, key: string, value: unknown): Entries {
  const { [key]: _, ...others } = entries;
  return value === undefined || value === null ? others : { ...entries, [key]: value };
}

/** One JSON object in one file, for values that are not secret. It is the only writer of its file while it lives. */
export class StateStore {
  readonly file: string;
  #data: Entries = {};
  /** Why the file can't be read now, for example because another program holds it. */
  #obstacle: unknown;
  #isDamaged = false;

  constructor(file: string) {
    this.file = file;
    this.#read();
  }

  /** Whether all that was ever stored is known. */
  get isComplete(): boolean {
    this.#readLate();
    return !this.#obstacle && !this.#isDamaged;
  }

  get<Value>(key: string, fallback: Value): Value;
  get<Value = unknown>(key: string): Value | undefined;
  get(key: string, fallback?: unknown): unknown {
    this.#readLate();
    return Object.hasOwn(this.#data, key) ? this.#data[key] : fallback;
  }

  /** No value removes the key. A failed write reaches the caller; the value then holds until the program ends. */
  set(key: string, value: unknown): void {
    this.#readLate();
    this.#data = withEntry(this.#data, key, value);
    if (this.#obstacle) throw this.#obstacle; // the file keeps what it has
    // Somebody may still want to mend what could not be parsed.
    const keepAs = this.#isDamaged ? unreadableName(this.file) : undefined;
    writeFileAtomically(this.file, JSON.stringify(this.#data, null, 2), { keepAs });
    this.#isDamaged = false;
  }

  /** The value at `id` in the map under `key`. */
  entry<Value = unknown>(key: string, id: string): Value | undefined {
    const map = this.#map(key);
    return Object.hasOwn(map, id) ? (map[id] as Value) : undefined;
  }

  setEntry(key: string, id: string, value: unknown): void {
    this.set(key, withEntry(this.#map(key), id, value));
  }

  #map(key: string): Entries {
    const map = this.get(key);
    return isPlainObject(map) ? map : {};
  }

  #readLate(): void {
    if (this.#obstacle) this.#read();
  }

  #read(): void {
    this.#obstacle = undefined;
    let text: string;
    try {
      text = readFileSync(this.file, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') this.#obstacle = error;
      return;
    }
    try {
      const stored: unknown = JSON.parse(text);
      if (isPlainObject(stored)) this.#data = { ...stored, ...this.#data }; // what was set meanwhile is newer
    } catch {
      this.#isDamaged = true;
    }
  }
}
