import { asJsonObject, isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { refusal } from '../../shared/result.ts';
import { NOT_VALID_JSON } from '../refusal-phrases.ts';
import { type JsonReading, repairJson } from './repair-json.ts';

/** The rest are lists. */
const RECORD_FIELDS: readonly string[] = ['values', 'slices'];

/** Without a field the whole dashboard is meant, here and below. */
export function notJsonReason(field: string | undefined, reason: string): string {
  if (field === undefined) return `the spec is a string but ${NOT_VALID_JSON} (${reason}); send it as a JSON object`;
  const form = RECORD_FIELDS.includes(field) ? 'object' : 'array';
  return `${field}: is a string but ${NOT_VALID_JSON} (${reason}); send ${field} as a JSON ${form}, not as a string`;
}

/** Reads a field that a model has sent as the text of its JSON. */
export function readJsonField(field: string | undefined, raw: string): JsonReading {
  const read = repairJson(raw, { field });
  if (!read.ok) return refusal(notJsonReason(field, read.reason));
  const notes = read.repaired.map((note) => `${field ?? 'spec'}: ${note}`);
  return { ...read, repaired: [`${field ?? 'the spec'} was a JSON string; parsed it`, ...notes] };
}

/** Reads a dashboard as a model has sent it: a record, or the text of one that may be damaged. Its form isn't checked. */
export function readSpecInput(input: unknown): JsonReading {
  const read: JsonReading =
    typeof input === 'string' ? readJsonField(undefined, input) : { ok: true, value: input, repaired: [], cut: false };
  if (!read.ok || !isJsonObject(read.value) || read.value.version !== '2') return read;
  return {
    ...read,
    value: { ...read.value, version: 2 },
    repaired: [...read.repaired, 'version: was the text "2"; read it as the number 2'],
  };
}

/** A dashboard as it was sent, to look into; what can't be read is empty. */
export function writtenSpec(input: unknown): Readonly<JsonObject> {
  const read = readSpecInput(input);
  return asJsonObject(read.ok ? read.value : null);
}

/** Calls that are about the same dashboard have the same key: a new one is known by its title. */
export function dashboardOfCall({ artifactId, spec }: Readonly<JsonObject>): string {
  if (typeof artifactId === 'string' && artifactId !== '') return `id:${artifactId}`;
  const { title } = writtenSpec(spec);
  return `new:${typeof title === 'string' ? title.trim() : ''}`;
}
