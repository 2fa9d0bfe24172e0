import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';

const [USER, PASSWORD] = ['family', 'secret'];

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as { port: number };
  server.close();
  return port;
}

/** Starts coturn on the loopback. Answers what the account API gives to reach it. */
export async function startTurnServer(program: string) {
  const port = await freePort();
  const pidfile = join(tmpdir(), `turnserver-${port}.pid`);
  const options = {
    'listening-ip': '127.0.0.1',
    'relay-ip': '127.0.0.1',
    'listening-port': port,
    realm: 'dormelo',
    user: `${USER}:${PASSWORD}`,
    'log-file': 'stdout',
    pidfile,
  };
  const flags = ['-n', '--lt-cred-mech', '--allow-loopback-peers', '--no-cli', '--no-tls', '--no-dtls'];
  const given = Object.entries(options).map(([name, value]) => `--${name}=${value}`);
  // The shell's input closes with this process, however that ends, and the server must not outlive it.
  const script = '"$@" & read -r _; kill $!; wait';
  const child = spawn('sh', ['-c', script, 'sh', program, ...flags, ...given]);
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.on('data', (text) => {
      output += text;
    });
  }
  await vi.waitFor(() => {
    if (!output.includes('Total General servers')) throw new Error(`The TURN server does not start.\n${output}`);
  }, 10_000);
  return {
    credentials: { username: USER, credential: PASSWORD, urls: [`turn:127.0.0.1:${port}`] },
    async close(): Promise<void> {
      if (child.exitCode === null) {
        child.stdin.end();
        await once(child, 'exit');
      }
      await rm(pidfile, { force: true });
    },
  };
}
