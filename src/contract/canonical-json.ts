/// <reference lib="es2024.string" />

import { z } from 'zod';
import { isJsonObject, type JsonObject } from './json-object.ts';

/** Deepest level at which a value may stand; the top value is level 1. */
export const MAX_JSON_DEPTH = 128;

export type JsonPath = (string | number)[];

/** Why a value has no canonical text, and where. */
export interface JsonDefect {
  message: string;
  path: JsonPath;
}

export class JsonDefectError extends Error {
  override readonly name = 'JsonDefectError';
  readonly defect: JsonDefect;

  constructor(defect: JsonDefect) {
    super(`canonicalize: ${defect.message}${defect.path.length > 0 ? ` at ${defect.path.join('.')}` : ''}`);
    this.defect = defect;
  }
}

const USE_WIRE_NORMALIZE = 'pass the value through wireNormalize() first';

/** What keeps a text from being stored, or null. */
export function describeStringDefect(text: string): string | null {
  // Both built-ins read whole words at a time; the slow scan only names what they found.
  if (text.isWellFormed() && !text.includes('\0')) return null;
  for (let i = 0; i < text.length; i += 1) {
    const unit = text.charCodeAt(i);
    if (unit === 0) return 'a NUL character';
    if (unit < 0xd800 || unit > 0xdfff) continue;
    if (unit > 0xdbff) return 'an unpaired low surrogate';
    const next = text.charCodeAt(i + 1);
    if (!(next >= 0xdc00 && next <= 0xdfff)) return 'an unpaired high surrogate';
    i += 1;
  }
  return null;
}

/**
 * Checks `value`, which stands at level `depth`, and appends its canonical text to `out`, if there is one.
 * Gives false, and writes nothing, for an absent value; throws at the first defect.
 */
export function encodeCanonical(value: unknown, depth: number, path: JsonPath, out: string[] | null): boolean {
  check(value, depth, path);
  if (value === undefined) return false;
  out?.push(canonicalText(value));
  return true;
}

function check(value: unknown, depth: number, path: JsonPath): void {
  if (depth > MAX_JSON_DEPTH) refuse(`nesting exceeds ${MAX_JSON_DEPTH} levels`, path);
  switch (typeof value) {
    case 'undefined':
    case 'boolean':
      return;
    case 'number':
      if (!Number.isFinite(value)) refuse(`non-finite number ${value}`, path);
      return;
    case 'string': {
      const defect = describeStringDefect(value);
      if (defect !== null) refuse(`string contains ${defect}`, path);
      return;
    }
    case 'bigint':
    case 'function':
    case 'symbol':
      refuse(`unsupported value type "${typeof value}"`, path);
      break;
    case 'object':
      if (value === null) return;
      if ('toJSON' in value && typeof value.toJSON === 'function') {
        refuse(`callable toJSON; ${USE_WIRE_NORMALIZE}`, path);
      }
      if (Array.isArray(value)) checkList(value, depth, path);
      else checkRecord(value, depth, path);
  }
}

function checkList(list: unknown[], depth: number, path: JsonPath): void {
  if (Object.getPrototypeOf(list) !== Array.prototype) refuse(`unsupported value type "${classLabel(list)}"`, path);
  for (let i = 0; i < list.length; i += 1) {
    path.push(i);
    check(storedMember(list, i, path), depth + 1, path);
    path.pop();
  }
}

function checkRecord(record: object, depth: number, path: JsonPath): void {
  const prototype = Object.getPrototypeOf(record);
  if (prototype !== Object.prototype && prototype !== null) {
    refuse(`unsupported value type "${classLabel(record)}"`, path);
  }
  for (const key of Object.keys(record).sort()) {
    path.push(key);
    const defect = describeStringDefect(key);
    if (defect !== null) refuse(`key contains ${defect}`, path);
    check(storedMember(record, key, path), depth + 1, path);
    path.pop();
  }
}

/** Reads a member without running a getter. */
function storedMember(holder: object, key: string | number, path: JsonPath): unknown {
  const descriptor = Object.getOwnPropertyDescriptor(holder, key);
  if (descriptor?.get !== undefined || descriptor?.set !== undefined) {
    refuse(`accessor property; ${USE_WIRE_NORMALIZE}`, path);
  }
  return descriptor?.value;
}

function refuse(message: string, path: JsonPath): never {
  throw new JsonDefectError({ message, path: [...path] });
}

function classLabel(value: object): string {
  const prototype = Object.getPrototypeOf(value);
  if (prototype === null) return 'null-prototype object';
  const name: unknown = prototype.constructor?.name;
  return typeof name === 'string' && name !== '' ? name : 'non-plain object';
}

/** Keys that an object doesn't list, or doesn't even keep, in the order in which they were added. */
const UNORDERED_KEY = /^(?:\d|__proto__$)/;

/** The text of a checked value: the platform's writer differs from the canonical one only in the order of keys. */
function canonicalText(value: unknown): string {
  let marked = false;
  const inKeyOrder = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(inKeyOrder);
    if (!isJsonObject(value)) return value;
    const ordered: JsonObject = {};
    for (const key of Object.keys(value).sort()) {
      const unordered = UNORDERED_KEY.test(key);
      marked ||= unordered;
      // No checked text holds a NUL, so it can mark the key as an ordinary one until the text is written.
      ordered[unordered ? `\0${key}` : key] = inKeyOrder(value[key]);
    }
    return ordered;
  };
  const text = JSON.stringify(inKeyOrder(value));
  return marked ? text.replaceAll('"\\u0000', '"') : text;
}

/** The one text of a value: RFC 8785, for hashing and comparing on both sides of the wire. */
export function canonicalize(value: unknown): string {
  const out: string[] = [];
  if (!encodeCanonical(value, 1, [], out)) throw new Error('canonicalize: value is undefined');
  return out.join('');
}

export function describeJsonDefect(value: unknown): JsonDefect | null {
  try {
    encodeCanonical(value, 1, [], null);
    return null;
  } catch (error) {
    if (error instanceof JsonDefectError) return error.defect;
    throw error;
  }
}

/** Turns dates and other host values into the plain data that `canonicalize` asks for. */
export function wireNormalize(value: unknown): unknown {
  const text = JSON.stringify(value) as string | undefined;
  if (text === undefined) throw new Error('wireNormalize: value is not JSON-serializable');
  return JSON.parse(text);
}

/** An object as it came: nothing is checked, copied, stripped or reordered. */
export const jsonObjectSchema = z.custom<JsonObject>(isJsonObject, { message: 'must be a JSON object', abort: true });

/** A record of another program, kept verbatim, that can be stored and hashed the same way on both sides. */
export const rawJsonSchema = z.custom<JsonObject>().superRefine(checkRawJson);

export function checkRawJson(value: unknown, issues: z.RefinementCtx): void {
  if (!isJsonObject(value)) {
    issues.addIssue({ code: 'custom', message: 'raw must be a JSON object', continue: false });
    return;
  }
  const defect = describeJsonDefect(value);
  if (defect !== null) {
    issues.addIssue({ code: 'custom', path: defect.path, message: `raw is not canonicalizable: ${defect.message}` });
  }
}

export const sha256Hex = z.string().regex(/^[0-9a-f]{64}$/);
