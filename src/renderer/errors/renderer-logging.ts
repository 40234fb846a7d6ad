/*
 * Gathers uncaught errors, unhandled rejections and `console.error` calls in the page and sends
 * them as error records over the bridge. Each source ends in `reportRendererError`, which turns
 * the value into a message and, for an `Error`, its stack.
 */
import type { InterfaceLogRecord } from '../../shared/interface-log-record.ts';
import { bridge, bridgeAvailable } from '../page-bridge.ts';

type LogFields = InterfaceLogRecord['fields'];

/** Forwards the page's errors to the main process's log for the life of the page. */
export function installRendererLogging(): void {
  window.addEventListener('error', (event) => {
    reportRendererError(event.error ?? event.message, { source: 'window.error' });
  });
  window.addEventListener('unhandledrejection', (event) => {
    reportRendererError(event.reason, { source: 'unhandledrejection' });
  });

  // Kept before the replacement: calling `console.error` from inside it would never end.
  const writeToConsole = console.error;
  console.error = (...values: unknown[]) => {
    writeToConsole.apply(console, values);
    // A single value goes on whole, so that an `Error` keeps its stack; several become one line,
    // as 'a', {x: 1}, 2n become 'a {"x":1} 2'.
    const value = values.length === 1 ? values[0] : values.map((each) => describeForLog(each).message).join(' ');
    reportRendererError(value, { source: 'console.error' });
  };
}

export function reportRendererError(value: unknown, fields: LogFields): void {
  if (!bridgeAvailable()) return;
  const described = describeForLog(value);
  try {
    bridge().log.record({ level: 'error', message: described.message, fields: { ...described.fields, ...fields } });
  } catch {
    // Forwarding a record never fails the caller, and a failure to log can't be logged.
  }
}

function describeForLog(value: unknown): { message: string; fields: LogFields } {
  if (value instanceof Error) return { message: `${value.name}: ${value.message}`, fields: { stack: value.stack } };
  return { message: textOf(value), fields: {} };
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'bigint') return value.toString();
  try {
    // `JSON.stringify` gives undefined for undefined, a function or a symbol, and throws on a
    // cycle; `String` steps in for both.
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
