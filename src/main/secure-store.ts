import { readFileSync, renameSync } from 'node:fs';
import { unreadableName, writeFileAtomically } from '../service/atomic-file';
import type { CodedError } from '../shared/coded-error';
import { isPlainObject } from '../shared/plain-object';

/** The shell's encryption with a key that the system keeps for the signed-in user. */
export interface StringCrypto {
  isEncryptionAvailable(): boolean;
  encryptString(text: string): Buffer;
  decryptString(bytes: Buffer): string;
}

const failure = (code: string, message: string): CodedError => Object.assign(new Error(message), { code });

/** The window's tokens, each encrypted, in one file that every operation reads afresh. */
export class SecureStore {
  readonly file: string;
  readonly #crypto: StringCrypto;

  constructor(file: string, crypto: StringCrypto) {
    this.file = file;
    this.#crypto = crypto;
  }

  get(key: string): string {
    this.#requireEncryption();
    const item = this.#read()[key];
    if (item === undefined) throw failure('not-found', 'Item with given key does not exist');
    return this.#crypto.decryptString(Buffer.from(item, 'base64'));
  }

  set(key: string, value: unknown): void {
    this.#requireEncryption();
    const items = this.#read();
    items[key] = this.#crypto.encryptString(String(value)).toString('base64');
    this.#write(items);
  }

  remove(key: string): void {
    const items = this.#read();
    delete items[key];
    this.#write(items);
  }

  keys(): string[] {
    return Object.keys(this.#read());
  }

  clear(): void {
    this.#write({});
  }

  #requireEncryption(): void {
    if (!this.#crypto.isEncryptionAvailable()) throw failure('unavailable', 'OS encryption is not available');
  }

  /** Fails when the file exists but can't be read now, so that no write replaces it. */
  #read(): Record<string, string> {
    // Without a prototype, no key finds anything that was not stored.
    const items: Record<string, string> = Object.create(null);
    let text: string;
    try {
      text = readFileSync(this.file, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return items;
      throw error;
    }
    try {
      const stored: unknown = JSON.parse(text);
      return isPlainObject(stored) ? Object.assign(items, stored) : items;
    } catch {
      this.#setAside();
      return items;
    }
  }

  #setAside(): void {
    try {
      renameSync(this.file, unreadableName(this.file));
    } catch {
      // The next write replaces it.
    }
  }

  #write(items: Record<string, string>): void {
    writeFileAtomically(this.file, JSON.stringify(items), { temporary: `${this.file}.tmp` });
  }
}
