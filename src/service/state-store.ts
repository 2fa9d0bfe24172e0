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
  #unreadable = false;

  constructor(file: string) {
    this.file = file;
    try {
      const data: unknown = JSON.parse(readFileSync(file, 'utf8'));
      if (isPlainObject(data)) this.#data = data;
    } catch (error) {
      this.#unreadable = (error as NodeJS.ErrnoException).code !== 'ENOENT';
    }
  }

  get<Value>(key: string, fallback: Value): Value;
  get<Value = unknown>(key: string): Value | undefined;
  get(key: string, fallback?: unknown): unknown {
    return Object.hasOwn(this.#data, key) ? this.#data[key] : fallback;
  }

  /** No value removes the key. A failed write reaches the caller; the value then holds until the program ends. */
  set(key: string, value: unknown): void {
    this.#data = withEntry(this.#data, key, value);
    // Somebody may still want to mend what could not be read.
    const keepAs = this.#unreadable ? unreadableName(this.file) : undefined;
    writeFileAtomically(this.file, JSON.stringify(this.#data, null, 2), { keepAs });
    this.#unreadable = false;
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
}
