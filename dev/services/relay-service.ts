// A stand-in for the relay service: it speaks the whole line protocol and can be told to fail.
import { randomBytes } from 'node:crypto';
import { appendFileSync } from 'node:fs';
import { chmod, mkdir, rm, writeFile } from 'node:fs/promises';
import { createServer, type Socket } from 'node:net';
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import about from '../../package.json' with { type: 'json' };
import {
  type Auth,
  encode,
  lineReader,
  type Message,
  PROTOCOL_VERSION,
  proof,
  proofMatches,
  type Request,
  randomNonce,
} from '../../src/shared/ipc-protocol';
import { createLogger } from '../../src/shared/log';
import { relayPaths } from '../../src/shared/paths';
import type { RelayMethod, RelayStatus } from '../../src/shared/relay-status';
import { createRelayModel, type RelayModelOptions } from './relay-model';

/** What happens in place of a method's own doing, which is only late when there is nothing but a delay. */
export interface RelayAnswer {
  /** Milliseconds before anything else happens. */
  delay?: number;
  /** Pushed before the answer. */
  status?: Partial<RelayStatus>;
  result?: unknown;
  error?: { code: string; message: string };
  silent?: boolean;
  drop?: boolean;
}

export interface RelaySwitches {
  methods: Partial<Record<RelayMethod, RelayAnswer>>;
  /** "echo" sends the client's own proof back, as a program without the key could; "none" never says a word. */
  proof: 'right' | 'wrong' | 'echo' | 'none';
  /** One message at a time, all that are ready in one piece, or each in two, cut inside its first longer letter. */
  delivery: 'single' | 'joined' | 'split';
}
const quiet = (): RelaySwitches => ({ methods: {}, proof: 'right', delivery: 'single' });

export interface RelayServiceOptions
  extends Partial<
    Pick<RelayModelOptions, 'version' | 'user' | 'cameras' | 'devices' | 'cameraName' | 'onRelayOnline'>
  > {
  /** Takes `ipc.key`, the socket and `logs`; its path must be short. */
  folder: string;
  key?: Uint8Array;
  onChange?: (status: RelayStatus) => void;
}

export type RelayService = Awaited<ReturnType<typeof startRelayService>>;

/** Where a message is cut in two: after the first byte of a letter that has several, else in its middle. */
const cutOf = (bytes: Buffer) => bytes.findIndex((byte) => byte > 0x7f) + 1 || bytes.length >> 1;

/** Sends messages in order, and leaves the other side time to read each piece by itself. */
function createOutbox(socket: Socket, switches: RelaySwitches) {
  const waiting: string[] = [];
  let sending: Promise<void> | undefined;
  async function send() {
    await nextTurn();
    while (waiting.length && !socket.destroyed) {
      const bytes = Buffer.from(waiting.splice(0, switches.delivery === 'joined' ? waiting.length : 1).join(''));
      const cut = switches.delivery === 'split' ? cutOf(bytes) : bytes.length;
      for (const piece of [bytes.subarray(0, cut), bytes.subarray(cut)]) {
        if (!piece.length) continue;
        socket.write(piece);
        await nextTurn();
        await nextTurn(); // the first may come before the other side has had its turn
      }
    }
    sending = undefined;
  }
  return (message: Message): Promise<void> => {
    waiting.push(encode(message));
    sending ??= send();
    return sending;
  };
}

