/*
 * Defines an organisation's data policy and the log of its exports. The settings schema is the
 * base: the view adds the server's defaults and the time of the last change, and the patch makes
 * every setting optional.
 */
import { z } from 'zod';
import { countSchema, msTimestamp, pageLimit, wholeNumber } from './fields.ts';

/** Longest time for which anything is kept. */
export const DATA_POLICY_DAYS_MAX = 3650;
/** Shortest time in the trash that an organisation may set. */
export const DATA_POLICY_TRASH_DAYS_MIN = 7;

/**
 * The range includes both ends, 1 and 3650.
 */
const days = wholeNumber.min(1).max(DATA_POLICY_DAYS_MAX);
/**
 * Adds a second lower bound to that of days, so 7 to 3650 pass and 6 is refused.
 */
const trashDays = days.min(DATA_POLICY_TRASH_DAYS_MIN);

/** Null: the organisation has set nothing, and the server's default holds. */
export const dataPolicySettingsSchema = z.object({
  htmlRowsForbidden: z.boolean(),
  recordsExportForbidden: z.boolean(),
  failureReporterEnabled: z.boolean(),
  dynamicToolSearch: z.boolean(),
  orphanDays: days.nullable(),
  trashDays: trashDays.nullable(),
  maxLiveKernels: countSchema.nullable(),
  cpuSecondsPerDay: countSchema.nullable(),
  storageBytes: countSchema.nullable(),
});
export type DataPolicySettings = z.infer<typeof dataPolicySettingsSchema>;

/**
 * The trash default uses the wider range of days, so it may lie below the 7 that an organisation
 * can set.
 */
export const dataPolicyDefaultsSchema = z.object({
  orphanDays: days,
  trashDays: days,
  maxLiveKernels: countSchema,
  cpuSecondsPerDay: countSchema,
  storageBytes: countSchema.nullable(),
});

export const dataPolicyViewSchema = dataPolicySettingsSchema.extend({
  defaults: dataPolicyDefaultsSchema,
  updatedAtMs: msTimestamp.nullable(),
});
export type DataPolicyView = z.infer<typeof dataPolicyViewSchema>;

/**
 * An absent field differs from null, which is a value to set. Being strict, it refuses a misspelt
 * name such as trashDay instead of dropping it.
 */
export const dataPolicyPatchSchema = dataPolicySettingsSchema.partial().strict();
export type DataPolicyPatch = z.infer<typeof dataPolicyPatchSchema>;

export const EXPORT_EVENT_KINDS = ['records_xlsx', 'dataset_parquet'] as const;
export const exportEventKindSchema = z.enum(EXPORT_EVENT_KINDS);
export const EXPORT_EVENTS_MAX_LIMIT = 500;

export const exportEventSchema = z.object({
  id: z.string(),
  atMs: msTimestamp,
  kind: exportEventKindSchema,
  user: z.object({ id: z.string(), email: z.string(), name: z.string() }).nullable(),
  artifactId: z.string(),
  version: wholeNumber.min(1),
  datasetId: z.string().nullable(),
  rows: countSchema.nullable(),
  bytes: countSchema,
});
export type ExportEvent = z.infer<typeof exportEventSchema>;

export const exportEventListViewSchema = z.object({ items: z.array(exportEventSchema) });

/**
 * The limit arrives as text: 500 passes, 501 is refused, and an absent one reads as 100.
 */
export const exportEventQuerySchema = z.object({
  limit: pageLimit(EXPORT_EVENTS_MAX_LIMIT, 100),
});
