// The relay as a process of the signed-in user, started by the tray app: programs of a Microsoft Store package can't
// run as a service. It outlives the tray app.
import { type ChildProcess, spawn as spawnProcess } from 'node:child_process';
import { join } from 'node:path';
import { quoted } from '../../service/powershell';
import type { Run } from '../../service/run';
import { POWERSHELL } from '../../service/windows-programs';
import type { Logger } from '../../shared/log';
import type { RelayPaths } from '../../shared/paths';
import { errorReason } from '../error-reason';
import { type FileSystem, type ServiceControl, type ServicePaths, serviceError } from './definitions';
import { takeTurns } from './take-turns';

export interface UserProcessOptions {
  paths: Pick<RelayPaths, 'dir'>;
  log: Pick<Logger, 'info' | 'warn'>;
  spawn?: typeof spawnProcess;
  /** Milliseconds of a clock that is never set back. */
  now?: () => number;
}

interface System {
  files: ServicePaths;
  exec: Run;
  fs: FileSystem;
}

/** A relay that ends at once is not started again sooner. */
const START_INTERVAL_MS = 10_000;

export function userProcess(options: UserProcessOptions & System): ServiceControl {
  const { files, exec, fs, paths, log, spawn = spawnProcess, now = () => performance.now() } = options;
  /** Present while the user wants the relay. */
  const marker = join(paths.dir, 'enabled');
  /** The relay's process id, by which the next run of the tray app finds it. */
  const pidFile = join(paths.dir, 'relay.pid');
  let child: ChildProcess | undefined;
  let startedAt = Number.NEGATIVE_INFINITY;
  /** So that no operation starts a relay that another one is removing. */
  const inTurn = takeTurns();

  const isInstalled = () => fs.existsSync(marker);

  /** Runs a PowerShell command on the relay that an earlier run of the tray app has left, and answers its exit code. */
  async function withEarlierRelay(command: string): Promise<number | null | undefined> {
    const pid = Number(await fs.promises.readFile(pidFile, 'utf8').catch(() => ''));
    if (!Number.isInteger(pid) || pid <= 0) return undefined;
    // Windows may have given the number to another program since.
    const relay = `Get-Process -Id ${pid} -ErrorAction SilentlyContinue | Where-Object Path -eq ${quoted(files.node)}`;
    const script = `$ErrorActionPreference = 'Stop'; $relay = ${relay}; ${command}`;
    return (await exec(POWERSHELL, ['-NoProfile', '-NonInteractive', '-Command', script])).code;
  }

  async function isRunning(): Promise<boolean> {
    if (child) return child.exitCode === null && child.signalCode === null;
    return (await withEarlierRelay('if ($relay) { exit 0 }; exit 1')) === 0;
  }

  async function start(): Promise<void> {
    startedAt = now();
    const failed = (err: unknown) => log.warn(`The relay did not start: ${errorReason(err)}`);
    try {
      const started = spawn(files.node, [files.bundle], {
        detached: true,
        stdio: 'ignore',
        windowsHide: true,
        env: { ...process.env, DM_RELAY_SCOPE: 'user' },
      });
      started.on('error', failed);
      if (started.pid === undefined) return;
      child = started;
      started.unref();
      log.info('Started the relay');
    } catch (err) {
      failed(err);
      return;
    }
    await fs.promises
      .writeFile(pidFile, String(child.pid))
      .catch((err) => log.warn(`The relay's process id was not saved: ${errorReason(err)}`));
  }

  async function stop(): Promise<void> {
    if (child) {
      if (await isRunning()) child.kill();
    } else {
      const code = await withEarlierRelay('if ($relay) { Stop-Process -InputObject $relay -Force }; exit 0');
      if (code !== undefined && code !== 0) throw serviceError(`The relay did not stop (${code})`, 'common.didNotWork');
    }
    child = undefined;
    await fs.promises.rm(pidFile, { force: true });
  }

  return {
    kind: 'user-process',
    isInstalled,
    install: () =>
      inTurn(async () => {
        await fs.promises.mkdir(paths.dir, { recursive: true });
        await fs.promises.writeFile(marker, '');
        if (!(await isRunning())) await start();
      }),
    uninstall: () =>
      inTurn(async () => {
        // The marker goes last: a relay that could not be stopped still counts as installed.
        await stop();
        await fs.promises.rm(marker, { force: true });
      }),
    reset: () =>
      inTurn(async () => {
        if (!isInstalled()) return;
        await stop();
        await start();
      }),
    ensureRunning: () =>
      inTurn(async () => {
        if (!isInstalled() || now() - startedAt < START_INTERVAL_MS || (await isRunning())) return false;
        await start();
        return true;
      }),
  };
}