export async function startRelayService(options: RelayServiceOptions) {
  const { folder, key = randomBytes(32), version = about.version } = options;
  const paths = relayPaths({ env: { DM_HOME_DIR: folder } });
  const switches = quiet();
  const calls: (Partial<Auth> & Partial<Request>)[] = [];
  const sockets = new Set<Socket>();
  /** The outboxes of the proven connections. */
  const clients = new Map<Socket, ReturnType<typeof createOutbox>>();
  let closed = false;

  await mkdir(paths.logs, { recursive: true });
  await chmod(folder, 0o700); // the app trusts no key that others could replace
  await writeFile(paths.key, key, { mode: 0o600 });
  const log = createLogger('relay', {
    level: () => (model.status().debugLogging?.enabled ? 'debug' : 'info'),
    sink: { log: (line) => appendFileSync(paths.logFile, `${line}\n`) },
  });
  const model = createRelayModel({
    ...options,
    version,
    logFile: paths.logFile,
    log,
    onStatus(status) {
      for (const send of clients.values()) void send({ type: 'status', status });
      options.onChange?.(status);
    },
  });

  const drop = () => {
    for (const socket of sockets) socket.destroy();
  };

  async function answer(socket: Socket, { id, method, params }: Request) {
    log.debug(`Asked for ${method}`);
    const send = clients.get(socket);
    if (!Object.hasOwn(model.methods, method)) {
      return send?.({ id, error: { code: 'invalid', message: 'Unknown method' } });
    }
    const { delay, ...answer } = switches.methods[method as RelayMethod] ?? {};
    const told = Object.keys(answer).length ? answer : undefined;
    if (delay) await sleep(delay);
    if (told?.status) model.setStatus(told.status);
    if (told?.drop) return socket.destroy();
    if (told?.silent) return;
    if (told?.error) return send?.({ id, error: told.error });
    if (told) return send?.({ id, result: 'result' in told ? told.result : model.status() });
    try {
      const run = model.methods[method as RelayMethod] as (params: object) => unknown;
      await send?.({ id, result: run(params) });
    } catch (error) {
      const { code = 'failed', message } = error as NodeJS.ErrnoException;
      return send?.({ id, error: { code, message } });
    }
    if (method === 'restartForUpdate') {
      drop();
      model.setStatus({ version: (params as { version: string }).version });
    }
  }

  const server = createServer((socket) => {
    sockets.add(socket);
    socket.on('error', () => {}); // its end follows
    socket.on('close', () => {
      sockets.delete(socket);
      clients.delete(socket);
    });
    const send = createOutbox(socket, switches);
    const nonce = randomNonce();

    function authenticate(auth: Partial<Auth> | null) {
      const theirs = String(auth?.nonce);
      const echo = switches.proof === 'echo';
      if (!echo && !proofMatches(proof(key, 'client', nonce, theirs), auth?.proof)) return socket.destroy();
      const ours = switches.proof === 'wrong' ? randomNonce() : proof(key, 'server', theirs, nonce);
      void send({ type: 'ready', proof: echo ? String(auth?.proof) : ours });
      void send({ type: 'status', status: model.status() });
      clients.set(socket, send);
    }

    const read = lineReader(
      (message) => {
        calls.push(message as Request);
        if (clients.has(socket)) void answer(socket, message as Request);
        else authenticate(message as Auth);
      },
      () => socket.destroy(),
    );
    socket.on('data', read);
    if (switches.proof !== 'none') void send({ type: 'hello', v: PROTOCOL_VERSION, nonce });
  });
  await rm(paths.socket, { force: true }); // left behind by a killed run
  await new Promise<void>((done, fail) => server.once('error', fail).listen(paths.socket, done));
  model.start();

  return {
    status: model.status,
    setStatus: model.setStatus,
    switches,
    /** Every message received, the `auth` of each connection included. */
    calls,
    connections: () => sockets.size,
    /** Says anything at all to every proven connection. */
    say(message: unknown) {
      for (const send of clients.values()) void send(message as Message);
    },
    /** Ends all connections; the service goes on listening. */
    drop,
    /** Back to the first status and to no switches. */
    reset() {
      Object.assign(switches, quiet());
      calls.length = 0;
      model.reset();
    },
    close: () =>
      new Promise<void>((done) => {
        server.close(() => done());
        drop();
        if (!closed) model.stop();
        closed = true;
      }),
  };
}
