import { readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ConnectOptions } from '../shared/ipc-client';
import { PIPE_NAME, type RelayPaths } from '../shared/paths';
import type { ServiceControl } from './service-control';

/** Where the relay service answers, and how to know that it is the one. */
export function relayEndpoint(
  { socket, key }: Pick<RelayPaths, 'socket' | 'key'>,
  service: Pick<ServiceControl, 'isInstalled'>,
): ConnectOptions {
  return {
    socketPath: socket,
    readKey: () => readRelayKey(key),
    // Anybody may take the machine-wide name and make a key for it. Only an administrator installs the service, which
    // moves such a key aside.
    isInstalled: socket === PIPE_NAME ? () => service.isInstalled() : undefined,
  };
}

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
