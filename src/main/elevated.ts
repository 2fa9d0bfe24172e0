import { encodeScript } from '../service/powershell';
import type { Run } from '../service/run';

/** For somebody to answer the elevation prompt, and for the script itself. */
const TIMEOUT_MS = 600_000;

/** Runs a PowerShell script as administrator. A refused prompt ends with an exit code other than 0, as a failure does. */
export function runElevated(exec: Run, script: string): ReturnType<Run> {
  const scriptArguments = `'-NoProfile', '-EncodedCommand', '${encodeScript(script)}'`;
  const command = [
    `$ErrorActionPreference = 'Stop'`,
    `$process = Start-Process powershell.exe -Verb RunAs -Wait -PassThru -WindowStyle Hidden -ArgumentList ${scriptArguments}`,
    // PowerShell would exit with 0 for an exit code that it could not read.
    'if ($null -eq $process.ExitCode) { exit 1 }',
    'exit $process.ExitCode',
  ];
  return exec('powershell.exe', ['-NoProfile', '-Command', command.join('; ')], { timeoutMs: TIMEOUT_MS });
}
