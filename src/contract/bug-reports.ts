import { z } from 'zod';
import { BUG_REPORT_MAX_MESSAGE_CHARS } from './bug-report-limits.ts';
import { dictionary } from './dictionary.ts';
import { countSchema, msTimestamp, wholeNumber } from './fields.ts';

export const BUG_REPORT_KINDS = ['problem', 'wish'] as const;
export const bugReportKindSchema = z.enum(BUG_REPORT_KINDS);
export type BugReportKind = z.infer<typeof bugReportKindSchema>;
export const DEFAULT_BUG_REPORT_KIND: BugReportKind = 'problem';

/** What the application knows of itself; its form may change with every version. */
const factsSchema = dictionary(z.unknown());

export const bugReportSubmitSchema = z.object({
  message: z.string().max(BUG_REPORT_MAX_MESSAGE_CHARS).optional(),
  /** A kind that only a newer application knows must not cost the report. */
  kind: bugReportKindSchema.optional().catch(undefined),
  /** The server limits reports by device: a button stuck on one leaves the person the others. */
  deviceId: z.string().max(200).optional(),
  facts: factsSchema.optional(),
  /** The application's own clock; the server notes how far it is off. */
  clientTimeMs: msTimestamp.optional(),
});
export type BugReportSubmit = z.infer<typeof bugReportSubmitSchema>;

export const bugReportReceiptSchema = z.object({
  id: z.string(),
  /** Shown to the person. */
  code: z.string(),
});
export type BugReportReceipt = z.infer<typeof bugReportReceiptSchema>;

export const bugReportRecordSchema = z.object({
  id: z.string(),
  code: z.string(),
  createdAtMs: msTimestamp,
  userId: z.string(),
  deviceId: z.string().nullable(),
  message: z.string().nullable(),
  kind: bugReportKindSchema,
  facts: factsSchema,
  /** "pending", "stored", "missing" when it did not come within a day, or "expired" at the end of its keeping time. */
  bundleStatus: z.string(),
  bundleBytes: wholeNumber.nullable(),
  bundleSha256: z.string().nullable(),
  /** Event at the error-reporting service that belongs to the report. */
  sentryEventId: z.string().nullable(),
});
export type BugReportRecord = z.infer<typeof bugReportRecordSchema>;

/** The logs of a report have arrived. */
export const bugReportBundleStoredSchema = z.object({
  bundleStatus: z.literal('stored'),
  bundleBytes: countSchema,
  bundleSha256: z.string(),
});
export type BugReportBundleStored = z.infer<typeof bugReportBundleStoredSchema>;
