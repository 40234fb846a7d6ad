import type { JsonObject } from '../../../contract/json-object.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';

const LEADING_TIME = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d+)?(?:Z|[+-]\d{2}:\d{2})) /;

/** The fields of a line that is a record. */
export function recordOf(line: string): JsonObject | null {
  return line.startsWith('{') ? jsonObjectIn(line) : null;
}

/** When the line was written, in milliseconds; null when it doesn't say. */
export function timeOf(line: string, record: JsonObject | null): number | null {
  const leading = LEADING_TIME.exec(line)?.[1];
  const time = leading ?? record?.time;
  const moment = typeof time === 'string' ? Date.parse(time) : time;
  return typeof moment === 'number' && Number.isFinite(moment) ? moment : null;
}
