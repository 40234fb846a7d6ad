import { z } from 'zod';
import { asJsonObject } from '../../contract/json-object.ts';

/** Whatever the page sends is taken for a text. */
export const anyText = z.coerce.string();

/** The same for these members of a record; an absent one is the empty text. */
export const withTexts = <Schema extends z.ZodType>(names: readonly string[], schema: Schema) =>
  z.preprocess((payload) => {
    const record = asJsonObject(payload);
    return { ...record, ...Object.fromEntries(names.map((name) => [name, String(record[name] ?? '')])) };
  }, schema);
