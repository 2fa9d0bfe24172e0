import { readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

/**
 * The key by which the relay service proves itself. Whoever could write it, or put another one in its place, could pose
 * as the service and would get the family's tokens. On Windows the folder's own access list keeps others out.
 */
export function readRelayKey(file: string): Buffer {
  const user = process.getuid?.();
  for (const path of user === undefined ? [] : [dirname(file), file]) {
    const { uid, mode } = statSync(path);
    if (uid !== user || mode & 0o022) throw new Error(`others can write ${path}`);
  }
  return readFileSync(file);
}
