// The line protocol between the tray host and the relay service, for both ends: docs/relay-protocol.md.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { StringDecoder } from 'node:string_decoder';
import type { RelayStatus } from './relay-status';

export const PROTOCOL_VERSION = 1;
/** The longest unfinished line, in characters, that a reader holds. */
export const MAX_LINE = 1024 * 1024;
/** Begins every proof, so that the key can prove nothing outside this protocol. Both programs must have the same. */
export const PROTOCOL_LABEL = 'dormelo-desktop-relay-1';

export type Role = 'client' | 'server';

export interface Hello {
  type: 'hello';
  v: number;
  nonce: string;
}
export interface Auth {
  type: 'auth';
  nonce: string;
  proof: string;
}
export interface Ready {
  type: 'ready';
  proof: string;
}
export interface StatusPush {
  type: 'status';
  status: RelayStatus;
}
export interface Request {
  id: number;
  method: string;
  params: object;
}
export interface Reply {
  id: number;
  result?: unknown;
  error?: { code: string; message: string };
}
export type Message = Hello | Auth | Ready | StatusPush | Request | Reply;

export const randomNonce = () => randomBytes(24).toString('base64url');

/** Shows that the sender holds the key. Each side proves over the other's nonce first, then its own. */
export function proof(key: Uint8Array, role: Role, first: string, second: string): string {
  return createHmac('sha256', key).update([PROTOCOL_LABEL, role, first, second].join('\0')).digest('base64url');
}

export function proofMatches(expected: string, received: unknown): boolean {
  if (typeof received !== 'string') return false;
  const [ours, theirs] = [Buffer.from(expected), Buffer.from(received)];
  return ours.length === theirs.length && timingSafeEqual(ours, theirs);
}

/** JSON escapes line feeds inside texts, so a message is always one line. */
export const encode = (message: Message) => `${JSON.stringify(message)}\n`;

/** Takes the chunks of one connection. Whoever owns the connection closes it on any error. */
export function lineReader(onMessage: (message: unknown) => void, onError: (error: Error) => void) {
  const decoder = new StringDecoder('utf8');
  let buffer = '';
  return (chunk: Uint8Array) => {
    buffer += decoder.write(chunk);
    for (let end = buffer.indexOf('\n'); end >= 0; end = buffer.indexOf('\n')) {
      const line = buffer.slice(0, end);
      buffer = buffer.slice(end + 1);
      if (!line.trim()) continue;
      let message: unknown;
      try {
        message = JSON.parse(line);
      } catch {
        buffer = '';
        return onError(new Error('invalid message'));
      }
      onMessage(message);
    }
    if (buffer.length > MAX_LINE) {
      buffer = '';
      onError(new Error('message too long'));
    }
  };
}
