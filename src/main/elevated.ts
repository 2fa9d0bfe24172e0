import { encodeScript } from '../service/powershell';
import type { Run } from '../service/run';
import { POWERSHELL } from '../service/windows-programs';

/** For somebody to answer the elevation prompt, and for the script itself. */
const TIMEOUT_MS = 600_000;

/** The user can name folders of modules that PowerShell would load before its own. */
const OWN_MODULES = String.raw`$env:PSModulePath = "$PSHOME\Modules"`;

/**
 * Runs a PowerShell script as administrator. It stays on the command line, where nobody can change it: a file could be
 * replaced while the prompt waits. A refused prompt ends with an exit code other than 0, as a failure does.
 */
export function runElevated(exec: Run, script: string): ReturnType<Run> {
  const scriptArguments = `'-NoProfile', '-EncodedCommand', '${encodeScript(`${OWN_MODULES}\n${script}`)}'`;
  const command = [
    `$ErrorActionPreference = 'Stop'`,
    String.raw`$process = Start-Process ($PSHOME + '\powershell.exe') -Verb RunAs -Wait -PassThru -WindowStyle Hidden -ArgumentList ${scriptArguments}`,
    // PowerShell would exit with 0 for an exit code that it could not read.
    'if ($null -eq $process.ExitCode) { exit 1 }',
    'exit $process.ExitCode',
  ];
  return exec(POWERSHELL, ['-NoProfile', '-Command', command.join('; ')], { timeoutMs: TIMEOUT_MS });
}
