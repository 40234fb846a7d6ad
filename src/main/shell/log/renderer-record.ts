/*
 * Checks a record of unknown shape from the page, refuses it when it has no text, and hands the
 * rest to the logger with message and fields limited separately.
 */
import { isJsonObject } from '../../../contract/json-object.ts';
import type { Logger } from './logger.ts';

const MAX_MESSAGE_CHARS = 4000;
const MAX_FIELDS_CHARS = 8000;

/** Writes what the interface page reports, cut to size. False when the record was refused. */
export function recordFromRenderer(payload: unknown, logger: Logger): boolean {
  if (!isJsonObject(payload)) return false;
  const { level, message, fields } = payload;
  if (typeof message !== 'string' || message === '') return false;
  const text = message.length > MAX_MESSAGE_CHARS ? `${message.slice(0, MAX_MESSAGE_CHARS)}… [truncated]` : message;
  // Any level other than 'warn', a missing one included, is logged as an error.
  logger[level === 'warn' ? 'warn' : 'error'](text, fieldsWithinLimit(fields));
  return true;
}

function fieldsWithinLimit(fields: unknown): Readonly<Record<string, unknown>> {
  if (!isJsonObject(fields)) return {};
  // Stringifying throws on a cycle or a BigInt; the message is then still logged, without its
  // fields.
  try {
    const size = JSON.stringify(fields).length;
    // Fields that take 9000 characters as JSON are replaced by { oversized: 9000 }.
    return size > MAX_FIELDS_CHARS ? { oversized: size } : fields;
  } catch {
    return {};
  }
}
