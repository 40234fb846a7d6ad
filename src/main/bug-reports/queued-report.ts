import { z } from 'zod';
import { bugReportKindSchema } from '../../contract/bug-reports.ts';
import { dictionary } from '../../contract/dictionary.ts';
import { countSchema, msTimestamp } from '../../contract/fields.ts';

export const queuedReportSchema = z.object({
  /** Names the report's files. */
  id: z.uuid(),
  createdAtMs: msTimestamp,
  kind: z.enum(['manual', 'automatic']),
  message: z.string().optional(),
  reportKind: bugReportKindSchema.optional(),
  deviceId: z.string().optional(),
  facts: dictionary(z.unknown()),
  clientTimeMs: msTimestamp,
  attempts: countSchema,
  /** The server's id of the report, once it has the report. */
  remoteId: z.string().optional(),
  /** Shown to the person. */
  code: z.string().optional(),
  sentryEventId: z.string().optional(),
});

/** A report on its way to the server. */
export type QueuedReport = Readonly<z.infer<typeof queuedReportSchema>>;
