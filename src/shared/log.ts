import { redactFields, redactText } from './redact';

const LEVELS = new Map([
  ['debug', 10],
  ['info', 20],
  ['warn', 30],
  ['error', 40],
]);
const INFO = 20;

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';
type Write = (message: unknown, fields?: unknown) => void;

/** Writes one line for each event, without secrets. */
export interface Logger extends Record<LogLevel, Write> {
  child(name: string): Logger;
}

export interface LoggerOptions {
  /** A function is asked at every write, so that the level can change while the program runs. */
  level?: string | (() => string);
  sink?: Partial<Record<LogLevel | 'log', (line: string) => void>>;
}

const numberOf = (level: string): number => LEVELS.get(level) ?? INFO;

export function createLogger(component: string, options: LoggerOptions = {}): Logger {
  const { level = process.env.DM_LOG_LEVEL || 'info', sink = console } = options;

  const writer =
    (name: LogLevel): Write =>
    (message, fields) => {
      if (numberOf(name) < numberOf(typeof level === 'function' ? level() : level)) return;
      // A line break in a text from outside must not begin a line of its own.
      const text = redactText(message).replace(/[\r\n]+/g, ' ');
      const json = fields === undefined ? '' : ` ${JSON.stringify(redactFields(fields))}`;
      const line = `${new Date().toISOString()} ${name.toUpperCase()} [${component}] ${text}${json}`;
      (sink[name] ?? sink.log)?.call(sink, line);
    };

  return {
    debug: writer('debug'),
    info: writer('info'),
    warn: writer('warn'),
    error: writer('error'),
    child: (name) => createLogger(`${component}/${name}`, { level, sink }),
  };
}
