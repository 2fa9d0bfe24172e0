import { type Run, run } from '../service/run';
import { POWERSHELL } from '../service/windows-programs';
import type { Logger } from '../shared/log';
import { errorReason } from './error-reason';
import { WakeLock, type WakeLockOptions } from './wake-lock';

const TIMEOUT_MS = 10_000;

type Direction = 'on' | 'off';
type Command = [program: string, ...args: string[]];

const FUNCTIONS = [
  '[DllImport("user32.dll")] public static extern bool PostMessage(int window, int message, int wParam, int lParam);',
  '[DllImport("user32.dll")] public static extern void mouse_event(int flags, int x, int y, int data, int extra);',
  '[DllImport("powrprof.dll")] public static extern bool GetPwrCapabilities([Out] byte[] capabilities);',
].join(' ');
const DECLARE_FUNCTIONS = `Add-Type -Namespace DM -Name U -MemberDefinition '${FUNCTIONS}'; `;
/** Where Modern Standby is, which byte 20 tells, the computer and with it the camera falls asleep with the display. */
const FALLS_ASLEEP = 100;
const EXIT_IF_IT_FALLS_ASLEEP = [
  '$capabilities = New-Object byte[] 128; [void][DM.U]::GetPwrCapabilities($capabilities);',
  `if ($capabilities[20]) { exit ${FALLS_ASLEEP} }; `,
].join(' ');
/** Posts "monitor power: off" to all windows. Sending it instead would hang on a window that does not answer. */
const WINDOWS_OFF = `${DECLARE_FUNCTIONS}${EXIT_IF_IT_FALLS_ASLEEP}[void][DM.U]::PostMessage(0xFFFF, 0x0112, 0xF170, 2)`;
/** Moves the mouse by nothing. */
const WINDOWS_ON = `${DECLARE_FUNCTIONS}[DM.U]::mouse_event(1, 0, 0, 0, 0)`;

function displayCommand(platform: string, direction: Direction): Command | undefined {
  if (platform === 'darwin') {
    return direction === 'off' ? ['/usr/bin/pmset', 'displaysleepnow'] : ['/usr/bin/caffeinate', '-u', '-t', '2'];
  }
  if (platform === 'win32') {
    const script = direction === 'off' ? WINDOWS_OFF : WINDOWS_ON;
    return [POWERSHELL, '-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', script];
  }
  return undefined;
}

export interface DisplayPowerOptions {
  powerSaveBlocker: WakeLockOptions['powerSaveBlocker'];
  log: Pick<Logger, 'warn'>;
  platform?: string;
  exec?: Run;
}

/** Darkens the display of a computer that serves as a camera, while the app itself stays awake. Never fails. */
export class DisplayPower {
  readonly #wakeLock: WakeLock;
  /** For a Windows computer whose display stays on: it may fall asleep with that, which goes off by itself after a while. */
  readonly #displayLock: WakeLock;
  #isDark = false;
  readonly #log: DisplayPowerOptions['log'];
  readonly #platform: string;
  readonly #exec: Run;

  constructor({ powerSaveBlocker, log, platform = process.platform, exec = run }: DisplayPowerOptions) {
    this.#wakeLock = new WakeLock({ powerSaveBlocker, log, purpose: 'dark screen' });
    this.#displayLock = new WakeLock({ powerSaveBlocker, log, purpose: 'dark screen', withDisplay: true });
    this.#log = log;
    this.#platform = platform;
    this.#exec = exec;
  }

  async sleep(): Promise<{ off: boolean }> {
    this.#isDark = true;
    this.#wakeLock.hold();
    const off = await this.#turn('off');
    if (!off && this.#platform === 'win32' && this.#isDark) this.#displayLock.hold();
    return { off };
  }

  async wake(): Promise<{ on: boolean }> {
    return { on: await this.#turn('on') };
  }

  /** The dark screen has ended: the system may suspend the app again. */
  release(): void {
    this.#isDark = false;
    this.#wakeLock.release();
    this.#displayLock.release();
  }

  async #turn(direction: Direction): Promise<boolean> {
    const command = displayCommand(this.#platform, direction);
    if (!command) return false;
    const [program, ...args] = command;
    const failed = (reason: string) =>
      this.#log.warn(`dark screen: turning the display ${direction} failed (${reason})`);
    try {
      const { code } = await this.#exec(program, args, { timeoutMs: TIMEOUT_MS });
      if (code !== 0) failed(code === FALLS_ASLEEP ? 'the computer would fall asleep' : `exit ${code}`);
      return code === 0;
    } catch (err) {
      failed(errorReason(err));
      return false;
    }
  }
}
