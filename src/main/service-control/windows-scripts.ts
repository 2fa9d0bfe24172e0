// PowerShell scripts that run as administrator. They never redirect a program's error output: under 'Stop', Windows
// PowerShell takes its first line for a failure.
import { quoted } from '../../service/powershell';
import { LEGACY_WINDOWS_SERVICE, WINDOWS_SERVICE } from './definitions';

/** Must not fail the script around it. Waits for the end, so that two relays never register the same cameras. */
export const REMOVE_LEGACY_SERVICE = `
$old = Get-Service ${LEGACY_WINDOWS_SERVICE} -ErrorAction SilentlyContinue
if ($old) {
  sc.exe stop ${LEGACY_WINDOWS_SERVICE} | Out-Null
  try { $old.WaitForStatus('Stopped', '00:00:30') } catch { }
  sc.exe delete ${LEGACY_WINDOWS_SERVICE} | Out-Null
}
`;

/** Waits at the end, too: Windows keeps the service's name taken until every program has let go of it. */
const DEFINE_REMOVE_RELAY = `
function Remove-Relay {
  $relay = Get-Service $service -ErrorAction SilentlyContinue
  if (-not $relay) { return }
  & $wrapper stop | Out-Null
  try { $relay.WaitForStatus('Stopped', '00:00:30') } catch { }
  & $wrapper uninstall | Out-Null
  for ($i = 0; $i -lt 50 -and (Get-Service $service -ErrorAction SilentlyContinue); $i++) { Start-Sleep -Milliseconds 200 }
}
`;

/** Programs report failures only by their exit code. */
const DEFINE_INVOKE_CHECKED = `
function Invoke-Checked($program, $arguments) {
  & $program $arguments | Out-Null
  if ($LASTEXITCODE -ne 0) { throw "$program failed" }
}
`;

/**
 * Any user can create folders under the machine's program data. So whatever lies there already is kept only when it
 * belongs to the system (S-1-5-18) or the administrators (S-1-5-32-544) and is no link; else it is moved aside.
 * Accounts are given by number, since Windows translates their names.
 */
const DEFINE_PROTECTION = `
function Test-Kept($path) {
  $item = Get-Item -LiteralPath $path -Force -ErrorAction SilentlyContinue
  if (-not $item) { return $false }
  if (-not ($item.Attributes -band [IO.FileAttributes]::ReparsePoint)) {
    $owner = (Get-Acl -LiteralPath $path).GetOwner([Security.Principal.SecurityIdentifier]).Value
    if ($owner -in 'S-1-5-18', 'S-1-5-32-544') { return $true }
  }
  Rename-Item -LiteralPath $path -NewName "$($item.Name).$([guid]::NewGuid())"
  return $false
}
function Set-Access($path, $grants) {
  Invoke-Checked icacls @($path, '/setowner', '*S-1-5-32-544')
  Invoke-Checked icacls @($path, '/reset')
  Invoke-Checked icacls (@($path, '/inheritance:r', '/grant:r') + $grants)
}
function Protect-Folder($path, $grants) {
  if (-not (Test-Kept $path)) { New-Item -Path $path -ItemType Directory | Out-Null }
  Set-Access $path (@('*S-1-5-18:(OI)(CI)F', '*S-1-5-32-544:(OI)(CI)F') + $grants)
}
`;

/**
 * Ends with an exit code other than 0 when any step failed, and then leaves no service behind: it would start at the
 * next boot, perhaps with the system's own rights. The folder above the others gets its access first, so that nothing
 * below it is open to all users even for a moment.
 */
export function installScript(wrapper: string, user: string): string {
  return `$ErrorActionPreference = 'Stop'
$service = '${WINDOWS_SERVICE}'
$account = "NT SERVICE\\$service"
$wrapper = ${quoted(wrapper)}
$user = ${quoted(user)}
$base = Join-Path $env:ProgramData 'Radadaz Ozoraro'
$state = Join-Path $base 'relay'
$logs = Join-Path $base 'logs'
$key = Join-Path $state 'ipc.key'
${DEFINE_REMOVE_RELAY}${DEFINE_INVOKE_CHECKED}${DEFINE_PROTECTION}
try {
  ${REMOVE_LEGACY_SERVICE}
  Remove-Relay
  Protect-Folder $base '*S-1-5-32-545:RX'
  Invoke-Checked $wrapper install
  Invoke-Checked sc.exe @('config', $service, 'obj=', $account)
  Invoke-Checked sc.exe @('sidtype', $service, 'unrestricted')
  Protect-Folder $state "\${account}:(OI)(CI)M"
  Protect-Folder $logs @("\${account}:(OI)(CI)M", "\${user}:(OI)(CI)R")
  if (-not (Test-Kept $key)) {
    $bytes = New-Object byte[] 32
    [Security.Cryptography.RandomNumberGenerator]::Create().GetBytes($bytes)
    [IO.File]::WriteAllBytes($key, $bytes)
  }
  Set-Access $key @('*S-1-5-18:F', '*S-1-5-32-544:F', "\${account}:R", "\${user}:R")
  Start-Service $service
} catch {
  Remove-Relay
  exit 1
}
exit 0
`;
}

/** Succeeds only when the service is gone: a relay that is called removed must not go on sharing cameras. */
export function uninstallScript(wrapper: string): string {
  return `$ErrorActionPreference = 'Continue'
$service = '${WINDOWS_SERVICE}'
$wrapper = ${quoted(wrapper)}
${DEFINE_REMOVE_RELAY}
Remove-Relay
if (Get-Service $service -ErrorAction SilentlyContinue) { exit 1 }
exit 0
`;
}
