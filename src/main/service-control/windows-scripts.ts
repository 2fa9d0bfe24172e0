// PowerShell scripts for runElevated, which gives them $sc and the machine's folders. They trust nothing that a user
// can set or make. They never redirect a program's error output: under 'Stop', Windows PowerShell takes its first line
// for a failure.
import { quoted } from '../../service/powershell';
import { LEGACY_WINDOWS_SERVICE, WINDOWS_SERVICE } from './definitions';

/** Must not fail the script around it. Waits for the end, so that two relays never register the same cameras. */
export const REMOVE_LEGACY_SERVICE = `
$old = Get-Service ${LEGACY_WINDOWS_SERVICE} -ErrorAction SilentlyContinue
if ($old) {
  & $sc stop ${LEGACY_WINDOWS_SERVICE} | Out-Null
  try { $old.WaitForStatus('Stopped', '00:00:30') } catch { }
  & $sc delete ${LEGACY_WINDOWS_SERVICE} | Out-Null
}
`;

/**
 * Any user can create folders and links under the machine's program data. What belongs to the system (S-1-5-18) or the
 * administrators (S-1-5-32-544) and is no link was made by an installer. Only these two may open a closed folder.
 */
export const DEFINE_OWNERSHIP = `
function Test-Own($item) {
  if ($item.Attributes -band [IO.FileAttributes]::ReparsePoint) { return $false }
  try { $owner = $item.GetAccessControl('Owner').GetOwner([Security.Principal.SecurityIdentifier]).Value }
  catch { return $false }
  return $owner -in 'S-1-5-18', 'S-1-5-32-544'
}
function Set-Entries($access, $entries) {
  $access.SetSecurityDescriptorSddlForm("O:BAD:$entries", 'Owner, Access')
  $access.SetAccessRuleProtection($true, $false)
}
function New-FolderAccess($more) {
  $access = New-Object Security.AccessControl.DirectorySecurity
  Set-Entries $access "(A;OICI;FA;;;SY)(A;OICI;FA;;;BA)$more"
  return $access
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
 * What lies already where the relay keeps its things is kept only when an installer made it; else it is moved aside. A
 * new folder is closed from its first moment on, and is looked at once more, since somebody else may have been quicker.
 */
const DEFINE_PROTECTION = `
function Test-Kept($path) {
  $item = Get-Item -LiteralPath $path -Force -ErrorAction SilentlyContinue
  if (-not $item) { return $false }
  if (Test-Own $item) { return $true }
  Rename-Item -LiteralPath $path -NewName "$($item.Name).$([guid]::NewGuid())"
  return $false
}
function Protect-Folder($path, $more) {
  $access = New-FolderAccess $more
  if (-not (Test-Kept $path)) {
    [IO.Directory]::CreateDirectory($path, $access) | Out-Null
    if (-not (Test-Kept $path)) { throw "$path was taken" }
  }
  [IO.Directory]::SetAccessControl($path, $access)
}
`;

/**
 * Each Windows user of the computer has an app of his own, and installs for himself. So who could read the key before
 * keeps that, and with it the logs and the right to restart the relay.
 */
const DEFINE_READERS = `
function Get-KeyReaders {
  if (-not (Test-Kept $key)) { return }
  $access = (Get-Item -LiteralPath $key -Force).GetAccessControl('Access')
  $access.GetAccessRules($true, $false, [Security.Principal.SecurityIdentifier]) |
    ForEach-Object { $_.IdentityReference.Value } |
    Where-Object { $_ -match '^S-1-(5-21|12-1)-' }
}
function Format-Readers($flags, $rights) {
  -join ($readers | ForEach-Object { "(A;$flags;$rights;;;$_)" })
}
`;

/** Users restart the relay after an update without a prompt. Who may change a service could become the system. */
const GRANT_RESTART = String.raw`
  $access = (-join (& $sc sdshow $service)).Trim()
  if (-not ($access -match '^(D:[^(]*(?:\([^)]*\))+)(.*)$')) { throw 'Unknown access list' }
  Invoke-Checked $sc @('sdset', $service, "$($Matches[1])$(Format-Readers '' 'RPWP')$($Matches[2])")
`;

/**
 * Ends with an exit code other than 0 when any step failed, and then leaves no service behind: it would start at the
 * next boot, perhaps with the system's own rights. The folder above the others gets its access first, so that nothing
 * below it is open to all users even for a moment, and the logs follow, since the wrapper writes there at once. In the
 * access lists 0x1200a9 is to read and run, 0x1301bf to change. The user is named by his SID, since a name has to be
 * looked up, for which a domain's network may be missing.
 */
export function installScript(wrapper: string, userSid: string): string {
  return String.raw`$ErrorActionPreference = 'Stop'
$service = '${WINDOWS_SERVICE}'
$account = "NT SERVICE\$service"
$wrapper = ${quoted(wrapper)}
${DEFINE_OWNERSHIP}${DEFINE_REMOVE_RELAY}${DEFINE_INVOKE_CHECKED}${DEFINE_PROTECTION}${DEFINE_READERS}
$base = Join-Path $programData 'Radadaz Ozoraro'
$logs = Join-Path $base 'logs'
$state = Join-Path $base 'relay'
$key = Join-Path $state 'ipc.key'
try {
  ${REMOVE_LEGACY_SERVICE}
  Remove-Relay
  Protect-Folder $base '(A;;0x1200a9;;;BU)'
  Protect-Folder $logs ''
  Invoke-Checked $wrapper install
  Invoke-Checked $sc @('config', $service, 'obj=', $account)
  Invoke-Checked $sc @('sidtype', $service, 'unrestricted')
  $relay = (New-Object Security.Principal.NTAccount $account).Translate([Security.Principal.SecurityIdentifier]).Value
  Protect-Folder $state "(A;OICI;0x1301bf;;;$relay)"
  $readers = @(${quoted(userSid)}) + @(Get-KeyReaders) | Select-Object -Unique
  Protect-Folder $logs "(A;OICI;0x1301bf;;;$relay)$(Format-Readers 'OICI' 'FR')"
  ${GRANT_RESTART}
  if (-not (Test-Kept $key)) {
    $bytes = New-Object byte[] 32
    [Security.Cryptography.RandomNumberGenerator]::Create().GetBytes($bytes)
    [IO.File]::WriteAllBytes($key, $bytes)
  }
  $access = New-Object Security.AccessControl.FileSecurity
  Set-Entries $access "(A;;FA;;;SY)(A;;FA;;;BA)(A;;FR;;;$relay)$(Format-Readers '' 'FR')"
  [IO.File]::SetAccessControl($key, $access)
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
