import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { run } from './run';

const node = (script: string, options?: Parameters<typeof run>[2]) => run(process.execPath, ['-e', script], options);

describe('run', () => {
  it('gives exit code and output, whatever the code', async () => {
    const script = `process.stdin.on('data', (text) => process.stdout.write(text));
      process.stdin.on('end', () => { console.error('é'); process.exitCode = 3; })`;
    expect(await node(script, { input: 'hello' })).toEqual({ code: 3, stdout: 'hello', stderr: 'é\n' });
    expect(await node(script)).toEqual({ code: 3, stdout: '', stderr: 'é\n' });
  });

  it('rejects when the program does not exist', async () => {
    await expect(run('/no/such/program', [])).rejects.toMatchObject({ code: 'ENOENT' });
  });

  it('kills a program that outlives its time, even one that ignores requests to end', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'run-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const started = join(folder, 'started');
    const script = `process.on('SIGTERM', () => {}); console.log('started');
      require('fs').writeFileSync('${started}', ''); setInterval(() => {}, 1000)`;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }); // a busy computer starts it late
    const ended = node(script, { timeoutMs: 60_000 });
    await expect.poll(() => existsSync(started)).toBe(true);
    vi.advanceTimersByTime(60_000);
    expect(await ended).toEqual({ code: null, stdout: 'started\n', stderr: '' });
  });

  it('does not wait for a program that the ended one has left behind', async () => {
    const result = await run('/bin/sh', ['-c', 'sleep 60 & echo $!'], { timeoutMs: 30_000 });
    process.kill(Number(result.stdout));
    expect(result.code).toBe(0);
  });

  it('survives a program that ends without reading its input', async () => {
    expect(await run('/bin/sh', ['-c', 'exec 0<&-; sleep 0.1'], { input: 'x'.repeat(1_000_000) })).toMatchObject({
      code: 0,
    });
  });

  it("keeps a newer PowerShell's modules from Windows' own", async () => {
    process.env.PSModulePath = String.raw`C:\Program Files\PowerShell\7\Modules`;
    expect((await node('console.log(process.env.PSModulePath)')).stdout).toBe('undefined\n');
  });
});
