// What stores keep in the preferences over a restart.
import { preferences } from '../platform/preferences';

/** Undefined for a value that is missing or can't be read. */
export async function readSaved(key: string): Promise<unknown> {
  try {
    return JSON.parse((await preferences.get({ key })).value ?? 'null') ?? undefined;
  } catch {
    return undefined;
  }
}

/** Never fails: the window goes on with what it has in memory. */
export async function writeSaved(key: string, value: unknown, owner: string): Promise<void> {
  try {
    await preferences.set({ key, value: JSON.stringify(value) });
  } catch (error) {
    console.debug(`[${owner}] could not save ${key}:`, error);
  }
}

/** Adds what was dismissed in earlier runs to what has been dismissed in this one; the oldest ones drop out. */
export const joinDismissed = (saved: unknown, held: string[], max: number): string[] =>
  Array.isArray(saved) ? [...new Set([...saved.filter((key) => typeof key === 'string'), ...held])].slice(-max) : held;

export const addDismissed = (held: string[], key: string, max: number): string[] =>
  [...held.filter((other) => other !== key), key].slice(-max);
