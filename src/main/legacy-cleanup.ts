// Up to release 0.2.0 the app had another name, so that a new installer puts the app beside the old one. This finds
// and removes the old install.
import nodeFs from 'node:fs';
import { homedir } from 'node:os';
import { posix, win32 } from 'node:path';
import { type Run, run } from '../service/run';
import { windowsProgram } from '../service/windows-programs';
import { runElevated } from './elevated';
import { type FileSystem, LEGACY_LABEL, LEGACY_WINDOWS_SERVICE } from './service-control/definitions';
import { DEFINE_OWNERSHIP, REMOVE_LEGACY_SERVICE } from './service-control/windows-scripts';

export const LEGACY_NAME = 'Zizeraz Adov';
/** What starts at the user's login. */
export const RUN_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;

export interface LegacyInstallOptions {
  /** Moves a file or folder to the Trash or the Recycle Bin. */
  trashItem: (path: string) => Promise<void>;
  platform?: string;
  fs?: FileSystem;
  exec?: Run;
  home?: string;
  env?: NodeJS.ProcessEnv;
  uid?: number;
  runningProgram?: string;
}

export interface FoundInstall {
  found: boolean;
  /** The app bundles, or the program folder, to remove. */
  apps: string[];
  /** On macOS: the old relay's launch agent is there. */
  agent?: boolean;
  /** On Windows: the old relay's service is there. */
  service?: boolean;
}

export interface LegacyInstall {
  find(): Promise<FoundInstall>;
  /** Answers the paths that the user has to delete by hand. */
  remove(): Promise<{ failed: string[] }>;
}

export function legacyInstall(options: LegacyInstallOptions): LegacyInstall {
  const system = {
    fs: nodeFs,
    exec: run,
    home: homedir(),
    env: process.env,
    uid: process.getuid?.() ?? 0,
    runningProgram: process.execPath,
    ...options,
  };
  const platform = options.platform ?? process.platform;
  if (platform === 'darwin') return macInstall(system);
  if (platform === 'win32') return windowsInstall(system);
  return { find: async () => ({ found: false, apps: [] }), remove: async () => ({ failed: [] }) };
}

type System = Required<Omit<LegacyInstallOptions, 'platform'>>;

export const legacyPaths = {
  darwin(home: string) {
    const library = posix.join(home, 'Library');
    return {
      apps: [`/Applications/${LEGACY_NAME}.app`, posix.join(home, 'Applications', `${LEGACY_NAME}.app`)],
      agent: posix.join(library, 'LaunchAgents', `${LEGACY_LABEL}.plist`),
      data: [posix.join(library, 'Application Support', LEGACY_NAME), posix.join(library, 'Logs', LEGACY_NAME)],
    };
  },
  win32(home: string, env: NodeJS.ProcessEnv) {
    const dir = win32.join(env.ProgramFiles || String.raw`C:\Program Files`, LEGACY_NAME);
    return {
      dir,
      exe: win32.join(dir, `${LEGACY_NAME}.exe`),
      data: [win32.join(env.APPDATA || win32.join(home, 'AppData', 'Roaming'), LEGACY_NAME)],
      serviceState: win32.join(env.ProgramData || String.raw`C:\ProgramData`, LEGACY_NAME),
    };
  },
};

function macInstall({ fs, exec, trashItem, home, uid, runningProgram }: System): LegacyInstall {
  const paths = legacyPaths.darwin(home);

  async function find() {
    const apps = paths.apps.filter((app) => fs.existsSync(app) && !holds(app, posix.sep, runningProgram));
    const agent = fs.existsSync(paths.agent);
    return { found: apps.length > 0 || agent, apps, agent };
  }

  async function remove() {
    const { apps } = await find();
    for (const app of apps) {
      // Asked politely, the old app may only hide its window.
      await exec('/usr/bin/pkill', ['-TERM', '-f', `${app}/Contents/MacOS/${LEGACY_NAME}`]);
    }
    await exec('/bin/launchctl', ['bootout', `gui/${uid}/${LEGACY_LABEL}`]);
    const failed: string[] = [];
    await fs.promises.rm(paths.agent, { force: true }).catch(() => failed.push(paths.agent));
    failed.push(...(await trashAll([...apps, ...paths.data], fs, trashItem)));
    // The old relay's vault key, and the key with which the old app's shell encrypted.
    for (const service of [LEGACY_LABEL, `${LEGACY_NAME} Safe Storage`]) {
      await exec('/usr/bin/security', ['delete-generic-password', '-s', service]);
    }
    return { failed };
  }

  return { find, remove };
}

