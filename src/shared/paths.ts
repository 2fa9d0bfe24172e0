import { createHash } from 'node:crypto';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** The machine-wide pipe of the Windows service. */
export const PIPE_NAME = String.raw`\\.\pipe\dormelo-desktop-relay`;

const PRODUCT_FOLDER = 'Radadaz Ozoraro';

/** Where the relay service keeps its things; all are absolute paths, or a pipe's name. */
export interface RelayPaths {
  dir: string;
  socket: string;
  key: string;
  vault: string;
  vaultKey: string;
  state: string;
  config: string;
  logs: string;
  logFile: string;
}

export interface RelayPathsOptions {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
  home?: string;
}

export function relayPaths(options: RelayPathsOptions = {}): RelayPaths {
  const { dir, logs, socket } = locations(options);
  return {
    dir,
    socket,
    key: join(dir, 'ipc.key'),
    vault: join(dir, 'vault.enc'),
    vaultKey: join(dir, 'vault.key'),
    state: join(dir, 'state.json'),
    config: join(dir, 'config.json'),
    logs,
    logFile: join(logs, 'relay.log'),
  };
}

type Locations = Pick<RelayPaths, 'dir' | 'logs' | 'socket'>;

function locations({ platform = process.platform, env = process.env, home = homedir() }: RelayPathsOptions): Locations {
  const windows = platform === 'win32';

  // A run of its own, for development and tests, touches nothing that an installed service keeps.
  if (env.DM_HOME_DIR) {
    const dir = resolve(env.DM_HOME_DIR);
    const suffix = Buffer.from(dir).toString('hex').slice(-16);
    return { dir, logs: join(dir, 'logs'), socket: windows ? `${PIPE_NAME}-${suffix}` : join(dir, 'relay.sock') };
  }
  if (windows && env.DM_RELAY_SCOPE === 'user') {
    const product = join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), PRODUCT_FOLDER);
    const dir = join(product, 'relay');
    // Pipe names are machine-wide, and Windows ignores the case of a path.
    const suffix = createHash('sha256').update(dir.toLowerCase()).digest('hex').slice(0, 16);
    return { dir, logs: join(product, 'logs'), socket: `${PIPE_NAME}-user-${suffix}` };
  }
  if (windows) {
    const product = join(env.ProgramData || 'C:\\ProgramData', PRODUCT_FOLDER);
    return { dir: join(product, 'relay'), logs: join(product, 'logs'), socket: PIPE_NAME };
  }
  if (platform === 'darwin') {
    const dir = join(home, 'Library', 'Application Support', PRODUCT_FOLDER, 'relay');
    return { dir, logs: join(home, 'Library', 'Logs', PRODUCT_FOLDER), socket: join(dir, 'relay.sock') };
  }
  const dir = join(env.XDG_STATE_HOME || join(home, '.local', 'state'), 'dormelo-desktop', 'relay');
  return { dir, logs: join(dir, 'logs'), socket: join(dir, 'relay.sock') };
}
