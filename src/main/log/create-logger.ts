import type { LogFields, Logger } from './logger.ts';
import { safeValue } from './safe-value.ts';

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

function logLine(record: Readonly<Record<string, string>>, fields: LogFields): string {
  try {
    return JSON.stringify({ ...(safeValue(fields) as LogFields), ...record });
  } catch {
    return JSON.stringify({ ...record, fields_dropped: true });
  }
}
