import { encodeScript } from '../service/powershell';
import type { Run } from '../service/run';
import { POWERSHELL } from '../service/windows-programs';

/** For somebody to answer the elevation prompt, and for the script itself. */
const TIMEOUT_MS = 600_000;

/**
 * What every script begins with. The user can set the environment's variables, which name folders of PowerShell's
 * modules and of the relay's log. So the machine's own folders come from its registry, where only the drive is a
 * variable, and the programs that the script starts get them too.
 */
const BEGIN = String.raw`$env:PSModulePath = "$PSHOME\Modules"
$sc = Join-Path ([Environment]::SystemDirectory) 'sc.exe'
function Get-MachineFolder($key, $name) {
  $values = [Microsoft.Win32.Registry]::LocalMachine.OpenSubKey("SOFTWARE\Microsoft\$key")
  $drive = [Environment]::SystemDirectory.Substring(0, 2)
  $folder = $values.GetValue($name, '', 'DoNotExpandEnvironmentNames') -replace '%SystemDrive%', $drive
  if ($folder -notmatch '^[a-z]:\\[^%]+$') { throw "No $name" }
  return $folder
}
$programData = Get-MachineFolder 'Windows NT\CurrentVersion\ProfileList' 'ProgramData'
$programFiles = Get-MachineFolder 'Windows\CurrentVersion' 'ProgramFilesDir'
$env:ProgramData = $programData
`;

/**
 * Runs a PowerShell script as administrator. It stays on the command line, where nobody can change it: a file could be
 * replaced while the prompt waits. A refused prompt ends with an exit code other than 0, as a failure does.
 */
export function runElevated(exec: Run, script: string): ReturnType<Run> {
  const scriptArguments = `'-NoProfile', '-EncodedCommand', '${encodeScript(BEGIN + script)}'`;
  const command = [
    `$ErrorActionPreference = 'Stop'`,
    String.raw`$process = Start-Process ($PSHOME + '\powershell.exe') -Verb RunAs -Wait -PassThru -WindowStyle Hidden -ArgumentList ${scriptArguments}`,
    // PowerShell would exit with 0 for an exit code that it could not read.
    'if ($null -eq $process.ExitCode) { exit 1 }',
    'exit $process.ExitCode',
  ];
  return exec(POWERSHELL, ['-NoProfile', '-Command', command.join('; ')], { timeoutMs: TIMEOUT_MS });
}
