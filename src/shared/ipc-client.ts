// The tray host's side of the relay line protocol: one proven connection, and a client that keeps one alive.
import { EventEmitter } from 'node:events';
import { createConnection } from 'node:net';
import type { Duplex } from 'node:stream';
import type { CodedError } from './coded-error';
import { encode, lineReader, MAX_LINE, proof, proofMatches, randomNonce } from './ipc-protocol';
import { createLogger } from './log';
import { isPlainObject } from './plain-object';
import { readRelayStatus } from './read-relay-status';
import { describeError } from './redact';
import type { RelayParams, RelayResult, RelayStatus } from './relay-status';

export const CALL_TIMEOUT_MS = 30_000;
const HANDSHAKE_TIMEOUT_MS = 5000;
const FIRST_DELAY_MS = 1000;
const LONGEST_DELAY_MS = 30_000;

const log = createLogger('relay-client');

/** A failure of the connection, or one that the relay service answered. */
export class IpcError extends Error implements CodedError {
  override name = 'IpcError';
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}
const notRunning = (code: 'not-running' | 'connect-failed') => new IpcError(code, 'The relay service is not running');

export interface ConnectOptions {
  /** The path of a Unix socket, or the name of a Windows pipe. */
  socketPath: string;
  /** Gives the raw content of the key file. */
  readKey: () => Uint8Array;
  connect?: (socketPath: string) => Duplex;
  /** Asked before each attempt: whether it can be the service at all that answers there. */
  isInstalled?: () => boolean | Promise<boolean>;
  /** How long the handshake may take. */
  timeoutMs?: number;
}

interface PendingCall {
  resolve: (result: unknown) => void;
  reject: (error: IpcError) => void;
  timer: ReturnType<typeof setTimeout>;
}
type PendingCalls = Map<number, PendingCall>;

export function sendIpcCall(
  socket: Pick<Duplex, 'write'>,
  pending: PendingCalls,
  id: number,
  method: string,
  params: object,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const line = encode({ id, method, params }); // first, because it throws on what JSON cannot hold
    if (line.length > MAX_LINE) throw new IpcError('invalid', `${method} is too long for the relay service`);
    const timer = setTimeout(() => {
      pending.delete(id);
      reject(new IpcError('timeout', `${method} timed out`));
    }, CALL_TIMEOUT_MS);
    pending.set(id, { resolve, reject, timer });
    socket.write(line);
  });
}

/** One stream to the relay service. `connectOnce` gives it out only after the service has proven itself. */
export class RelayConnection {
  lastStatus?: RelayStatus;
  serverNonce = '';
  readonly #stream: Duplex;
  readonly #key: Uint8Array;
  readonly #events = new EventEmitter();
  readonly #pending: PendingCalls = new Map();
  #nextId = 1;
  #clientNonce = '';
  #ready = false;
  #closed = false;
  #handshakeTimer?: ReturnType<typeof setTimeout>;
  #settle: { resolve: () => void; reject: (error: IpcError) => void } = { resolve() {}, reject() {} };

  constructor(stream: Duplex, key: Uint8Array) {
    this.#stream = stream;
    this.#key = key;
  }

