import { z } from 'zod';
import { pathSegment } from './box-requests.ts';
import { countSchema, wholeNumber } from './fields.ts';
import { fileItemPath } from './files.ts';
import { WIRE_VERSION } from './versions.ts';

export const FILE_PREPARE_STATES = ['preparing', 'ready', 'failed', 'unprepared'] as const;

export const filePreparationSchema = z.object({
  state: z.enum(FILE_PREPARE_STATES),
  reason: z.string().optional(),
  datasetId: z.string().optional(),
  elapsedMs: countSchema.optional(),
});
export type FilePreparation = z.infer<typeof filePreparationSchema>;

/** Query key that asks for the opening of a file together with its preparation. */
export const FILE_OPENING_QUERY = 'opening';

export function filePreparationPath(fileId: string, waitMs?: number, opening = false): string {
  const query = [waitMs !== undefined && `waitMs=${waitMs}`, opening && `${FILE_OPENING_QUERY}=1`].filter(Boolean);
  const path = `${fileItemPath(fileId)}/preparation`;
  return query.length > 0 ? `${path}?${query.join('&')}` : path;
}

export const THREAD_TABLE_STATES = ['ready', 'assembling', 'failed'] as const;
export const THREAD_TABLES_PENDING = ['prepare', 'assemble', 'relate'] as const;
/** Most files that one question about a thread's tables may name. */
export const THREAD_TABLES_FILES_MAX = 50;

/** One table of a chat, which several files or sheets may hold together. */
export const threadTableSchema = z.object({
  title: z.string(),
  state: z.enum(THREAD_TABLE_STATES),
  reason: z.string().optional(),
  /** Why the parts were not joined, in words. */
  note: z.string().optional(),
  /** What there is to say of the files around the table when no passport of the whole says it. */
  around: z.string().optional(),
  /** The set of parts that was refused; a person's choice holds for this set. */
  partsKey: z.string().optional(),
  parts: wholeNumber.min(1),
  fileIds: z.array(z.string()).min(1),
  datasetId: z.string().optional(),
  markdown: z.string().optional(),
});
export type ThreadTable = z.infer<typeof threadTableSchema>;

export const fileRelationsSchema = z.object({ fileId: z.string(), markdown: z.string().min(1) });

export const threadTablesViewSchema = z.object({
  tables: z.array(threadTableSchema),
  relations: z.array(fileRelationsSchema).default([]),
  /** Absent when the server names no stage; empty when nothing is pending. */
  pending: z.array(z.enum(THREAD_TABLES_PENDING)).optional(),
});
export type ThreadTablesView = z.infer<typeof threadTablesViewSchema>;

export function threadTablesPath(threadId: string, fileIds: readonly string[], waitMs?: number, retry = false): string {
  const files = fileIds.map(encodeURIComponent).join(',');
  const wait = waitMs === undefined ? '' : `&waitMs=${waitMs}`;
  return `/${WIRE_VERSION}/files/threads/${pathSegment(threadId)}/tables?files=${files}${wait}${retry ? '&retry=1' : ''}`;
}

/** Puts a section at the end of the "# Datasets" part of a passport, or of the whole text if it has none. */
export function afterDatasets(markdown: string, section: string): string {
  const datasets = markdown.search(/^# Datasets$/m);
  const nextHeading = datasets === -1 ? -1 : markdown.slice(datasets + 1).search(/^# /m);
  const end = nextHeading === -1 ? markdown.length : datasets + 1 + nextHeading;
  const tail = markdown.slice(end);
  return `${markdown.slice(0, end).trimEnd()}\n\n${section}\n${tail && `\n${tail}`}`;
}
