/*
 * Turns an untyped report from the page into a log record and writes it through the given logger.
 * A payload that is no object, or has no message text, writes nothing and gives null.
 */
import { isJsonObject } from '../../contract/json-object.ts';
import type { InterfaceLogRecord } from '../../shared/interface-log-record.ts';
import type { Logger } from './logger.ts';

const MAX_MESSAGE_CHARS = 4000;
const MAX_FIELDS_CHARS = 8000;

/** What the interface page reports, cut to size; null when it is no record. */
function sanitiseRendererRecord(payload: unknown): InterfaceLogRecord | null {
  if (!isJsonObject(payload)) return null;
  const { level, message, fields } = payload;
  if (typeof message !== 'string' || message === '') return null;
  // Any level but "warn" becomes "error", also "info" or a missing one.
  return {
    level: level === 'warn' ? level : 'error',
    message: message.length > MAX_MESSAGE_CHARS ? `${message.slice(0, MAX_MESSAGE_CHARS)}… [truncated]` : message,
    fields: fieldsWithinLimit(fields),
  };
}

/** Gives what was written; null when nothing was. */
export function recordFromRenderer(payload: unknown, logger: Logger): InterfaceLogRecord | null {
  const record = sanitiseRendererRecord(payload);
  if (record) logger[record.level](record.message, record.fields);
  return record;
}

function fieldsWithinLimit(fields: unknown): Readonly<Record<string, unknown>> {
  if (!isJsonObject(fields)) return {};
  try {
    // Fields are kept whole or replaced by their size, never cut. A value that JSON can't write,
    // such as a bigint, throws here and leaves no fields.
    const size = JSON.stringify(fields).length;
    return size > MAX_FIELDS_CHARS ? { oversized: size } : fields;
  } catch {
    return {};
  }
}
