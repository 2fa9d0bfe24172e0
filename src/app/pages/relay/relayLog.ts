// The relay service's log, read back line by line.
export const LOG_LEVELS = ['debug', 'info', 'warn', 'error'] as const;
export type LogLevel = (typeof LOG_LEVELS)[number];

export interface RelayLogEntry {
  raw: string;
  level: LogLevel;
  component: string;
  /** The ids of the cameras that it is about, in lower case. */
  cameras: string[];
}

const HEAD = /^\d{4}-\d\d-\d\dT[\d:.]+Z? (DEBUG|INFO|WARN|ERROR) \[([^\]]*)\] /;
const CAMERA = /\b(?:camera|for) ([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\b/gi;

/** A line without a head belongs to the one before it, as the lines of a stack trace do. */
export function parseRelayLog(text = ''): RelayLogEntry[] {
  let before: Omit<RelayLogEntry, 'raw'> = { level: 'info', component: '', cameras: [] };
  return text
    .split('\n')
    .filter(Boolean)
    .map((raw) => {
      const own = Array.from(raw.matchAll(CAMERA), ([, id = '']) => id.toLowerCase());
      const [, level, component = ''] = HEAD.exec(raw) ?? [];
      before = level
        ? { level: level.toLowerCase() as LogLevel, component, cameras: own }
        : { ...before, cameras: own.length ? own : before.cameras };
      return { raw, ...before };
    });
}

export const listLogCameras = (entries: readonly RelayLogEntry[]): string[] => [
  ...new Set(entries.flatMap(({ cameras }) => cameras)),
];

export function filterLogEntries(
  entries: readonly RelayLogEntry[],
  { level = 'debug', camera = '', search = '' }: { level?: string; camera?: string; search?: string } = {},
): RelayLogEntry[] {
  const rank = LOG_LEVELS.indexOf(level as LogLevel);
  const id = camera.toLowerCase();
  const wanted = search.trim().toLowerCase();
  return entries.filter(
    (entry) =>
      LOG_LEVELS.indexOf(entry.level) >= rank &&
      (!id || entry.cameras.includes(id)) &&
      (!wanted || entry.raw.toLowerCase().includes(wanted)),
  );
}
