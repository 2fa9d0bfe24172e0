import { win32 } from 'node:path';

/** The full path of one of Windows' own programs. A bare name would be looked for in the current folder first. */
export const windowsProgram = (name: string): string =>
  win32.join(process.env.SystemRoot || String.raw`C:\Windows`, 'System32', name);

export const POWERSHELL = windowsProgram(String.raw`WindowsPowerShell\v1.0\powershell.exe`);
