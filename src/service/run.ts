import { spawn } from 'node:child_process';

export interface RunOptions {
  /** For the program's standard input, where secrets belong: other processes can read a command line. */
  input?: string;
  timeoutMs?: number;
}

export interface RunResult {
  /** None when the program was killed. */
  code: number | null;
  stdout: string;
  stderr: string;
}

export type Run = (command: string, args: readonly string[], options?: RunOptions) => Promise<RunResult>;

/** How long output is still read after the end, since a program that ours has started may hold the pipes open. */
const LAST_OUTPUT_MS = 500;

/** Runs a program, never through a shell. Any exit code is a result; only a program that can't start rejects. */
export const run: Run = (command, args, { input = '', timeoutMs = 15_000 } = {}) =>
  new Promise((resolve, reject) => {
    // An app that was started from a newer PowerShell has its modules' path, where Windows' own finds none that load.
    const env = { ...process.env, PSModulePath: undefined };
    const child = spawn(command, args, { stdio: 'pipe', windowsHide: true, env });
    const result: RunResult = { code: null, stdout: '', stderr: '' };
    let lastOutput: NodeJS.Timeout | undefined;

    const settle = () => {
      clearTimeout(timeLimit);
      clearTimeout(lastOutput);
      child.stdout.destroy();
      child.stderr.destroy();
      resolve({ ...result });
    };
    const settleSoon = () => {
      clearTimeout(timeLimit);
      // The event loop reads the pipes between the two, also when it was held up for longer than this.
      lastOutput ??= setTimeout(() => setImmediate(settle), LAST_OUTPUT_MS);
    };
    const timeLimit = setTimeout(() => {
      child.kill('SIGKILL');
      settleSoon();
    }, timeoutMs);

    child.on('error', (error) => {
      if (child.pid !== undefined) return; // it runs, but could not be killed
      clearTimeout(timeLimit);
      reject(error);
    });
    child.on('exit', (code) => {
      result.code = code;
      settleSoon();
    });
    child.on('close', settle);

    child.stdout.setEncoding('utf8').on('data', (text) => {
      result.stdout += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text) => {
      result.stderr += text;
    });
    child.stdin.on('error', () => {}); // the program ended without reading it all
    child.stdin.end(input);
  });
