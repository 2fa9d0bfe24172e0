/*
 * Pins down the relay line protocol from both ends: how a reader cuts chunks into messages, and
 * how proofs and nonces are made. Reader cases go through one helper that feeds a fresh reader
 * chunk by chunk. The handshake case takes its key, nonces and proofs from the documentation page,
 * so code and page must change together.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { encode, lineReader, MAX_LINE, PROTOCOL_LABEL, proof, proofMatches, randomNonce } from './ipc-protocol';

/** Everything that a reader reports, errors as their message, after each of the chunks. */
function read(...chunks: (string | Uint8Array)[]) {
  const reports: unknown[] = [];
  const feed = lineReader(
    (message) => reports.push(message),
    (error) => reports.push(error.message),
  );
  return chunks.map((chunk) => {
    feed(Buffer.from(chunk));
    // Emptying the list here gives each chunk only its own reports, which shows when a message
    // came out.
    return reports.splice(0);
  });
}
/**
 * The ü takes bytes 2 and 3, so a cut at 3 splits it.
 */
const letters = Buffer.from('"Küche"\n');

// An opening quote plus MAX_LINE - 1 letters is exactly MAX_LINE and still held; one more is
// reported and dropped, and the reader goes on.
test.each([
  ['two lines in one chunk, in order', ['{"a":1}\n{"b":2}\n'], [[{ a: 1 }, { b: 2 }]]],
  ['blank lines between messages', ['\n  \n1\n\r\n"two"\n'], [[1, 'two']]],
  ['a message in three chunks', ['{"a"', ':1', '}\n'], [[], [], [{ a: 1 }]]],
  ['a letter cut in two', [letters.subarray(0, 3), letters.subarray(3)], [[], ['Küche']]],
  ['nothing after a bad line', ['1\n{bad\n2\n3\n4'], [[1, 'invalid message']]],
  ['the longest unfinished line', [`"${'x'.repeat(MAX_LINE - 1)}`, '"\n'], [[], ['x'.repeat(MAX_LINE - 1)]]],
  ['one letter more', ['x'.repeat(MAX_LINE + 1), '1\n'], [['message too long'], [1]]],
])('reads %s', (_title, chunks, expected) => {
  expect(read(...chunks)).toEqual(expected);
});

test('a message with line feeds is one line', () => {
  const line = encode({ id: 1, error: { code: 'failed', message: 'two\nlines' } });
  expect(line.indexOf('\n')).toBe(line.length - 1);
  expect(read(line)).toEqual([[{ id: 1, error: { code: 'failed', message: 'two\nlines' } }]]);
});

test('the documented handshake holds', () => {
  const page = readFileSync('docs/relay-protocol.md', 'utf8');
  const [hello, auth, ready] = ['hello', 'auth', 'ready'].map((type) =>
    JSON.parse(page.match(new RegExp(`{"type":"${type}".*}`))?.[0] ?? 'null'),
  );
  const key = Buffer.from(page.match(/`([0-9a-f]{64})`/)?.[1] ?? '', 'hex');
  expect(page).toContain(`\`${PROTOCOL_LABEL}\``);
  expect(proof(key, 'client', hello.nonce, auth.nonce)).toBe(auth.proof);
  expect(proof(key, 'server', auth.nonce, hello.nonce)).toBe(ready.proof);
});

test('only an equal text matches a proof', () => {
  const expected = proof(Buffer.from('key'), 'server', randomNonce(), randomNonce());
  expect(expected).toMatch(/^[\w-]{43}$/);
  expect(proofMatches(expected, `${expected}`)).toBe(true);
  // The 'é' is one character but two bytes; lengths are compared in bytes, because timingSafeEqual
  // throws when they differ.
  const others = [undefined, null, 43, [expected], '', expected.slice(1), `${expected}=`, expected.toLowerCase(), 'é'];
  expect(others.filter((received) => proofMatches(expected, received))).toEqual([]);
});

test('nonces are new each time', () => {
  const nonces = Array.from({ length: 100 }, randomNonce);
  expect(new Set(nonces).size).toBe(100);
  // 24 random bytes make 32 base64url characters, without padding.
  expect(nonces.filter((nonce) => !/^[\w-]{32}$/.test(nonce))).toEqual([]);
});
