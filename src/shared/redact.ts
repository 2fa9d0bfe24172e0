// Keeps secrets, addresses and connection descriptions out of the logs. Every pattern runs in linear time, since
// the texts come from outside: none may start a scan at each letter of a long word.

const REDACTED = '<redacted>';

const SDP =
  /\bv=0\b|a=(?:ice-ufrag|ice-pwd|fingerprint|candidate|rtpmap|fmtp|setup|mid)\b|candidate:\S|m=(?:audio|video|application)\s/;

// A password may hold blanks and a single quote mark, which elsewhere end the address.
const URLS = /(?<![a-z\d+.-])([\d+.-]*)([a-z][a-z\d+.-]*:\/\/(?:[^\s"<>/:]*:[^\r\n"<>/]*@|[^\s"<>/]*@)?[^\s"'<>]+)/gi;
const EMAILS = /(?<![^\s"'<>(),;:=[\]])[^\s"'<>(),;:=[\]@]+@(?:[\p{L}\d-]+\.)+\p{L}{2,}/gu;
const COOKIES = /\b((?:set-)?cookie)(?:\\*["'])?\s*[:=]\s*(?:\\*"[^"]*"|[^\r\n"]+)/gi;
/** With a colon it is an error's. */
const CODES = /(?<![a-z\d])code=[^\s,;&}"']+/gi;

const AUTHORIZATION = /\b(Bearer|Basic|Digest)\s+[^\s,]+/gi;

const INLINE_SECRET_KEYS = [
  'password',
  'passwd',
  'pwd',
  'pass',
  'token',
  'secret',
  'authorization',
  'api[-_]?key',
  'access[-_]?token',
  'refresh[-_]?token',
  'id[-_]?token',
  'code[-_]?verifier',
  'ice-pwd',
  'username',
  'response',
].join('|');
const DOUBLE_QUOTED = String.raw`"[^"\\]*(?:\\[^][^"\\]*)*"`;
const SINGLE_QUOTED = String.raw`'[^'\\]*(?:\\[^][^'\\]*)*'`;
// JSON inside JSON has a backslash before its quote marks.
const SECRET_VALUE = String.raw`(?:\\*["'])?\s*[=:]\s*(?:${DOUBLE_QUOTED}|${SINGLE_QUOTED}|\\+"[^"]*"|[^\s,;&}]+)`;
const INLINE_SECRETS = new RegExp(String.raw`(?<![a-z\d])(${INLINE_SECRET_KEYS})${SECRET_VALUE}`, 'gi');
/** The last word of a name such as `cameraPassword`. */
const CAMEL_CASE_SECRETS = new RegExp(
  String.raw`(?<=[a-z\d])(Password|Passwd|Pwd|Pass|Token|Secret|Authorization|Username)${SECRET_VALUE}`,
  'g',
);

const DOTTED_WORDS = /[\w-]+(?:\.[\w-]+)*/g;
const IPV4 = /\b\d{1,3}(?:\.\d{1,3}){3}\b/g;
const IPV6 = /(?<![\w:])(?:[\da-f]{0,4}:){2,7}[\da-f]{0,4}(?![\w:])/gi;

const SECRET_KEY_NAMES = new Set([
  'access_token',
  'accesstoken',
  'refresh_token',
  'refreshtoken',
  'id_token',
  'idtoken',
  'token',
  'code',
  'code_verifier',
  'password',
  'pass',
  'p',
  'u',
  'username',
  'user',
  'authorization',
  'cookie',
  'credential',
  'secret',
  'key',
  'private_key',
  'privatekey',
  'proof',
  'nonce',
]);
const MAX_DEPTH = 4;

export function redactText(text: unknown): string {
  return withoutSdp(String(text))
    .replace(URLS, (_, before, url) => before + redactUrl(url))
    .replace(COOKIES, `$1=${REDACTED}`)
    .replace(EMAILS, '<email>')
    .replace(CODES, `code=${REDACTED}`)
    .replace(AUTHORIZATION, `$1 ${REDACTED}`)
    .replace(INLINE_SECRETS, `$1=${REDACTED}`)
    .replace(CAMEL_CASE_SECRETS, `$1=${REDACTED}`)
    .replace(DOTTED_WORDS, withoutJwts)
    .replace(IPV4, '<ip>')
    .replace(IPV6, (run) => (run.includes('::') || run.split(':').length > 3 ? '<ip>' : run));
}

function withoutSdp(text: string): string {
  const start = text.search(SDP);
  return start < 0 ? text : `${text.slice(0, start)}<sdp removed>`;
}

/** A JSON Web Token is three words joined by dots, the first of which begins with "eyJ". */
function withoutJwts(dottedWords: string): string {
  const words = dottedWords.split('.');
  const kept: string[] = [];
  for (let index = 0; index < words.length; index++) {
    const word = words[index] ?? '';
    const start = index + 2 < words.length ? word.search(/\beyJ[\w-]/) : -1;
    if (start < 0) {
      kept.push(word);
    } else {
      kept.push(`${word.slice(0, start)}<jwt>`);
      index += 2;
    }
  }
  return kept.join('.');
}

/** Leaves the scheme, and whether there is a path. */
export function redactUrl(value: unknown): string {
  try {
    const { protocol, pathname } = new URL(String(value));
    return `${protocol}//<host>${pathname === '' || pathname === '/' ? '' : '/…'}`;
  } catch {
    return '<url>';
  }
}

/** A copy without secrets, for the log. */
export function redactFields(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return redactText(value);
  if (typeof value !== 'object' || value === null) return value;
  if (depth > MAX_DEPTH) return '<…>';
  if (Array.isArray(value)) return value.map((item) => redactFields(item, depth + 1));
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [
      key,
      SECRET_KEY_NAMES.has(key.toLowerCase()) ? REDACTED : redactFields(item, depth + 1),
    ]),
  );
}

/** An error in one line, without its stack. */
export function describeError(err: unknown): string {
  if (err === undefined || err === null) return 'unknown error';
  const { name, code, status, message } = err as Partial<Record<'name' | 'code' | 'status' | 'message', unknown>>;
  return [name || 'Error', code, status && `status ${status}`, message && redactText(message)]
    .filter(Boolean)
    .join(': ');
}
