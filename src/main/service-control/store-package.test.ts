import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeRun } from '../../../test/stand-ins/fake-run';
import { serviceControl } from './index';

let folder: string;
let time: number;
const relays = new Set<number>();

beforeEach(() => {
  time = 0;
  folder = mkdtempSync(join(tmpdir(), 'store-'));
  mkdirSync(join(folder, 'relay', 'bin'), { recursive: true });
  symlinkSync(process.execPath, join(folder, 'relay', 'bin', 'node'));
  writeFileSync(
    join(folder, 'relay', 'relay.mjs'),
    `import { writeFileSync } from 'node:fs';
    writeFileSync(process.argv[1] + '.scope', process.env.DM_RELAY_SCOPE);
    setInterval(() => {}, 1000);`,
  );
});
afterEach(() => {
  for (const pid of relays) end(pid);
  relays.clear();
  rmSync(folder, { recursive: true, maxRetries: 5 });
});

function end(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGKILL');
  } catch {
    return false;
  }
}

/** Whether the process runs. One that has ended may stay in the table until its parent notices. */
function lives(pid: number): boolean {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'));
  } catch {
    return false;
  }
}

const pidFile = () => join(folder, 'state', 'relay.pid');
function relayPid(): number {
  const pid = Number(readFileSync(pidFile(), 'utf8'));
  relays.add(pid);
  return pid;
}

/** One run of the tray app. PowerShell's part is played on the real processes. */
function trayApp(answer?: Parameters<typeof fakeRun>[0]) {
  const log = { info: vi.fn(), warn: vi.fn() };
  const { exec, calls } = fakeRun(
    answer ??
      (({ command }) => {
        const script = command.at(-1) ?? '';
        const pid = Number(/Get-Process -Id (\d+) /.exec(script)?.[1]);
        expect(script).toContain(`Where-Object Path -eq '${join(folder, 'relay', 'bin', 'node')}'`);
        if (!script.includes('Stop-Process')) return lives(pid) ? 0 : 1;
        end(pid);
        return 0;
      }),
  );
  const userProcess = { paths: { dir: join(folder, 'state') }, log, now: () => time };
  const control = serviceControl({ resources: folder, platform: 'linux', exec, userProcess });
  return { control, log, calls, ensureRunning: async () => control.ensureRunning?.() };
}

test('the relay starts with its installation, in the user scope, and again after it ended', async () => {
  const { control, ensureRunning } = trayApp();
  expect(await ensureRunning()).toBe(false);
  await control.install();
  expect(control.isInstalled()).toBe(true);
  const first = relayPid();
  await expect.poll(() => readFileSync(join(folder, 'relay', 'relay.mjs.scope'), 'utf8')).toBe('user');

  time = 10_000;
  expect(await ensureRunning()).toBe(false);
  end(first);
  await expect.poll(ensureRunning).toBe(true);
  expect(relayPid()).not.toBe(first);

  end(relayPid());
  time = 19_999;
  expect(await ensureRunning()).toBe(false);
});

test('the next run of the tray app finds the relay, and really ends it', async () => {
  await trayApp().control.install();
  const pid = relayPid();

  const { control, ensureRunning, log } = trayApp();
  expect(await ensureRunning()).toBe(false);
  await control.install();
  expect(log.info).not.toHaveBeenCalled();

  await control.reset();
  const next = relayPid();
  expect(next).not.toBe(pid);
  await expect.poll(() => [lives(pid), lives(next)]).toEqual([false, true]);

  const last = trayApp();
  await last.control.uninstall();
  await expect.poll(() => lives(next)).toBe(false);
  expect(last.control.isInstalled()).toBe(false);
  time = 20_000;
  expect(await last.ensureRunning()).toBe(false);
});

test('another program that has got the process id since is left alone', async () => {
  await trayApp().control.install();
  const pid = relayPid();
  const { ensureRunning } = trayApp(() => 1);
  expect(await ensureRunning()).toBe(true);
  expect(relayPid()).not.toBe(pid);
  expect(lives(pid)).toBe(true);
});

test('a relay that could not be stopped still counts as installed', async () => {
  await trayApp().control.install();
  relayPid();
  const { control } = trayApp(() => 1);
  await expect(control.uninstall()).rejects.toMatchObject({ i18nKey: 'common.didNotWork' });
  expect(control.isInstalled()).toBe(true);
});

test('a removal in the middle of a check leaves no relay behind', async () => {
  const { control, ensureRunning } = trayApp();
  mkdirSync(join(folder, 'state'));
  writeFileSync(join(folder, 'state', 'enabled'), '');
  await Promise.all([ensureRunning(), ensureRunning(), control.uninstall(), ensureRunning()]);
  expect([control.isInstalled(), existsSync(pidFile())]).toEqual([false, false]);
});

test('a program that does not start is logged', async () => {
  rmSync(join(folder, 'relay', 'bin', 'node'));
  const { control, log, ensureRunning } = trayApp();
  await control.install();
  await expect.poll(() => log.warn).toHaveBeenCalledWith('The relay did not start: ENOENT');
  time = 10_000;
  expect(await ensureRunning()).toBe(true);
});
