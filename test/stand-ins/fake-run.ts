// For tests: plays the operating system towards whatever runs its programs.
import { isAbsolute, win32 } from 'node:path';
import type { Run, RunResult } from '../../src/service/run';
import { checkSyntax, scriptsIn } from './powershell-syntax';

export interface FakeCall {
  /** The program and its arguments. Windows' own programs go by their names here. */
  command: string[];
  timeoutMs: number | undefined;
  /** The script that would run as administrator. */
  elevated: string | undefined;
}

/** `answer` gives an exit code (0 when it gives none), or a fuller result. It may throw, as for a missing program. */
export function fakeRun(answer: (call: FakeCall) => number | null | Partial<RunResult> | undefined = () => 0) {
  const calls: FakeCall[] = [];
  const exec: Run = async (path, args, { timeoutMs } = {}) => {
    // What a bare name starts is up to the current folder.
    if (!isAbsolute(path) && !win32.isAbsolute(path)) throw new Error(`${path} needs its full path`);
    const program = path.startsWith('C:\\Windows\\System32\\') ? win32.basename(path) : path;
    if (program === 'powershell.exe') await checkSyntax(args);
    const elevated = scriptsIn(args)[1];
    const call = { command: [program, ...args], timeoutMs, elevated };
    calls.push(call);
    const result = answer(call);
    const code = typeof result === 'number' || result === null ? result : 0;
    return { code, stdout: '', stderr: '', ...(typeof result === 'object' && result) };
  };
  return { exec, calls, commands: () => calls.map(({ command }) => command) };
}
