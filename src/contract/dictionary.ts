import { z } from 'zod';
import { isJsonObject } from './json-object.ts';

/**
 * An object whose keys are data. `z.record` drops a key "__proto__"; here it stays a key like any other,
 * and none of them is ever assigned to an object.
 */
export function dictionary<Value extends z.ZodType>(value: Value, key: z.ZodString = z.string()) {
  return z
    .custom<Record<string, z.input<Value>>>(isJsonObject, 'must be an object')
    .transform((record) => new Map(Object.entries(record)))
    .pipe(z.map(key, value))
    .transform((entries): Record<string, z.output<Value>> => Object.fromEntries(entries));
}