function windowsInstall({ fs, exec, trashItem, home, env, runningProgram }: System): LegacyInstall {
  const { dir, exe, data, serviceState } = legacyPaths.win32(home, env);
  // The running app must not remove itself.
  const isRunning = holds(dir, win32.sep, runningProgram);
  const hasApp = () => !isRunning && fs.existsSync(exe);

  async function find() {
    const app = hasApp();
    const service = (await exec(windowsProgram('sc.exe'), ['query', LEGACY_WINDOWS_SERVICE])).code === 0;
    return { found: app || service, apps: app ? [dir] : [], service };
  }

  async function remove() {
    if (!isRunning) {
      await exec(windowsProgram('taskkill.exe'), ['/F', '/T', '/IM', `${LEGACY_NAME}.exe`]);
      const reg = windowsProgram('reg.exe');
      const { stdout } = await exec(reg, ['query', RUN_KEY]);
      for (const name of legacyRunValues(stdout, dir)) await exec(reg, ['delete', RUN_KEY, '/v', name, '/f']);
    }
    const failed = await trashAll(data, fs, trashItem);
    const { code } = await runElevated(exec, windowsLegacyScript({ withApp: !isRunning }));
    // The running app's folder is never the user's to delete.
    if (!isRunning && (code !== 0 || hasApp())) failed.push(dir);
    if (fs.existsSync(serviceState)) failed.push(serviceState);
    return { failed };
  }

  return { find, remove };
}

function holds(location: string, separator: string, program: string): boolean {
  return program.toLowerCase().startsWith(`${location}${separator}`.toLowerCase());
}

/** Answers what could not be moved. */
async function trashAll(paths: string[], fs: FileSystem, trashItem: System['trashItem']): Promise<string[]> {
  const failed: string[] = [];
  for (const path of paths.filter((item) => fs.existsSync(item))) {
    await trashItem(path).catch(() => failed.push(path));
  }
  return failed;
}

/** The names of the start-at-login values that start the old app, from the output of a registry query. */
export function legacyRunValues(output: string, dir: string): string[] {
  const names: string[] = [];
  for (const line of output.split('\n').filter((text) => /^\s/.test(text))) {
    for (const marker of ['    REG_SZ    ', '    REG_EXPAND_SZ    ']) {
      const at = line.indexOf(marker);
      if (at < 1) continue;
      const name = line.slice(0, at).trim();
      const data = line.slice(at + marker.length).trim();
      if (name && data.toLowerCase().includes(dir.toLowerCase())) names.push(name);
    }
  }
  return names;
}

/**
 * Removes the old service, its state and, when it isn't the running one, the old app. Old releases left the state's
 * folder open to all users, so it is closed first; links and others' folders in it are never followed.
 */
export function windowsLegacyScript({ withApp }: { withApp: boolean }): string {
  return `$ErrorActionPreference = 'Continue'
${DEFINE_OWNERSHIP}
function Remove-Folder($path) {
  foreach ($item in Get-ChildItem -LiteralPath $path -Force) {
    if (-not $item.PSIsContainer) { Remove-Item -LiteralPath $item.FullName -Force }
    elseif (Test-Own $item) { Remove-Folder $item.FullName }
    else { [IO.Directory]::Delete($item.FullName) }
  }
  [IO.Directory]::Delete($path)
}
${REMOVE_LEGACY_SERVICE}${withApp ? UNINSTALL_APP : ''}
$state = Get-Item -LiteralPath (Join-Path $programData '${LEGACY_NAME}') -Force -ErrorAction SilentlyContinue
if ($state -and (Test-Own $state)) {
  try { [IO.Directory]::SetAccessControl($state.FullName, (New-FolderAccess '')) } catch { exit 0 }
  Remove-Folder $state.FullName
}
exit 0
`;
}

const UNINSTALL_APP = String.raw`
$uninstaller = Join-Path $programFiles '${LEGACY_NAME}\Uninstall ${LEGACY_NAME}.exe'
if (Test-Path -LiteralPath $uninstaller) { Start-Process $uninstaller -ArgumentList '/S' -Wait }
`;
