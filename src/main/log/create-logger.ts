import { cutText } from '../../shared/cut-text.ts';
import type { LogFields, Logger } from './logger.ts';

export type LogSink = (line: string) => void;

let activeSink: LogSink = (line) => console.log(`[orvanta] ${line}`);

/** Loggers that were given no sink of their own write here from now on, also those made earlier. */
export function useSink(sink: LogSink): void {
  activeSink = sink;
}

export function createLogger(module: string, sink?: LogSink): Logger {
  const write = (level: 'info' | 'warn' | 'error', message: string, fields: LogFields = {}) =>
    (sink ?? activeSink)(logLine({ time: new Date().toISOString(), level, module, message }, fields));
  return {
    info: (message, fields) => write('info', message, fields),
    warn: (message, fields) => write('warn', message, fields),
    error: (message, fields) => write('error', message, fields),
  };
}

/** The fixed fields win over those of a call. */
export function withFields(logger: Logger, fixed: LogFields): Logger {
  return {
    info: (message, fields) => logger.info(message, { ...fields, ...fixed }),
    warn: (message, fields) => logger.warn(message, { ...fields, ...fixed }),
    error: (message, fields) => logger.error(message, { ...fields, ...fixed }),
  };
}

const MAX_LINE_CHARS = 8000;
/** What a text keeps in a line that would be longer. */
const KEPT_TEXT_CHARS = 2000;

function logLine(record: Readonly<Record<string, string>>, fields: LogFields): string {
  try {
    const whole = { ...(safeValue(fields) as LogFields), ...record };
    const line = JSON.stringify(whole);
    if (line.length <= MAX_LINE_CHARS) return line;
    const shorter = JSON.stringify(whole, cutLongText);
    if (shorter.length <= MAX_LINE_CHARS) return shorter;
  } catch {
    // Fields that can't be read are dropped, as are too many.
  }
  return JSON.stringify({ ...record, fields_dropped: true }, cutLongText);
}

function cutLongText(_: string, value: unknown): unknown {
  if (typeof value !== 'string' || value.length <= KEPT_TEXT_CHARS) return value;
  return `${cutText(value, KEPT_TEXT_CHARS)}… [truncated]`;
}

/** The same value in a form that JSON can write; a record or list that was met before in it becomes "[circular]". */
function safeValue(value: unknown, met = new WeakSet<object>()): unknown {
  if (typeof value === 'bigint') return value.toString();
  if (typeof value === 'function') return `[function ${value.name || 'anonymous'}]`;
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? String(value) : value.toISOString();
  if (value instanceof Error) return { name: value.name, message: value.message, stack: value.stack };
  if (met.has(value)) return '[circular]';
  met.add(value);
  if (Array.isArray(value)) return value.map((item) => safeValue(item, met));
  const entries = Object.entries(value);
  if (entries.length === 0 && !isPlain(value)) return String(value);
  return Object.fromEntries(entries.map(([key, entry]) => [key, safeValue(entry, met)]));
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

type ConsoleStream = Pick<NodeJS.EventEmitter, 'on' | 'listeners' | 'listenerCount'>;

/** Whoever started the program may close its console: that is no reason to end. */
export function guardConsoleStreams(streams: readonly ConsoleStream[]): void {
  for (const stream of streams) {
    if (!stream.listeners('error').includes(passOverClosedConsole)) stream.on('error', passOverClosedConsole);
  }
}

function passOverClosedConsole(this: ConsoleStream, error: NodeJS.ErrnoException): void {
  if (error.code === 'EIO' || error.code === 'EPIPE') return;
  if (this.listenerCount('error') === 1) throw error;
}
