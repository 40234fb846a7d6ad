import { z } from 'zod';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { Logger } from '../../log/logger.ts';

/** A list of the server's records without those that can't be read: they are named in the log, once. */
export function readableRecords<Value>(record: z.ZodType<Value>, kind: string, logger: Logger): z.ZodType<Value[]> {
  const named = new Set<string>();
  const nameOnce = (entry: unknown, { issues }: z.ZodError) => {
    const [issue] = issues;
    const name = `${kind} ${String(asJsonObject(entry).id ?? 'without an id')}`;
    if (named.has(name)) return;
    named.add(name);
    logger.warn(`The server's ${name} can't be read and is left out: ${issue?.path.join('.')}: ${issue?.message}`);
  };
  return z.array(z.unknown()).transform((entries) =>
    entries.flatMap((entry) => {
      const read = record.safeParse(entry);
      if (read.success) return [read.data];
      nameOnce(entry, read.error);
      return [];
    }),
  );
}
