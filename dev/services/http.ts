// The part that the three HTTP services have in common: reading, logging, answering across origins, and failing.

import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import type { LogEntry, World } from './world';

const BODY_LIMIT = 16 * 1024 * 1024;

export interface HttpCall {
  /** "METHOD /path", for token requests followed by the grant. */
  name: string;
  method: string;
  path: string;
  query: Record<string, string>;
  /** Parsed when the content type is known, else the bytes. */
  body: unknown;
  request: IncomingMessage;
  response: ServerResponse;
}

export interface HttpService {
  origin: string;
  server: Server;
  close(): Promise<void>;
}

interface HttpOptions {
  service: LogEntry['service'];
  port: number;
  /** All paths lie under it; names in the log leave it out. */
  base?: string;
  methods: string;
  requestHeaders: string;
  exposedHeaders?: string;
  /** Headers of every answer, failures included. */
  headers?(): Record<string, string>;
  userid?(call: HttpCall): Promise<string | undefined>;
}

/** The app's pages in Electron and in the development shell, and pages that tests serve on this machine. */
export const isKnownOrigin = (origin: string | undefined): boolean =>
  origin === undefined ||
  origin === 'dormelo-desktop://app' ||
  origin === 'https://app.dormelo-desktop.localhost' ||
  /^http:\/\/(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/.test(origin);

export async function startHttp(
  world: World,
  options: HttpOptions,
  answer: (call: HttpCall) => unknown,
): Promise<HttpService> {
  const { base = '' } = options;

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { origin } = request.headers;
    if (!isKnownOrigin(origin)) return void response.writeHead(403).end();
    if (origin) response.setHeader('Access-Control-Allow-Origin', origin).setHeader('Vary', 'Origin');
    if (options.exposedHeaders) response.setHeader('Access-Control-Expose-Headers', options.exposedHeaders);
    for (const [header, value] of Object.entries(options.headers?.() ?? {})) response.setHeader(header, value);
    if (request.method === 'OPTIONS') {
      response.setHeader('Access-Control-Allow-Methods', options.methods);
      response.setHeader('Access-Control-Allow-Headers', options.requestHeaders);
      return void response.writeHead(204).end();
    }

    const url = new URL(request.url ?? '/', 'http://127.0.0.1');
    if (!url.pathname.startsWith(base)) return sendJson(response, 404, { message: 'Not found' });
    const bytes = await readBody(request);
    if (!bytes) return sendJson(response.setHeader('Connection', 'close'), 413, { message: 'Too large' });
    const method = request.method ?? 'GET';
    const path = url.pathname.slice(base.length) || '/';
    const body = await parseBody(bytes, request.headers['content-type'] ?? '');
    const grant = (body as { grant_type?: string } | undefined)?.grant_type;
    const name = [method, path, grant].filter(Boolean).join(' ');
    const call = { name, method, path, query: Object.fromEntries(url.searchParams), body, request, response };
    const { authorization, cookie, ...headers } = request.headers; // the log needs no tokens to say who called
    world.record({
      service: options.service,
      name,
      userid: await options.userid?.(call),
      query: call.query,
      headers,
      body,
    });

    let failure = world.takeFailure(name);
    while (failure?.held) {
      await once(world.news, 'switches');
      failure = world.takeFailure(name);
    }
    if (failure?.delay) await delay(failure.delay, undefined, { ref: false });
    if (failure?.end === 'closed') return void request.socket.destroy();
    if (failure?.end === 'silent') return;
    if (failure?.status) return sendJson(response, failure.status, failure.body);
    await answer(call);
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => {
      if (!response.headersSent) sendJson(response, 500, { message: String(error) });
      else response.destroy();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    server,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

export function sendJson(response: ServerResponse, status: number, body?: unknown): void {
  if (body === undefined || status === 304) return void response.writeHead(status).end();
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
}

/** The whole body, or nothing when it is too large. */
async function readBody(request: IncomingMessage): Promise<Buffer | undefined> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size > BODY_LIMIT) return undefined;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

async function parseBody(bytes: Buffer, type: string): Promise<unknown> {
  if (!bytes.length) return undefined;
  if (type.startsWith('application/x-www-form-urlencoded')) {
    return Object.fromEntries(new URLSearchParams(bytes.toString()));
  }
  if (type.startsWith('multipart/form-data')) {
    const form = await new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } }).formData();
    return Object.fromEntries(
      [...form].map(([name, value]) => [
        name,
        typeof value === 'string' ? value : { name: value.name, type: value.type, size: value.size },
      ]),
    );
  }
  if (!type.startsWith('application/json')) return bytes;
  try {
    return JSON.parse(bytes.toString());
  } catch {
    return bytes;
  }
}