  /** Settles once: the first reason wins, whatever the closing stream reports after it. */
  handshake(timeoutMs: number): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#settle = { resolve, reject };
      this.#handshakeTimer = setTimeout(
        () => this.#refuse(new IpcError('timeout', 'The relay service did not answer')),
        timeoutMs,
      );
      const read = lineReader(
        (message) => this.#receive(message),
        () => this.close(),
      );
      this.#stream.on('data', read);
      this.#stream.on('error', (error: NodeJS.ErrnoException) => {
        const absent = error.code === 'ENOENT' || error.code === 'ECONNREFUSED';
        this.#refuse(notRunning(absent ? 'not-running' : 'connect-failed'));
      });
      this.#stream.on('close', () => this.#onClose());
    });
  }

  call<Name extends string>(method: Name, params?: RelayParams<Name>): Promise<RelayResult<Name>> {
    if (!this.#ready || this.#closed) {
      return Promise.reject(new IpcError('disconnected', 'Not connected to the relay service'));
    }
    const result = sendIpcCall(this.#stream, this.#pending, this.#nextId++, method, params ?? {});
    return result as Promise<RelayResult<Name>>;
  }

  /** Tells a late listener at once what it has missed: the first status often arrives together with `ready`. */
  on(event: 'status', handler: (status: RelayStatus) => void): void;
  on(event: 'close', handler: () => void): void;
  on(event: 'status' | 'close', handler: (status: RelayStatus) => void): void {
    this.#events.on(event, handler);
    if (event === 'status' && this.lastStatus) handler(this.lastStatus);
    if (event === 'close' && this.#ready && this.#closed) (handler as () => void)();
  }

  close(): void {
    this.#stream.destroy();
  }

  #receive(value: unknown): void {
    if (this.#stream.destroyed) return; // the rest of a chunk that held the reason to close
    const message = typeof value === 'object' ? (value as Partial<Record<string, unknown>> | null) : null;
    if (!this.#ready) {
      this.#authenticate(message);
    } else if (message?.type === 'status') {
      const status = readRelayStatus(message.status);
      if (!status) return;
      this.lastStatus = status;
      this.#events.emit('status', status);
    } else if (message) {
      this.#settleCall(message);
    }
  }

  #settleCall(message: Partial<Record<string, unknown>>): void {
    const id = message.id as number;
    const call = this.#pending.get(id);
    if (!call) return;
    this.#pending.delete(id);
    clearTimeout(call.timer);
    if (message.error) {
      const { code = 'failed', message: reason = '' } = isPlainObject(message.error) ? message.error : {};
      call.reject(new IpcError(String(code), String(reason)));
    } else {
      call.resolve(message.result);
    }
  }

  /** Nothing but the `auth` is sent before the service has proven that it holds the key. */
  #authenticate(message: Partial<Record<string, unknown>> | null): void {
    if (message?.type === 'hello' && typeof message.nonce === 'string' && !this.#clientNonce) {
      this.#clientNonce = randomNonce();
      this.serverNonce = message.nonce;
      const ours = proof(this.#key, 'client', this.serverNonce, this.#clientNonce);
      this.#stream.write(encode({ type: 'auth', nonce: this.#clientNonce, proof: ours }));
    } else if (
      message?.type === 'ready' &&
      this.#clientNonce &&
      proofMatches(proof(this.#key, 'server', this.#clientNonce, this.serverNonce), message.proof)
    ) {
      this.#ready = true;
      clearTimeout(this.#handshakeTimer);
      this.#settle.resolve();
    } else {
      this.#refuse(new IpcError('not-authentic', 'The relay endpoint did not prove it is the Radadaz Ozoraro service'));
    }
  }

  #refuse(reason: IpcError): void {
    clearTimeout(this.#handshakeTimer);
    this.#settle.reject(reason);
    this.close();
  }

  #onClose(): void {
    this.#closed = true;
    this.#refuse(new IpcError('not-authentic', 'The relay service closed the connection during the handshake'));
    for (const call of this.#pending.values()) {
      clearTimeout(call.timer);
      call.reject(new IpcError('disconnected', 'The relay service closed the connection'));
    }
    this.#pending.clear();
    if (this.#ready) this.#events.emit('close');
  }
}

function keyOf(readKey: () => Uint8Array): Uint8Array {
  let reason = 'empty';
  try {
    const key = readKey();
    if (key.length > 0) return key; // with an empty key anyone could prove anything
  } catch (error) {
    reason = (error as NodeJS.ErrnoException).code ?? (error as Error).message;
  }
  throw new IpcError('no-key', `Relay key not readable (${reason})`);
}

/** Opens one connection and verifies the service. Fails with an `IpcError`; the `signal` ends an attempt early. */
export async function connectOnce(options: ConnectOptions, signal?: AbortSignal): Promise<RelayConnection> {
  const { socketPath, readKey, isInstalled, connect = (path) => createConnection({ path }), timeoutMs } = options;
  const isThere = isInstalled
    ? await Promise.resolve()
        .then(isInstalled)
        .catch(() => false)
    : true;
  if (!isThere) throw notRunning('not-running');
  const key = keyOf(readKey);
  const connection = new RelayConnection(connect(socketPath), key);
  const abort = () => connection.close();
  signal?.addEventListener('abort', abort);
  try {
    await connection.handshake(timeoutMs ?? HANDSHAKE_TIMEOUT_MS);
  } finally {
    signal?.removeEventListener('abort', abort);
  }
  return connection;
}

interface ClientEvents {
  /** Without a connection the status is null. */
  status: [RelayStatus | null];
  connected: [];
  unavailable: [IpcError];
}

export interface Timers {
  setTimer: (run: () => void, ms: number) => unknown;
  clearTimer: (timer: unknown) => void;
}
const systemTimers: Timers = {
  setTimer: (run, ms) => setTimeout(run, ms),
  clearTimer: (timer) => clearTimeout(timer as NodeJS.Timeout),
};

/** Keeps a connection to the relay service alive from `start` to `stop`. */
export class RelayServiceClient extends EventEmitter<ClientEvents> {
  readonly options: ConnectOptions;
  connection?: RelayConnection;
  delay = FIRST_DELAY_MS;
  stopped = false;
  lastError?: IpcError;
  timer?: unknown;
  /** The attempt under way; there is never a second one, nor a retry timer beside it. */
  #attempt?: AbortController;
  readonly #timers: Timers;

  constructor(options: ConnectOptions, timers: Partial<Timers> = {}) {
    super();
    this.options = options;
    this.#timers = { ...systemTimers, ...timers };
  }

  start(): void {
    this.stopped = false;
    void this.attempt();
  }

  async attempt(): Promise<void> {
    if (this.stopped || this.#attempt || this.connection) return;
    this.#clearTimer();
    const attempt = new AbortController();
    this.#attempt = attempt;
    let connection: RelayConnection;
    try {
      connection = await connectOnce(this.options, attempt.signal);
    } catch (error) {
      if (this.#attempt !== attempt) return;
      this.#attempt = undefined;
      this.lastError = error as IpcError;
      this.schedule(); // before the event, so that a failing listener cannot end the retries
      this.#tell('unavailable', this.lastError);
      return;
    }
    if (this.#attempt !== attempt) return connection.close();
    this.#attempt = undefined;
    this.#use(connection);
  }

  schedule(): void {
    if (this.stopped) return;
    this.#clearTimer();
    this.timer = this.#timers.setTimer(() => {
      this.timer = undefined;
      void this.attempt();
    }, this.delay);
    this.delay = Math.min(this.delay * 2, LONGEST_DELAY_MS);
  }

  call<Name extends string>(method: Name, params?: RelayParams<Name>): Promise<RelayResult<Name>> {
    if (this.connection) return this.connection.call(method, params);
    const { lastError } = this;
    return Promise.reject(lastError ? new IpcError(lastError.code, lastError.message) : notRunning('not-running'));
  }

  stop(): void {
    this.stopped = true;
    this.#clearTimer();
    this.delay = FIRST_DELAY_MS;
    this.lastError = undefined;
    const { connection } = this;
    this.connection = undefined; // first, so that its end is no longer news
    connection?.close();
    const attempt = this.#attempt;
    this.#attempt = undefined;
    attempt?.abort();
  }

  /** A listener's fault must neither end the connection nor the app. */
  #tell<Name extends keyof ClientEvents>(event: Name, ...values: ClientEvents[Name]): void {
    for (const listener of this.rawListeners(event)) {
      try {
        (listener as (...values: unknown[]) => void)(...values);
      } catch (error) {
        log.error(`A listener of the relay service's '${event}' failed`, { error: describeError(error) });
      }
    }
  }

  #use(connection: RelayConnection): void {
    this.connection = connection;
    this.delay = FIRST_DELAY_MS;
    this.lastError = undefined;
    connection.on('close', () => {
      if (this.connection !== connection) return;
      this.connection = undefined;
      this.schedule();
      this.#tell('status', null);
    });
    connection.on('status', (status) => {
      if (this.connection === connection) this.#tell('status', status);
    });
    if (this.connection === connection) this.#tell('connected');
  }

  #clearTimer(): void {
    if (this.timer !== undefined) this.#timers.clearTimer(this.timer);
    this.timer = undefined;
  }
}
