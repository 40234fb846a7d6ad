import { z } from 'zod';
import { describeStringDefect } from './canonical-json.ts';

export const MAX_ID_LENGTH = 256;
export const MAX_LABEL_LENGTH = 256;
export const MAX_CURSOR_LENGTH = 1024;

/** The given rule, for text that the organisation's database can hold. */
export function storableText(rule: z.ZodString): z.ZodString {
  return rule.refine((text) => describeStringDefect(text) === null, {
    message: 'string contains characters the storage layer cannot represent',
  });
}

/** Id of an engine record, a device, a group or a preset. It is any text: into a path it goes by `pathSegment` only. */
export const opencodeIdSchema = storableText(z.string().min(1).max(MAX_ID_LENGTH));

export const labelField = storableText(z.string().min(1).max(MAX_LABEL_LENGTH));

/** A place in a paged list; only the server reads it. */
export const cursorField = storableText(z.string().min(1).max(MAX_CURSOR_LENGTH));

export const wholeNumber = z.int();

export const countSchema = z.int().min(0);

/** Milliseconds since the Unix epoch. */
export const msTimestamp = z.int();

/** The first value that stands in the list a second time, or null. */
export function firstDuplicate<Value extends string | number>(values: Iterable<Value>): Value | null {
  const seen = new Set<Value>();
  for (const value of values) {
    if (seen.has(value)) return value;
    seen.add(value);
  }
  return null;
}

export function distinctIds(max: number) {
  return z
    .array(opencodeIdSchema)
    .min(1)
    .max(max)
    .refine((ids) => firstDuplicate(ids) === null, { message: 'ids must be distinct' });
}

/** How many entries a page of a list holds; a URL query carries it as text. */
export function pageLimit(max: number, byDefault: number) {
  const decimalText = z.string().regex(/^\d{1,16}$/);
  return z
    .union([z.number(), decimalText.transform(Number)])
    .pipe(z.int().min(1).max(max))
    .default(byDefault);
}
