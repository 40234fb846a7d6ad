/*
 * Checks a search through chat transcripts: the query with its page size and cursor, and the page
 * of hits that answers it. The query reuses the paging rules of the chat list with smaller limits,
 * and a hit describes its device by the same schema as a chat.
 */
import { z } from 'zod';
import { cursorField, msTimestamp, opencodeIdSchema, pageLimit, storableText } from './fields.ts';
import { TRANSCRIPT_SEARCH_QUERY_MAX } from './thread-limits.ts';
import { threadOriginDeviceSchema } from './threads.ts';

export const TRANSCRIPT_SEARCH_LIMIT_DEFAULT = 20;
export const TRANSCRIPT_SEARCH_LIMIT_MAX = 50;

export const transcriptRoles = ['user', 'assistant'] as const;

/**
 * The text is trimmed before it is measured, so a blank search is refused. Without `limit` a page
 * has 20 hits.
 */
export const transcriptSearchQuerySchema = z.object({
  q: storableText(z.string().trim().min(1).max(TRANSCRIPT_SEARCH_QUERY_MAX)),
  limit: pageLimit(TRANSCRIPT_SEARCH_LIMIT_MAX, TRANSCRIPT_SEARCH_LIMIT_DEFAULT),
  cursor: cursorField.optional(),
});
export type TranscriptSearchQuery = z.infer<typeof transcriptSearchQuerySchema>;

export const transcriptSearchHitSchema = z.object({
  thread_id: opencodeIdSchema,
  thread_title: z.string().nullable(),
  thread_archived_at: msTimestamp.nullable(),
  origin_device: threadOriginDeviceSchema.nullable(),
  message_id: opencodeIdSchema,
  role: z.enum(transcriptRoles),
  message_created_ms: msTimestamp.nullable(),
  /** Excerpt of the message, each match between the two markers. */
  snippet: z.string(),
  rank: z.number(),
});
export type TranscriptSearchHit = z.infer<typeof transcriptSearchHitSchema>;

/**
 * `next_cursor` may be null but not left out.
 */
export const transcriptSearchViewSchema = z.object({
  items: z.array(transcriptSearchHitSchema),
  next_cursor: cursorField.nullable(),
});
export type TranscriptSearchView = z.infer<typeof transcriptSearchViewSchema>;
