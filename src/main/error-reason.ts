/** What a log line says of an error. */
export function errorReason(err: unknown): string {
  const { code, message } = (err ?? {}) as Partial<NodeJS.ErrnoException>;
  return code || message || String(err);
}
