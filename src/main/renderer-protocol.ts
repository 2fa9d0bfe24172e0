// The app's pages come from its own URL scheme: one stable origin for the servers' lists, and no access to other files.
import { realpathSync, statSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { RENDERER_ORIGIN } from '../shared/config';

export const [SCHEME, HOST] = RENDERER_ORIGIN.split('://') as [string, string];

const HTML = 'text/html; charset=utf-8';
const TYPES = new Map([
  ['.html', HTML],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.ico', 'image/x-icon'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
  ['.ttf', 'font/ttf'],
  ['.json', 'application/json'],
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
  ['.map', 'application/json'],
]);

export interface PolicyOptions {
  apiBase: string;
  issuer: string;
  /** Takes the window's telemetry. */
  collector: string;
  extraConnect?: readonly string[];
}

/** Scripts come from the app alone, and connections go to its own servers alone. */
export function contentSecurityPolicy({ apiBase, issuer, collector, extraConnect = [] }: PolicyOptions): string {
  const api = new URL(apiBase);
  const connect = [
    "'self'",
    api.origin,
    `${api.protocol === 'https:' ? 'wss:' : 'ws:'}//${api.host}`,
    new URL(issuer).origin,
    new URL(collector).origin,
    ...extraConnect,
  ];
  return [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "media-src 'self' blob: data:",
    "font-src 'self' data:",
    `connect-src ${connect.join(' ')}`,
    "frame-src 'none'",
    "object-src 'none'",
    "base-uri 'self'",
  ].join('; ');
}

/** Whether the address is one of the app's own pages. Its `origin` can't tell: in Node it is "null" for this scheme. */
export function isAppUrl(address: string | undefined): boolean {
  if (!address || !URL.canParse(address)) return false;
  const { protocol, host } = new URL(address);
  return protocol === `${SCHEME}:` && host === HOST;
}

export interface RendererFile {
  file: string;
  type: string;
}

/** The file that an address of the app names, whether it exists or not; nothing for any other address. */
export function resolveRendererFile(requestUrl: string, rootDir: string): RendererFile | undefined {
  if (!isAppUrl(requestUrl)) return undefined;
  let path: string;
  try {
    path = decodeURIComponent(new URL(requestUrl).pathname);
  } catch {
    return undefined; // a malformed escape
  }
  if (path.includes('\0')) return undefined;
  const root = resolve(rootDir);
  const file = resolve(root, path === '' || path === '/' ? 'index.html' : path.replace(/^\/+/, ''));
  if (file !== root && !file.startsWith(root + sep)) return undefined;
  return { file, type: TYPES.get(extname(file).toLowerCase()) ?? 'application/octet-stream' };
}

/** Whether it is a file that really lies below the folder, and not behind a link that leads out of it. */
function isFileBelow(folder: string, path: string): boolean {
  try {
    const real = realpathSync(path);
    return real.startsWith(realpathSync(folder) + sep) && statSync(real).isFile();
  } catch {
    return false;
  }
}

/** Answers every request of the scheme; what names no file gets the window's page, whose router reads the path. */
export function createHandler(rootDir: string, policy: string, fetchFile: (url: string) => Promise<Response>) {
  const page: RendererFile = { file: join(rootDir, 'index.html'), type: HTML };
  return async (request: Request): Promise<Response> => {
    const named = resolveRendererFile(request.url, rootDir);
    const { file, type } = named && isFileBelow(rootDir, named.file) ? named : page;
    const { body } = await fetchFile(pathToFileURL(file).href);
    return new Response(body, {
      headers: { 'Content-Type': type, 'Content-Security-Policy': policy, 'X-Content-Type-Options': 'nosniff' },
    });
  };
}
