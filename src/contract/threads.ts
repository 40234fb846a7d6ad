/*
 * Describes what is exchanged about mirrored chats: the views, the list query, the patch for one
 * chat or many, and the refusals. Query fields such as `archived` arrive as text and leave parsing
 * as typed values with defaults filled in, so the inferred query types describe the output, not
 * the input. Both patch schemas are built from one set of fields and go through one check, which
 * keeps their rules alike. A bulk answer gives an outcome per chat, apart from the codes that
 * refuse a whole request.
 */
import { z } from 'zod';
import { rawJsonSchema } from './canonical-json.ts';
import { devicePlatforms, executionTargets } from './checkpoint.ts';
import {
  cursorField,
  distinctIds,
  firstDuplicate,
  labelField,
  msTimestamp,
  opencodeIdSchema,
  pageLimit,
  storableText,
  wholeNumber,
} from './fields.ts';
import {
  THREAD_BULK_PATCH_MAX,
  THREAD_LIST_LIMIT_DEFAULT,
  THREAD_LIST_LIMIT_MAX,
  THREAD_LIST_QUERY_MAX,
} from './thread-limits.ts';
import { sortDirections, threadListSorts } from './thread-order.ts';
import { THREAD_SECTION_GROUP_PREFIX, THREAD_SECTION_PRESET_PREFIX } from './thread-section-prefixes.ts';

export const threadOriginDeviceSchema = z.object({
  id: opencodeIdSchema,
  name: labelField.nullable(),
  platform: z.enum(devicePlatforms),
});
export type ThreadOriginDevice = z.infer<typeof threadOriginDeviceSchema>;

/** A mirrored chat as the server shows it. */
export const threadViewSchema = z.object({
  id: opencodeIdSchema,
  /** The engine's session record as last mirrored. */
  info: rawJsonSchema,
  parent_thread_id: opencodeIdSchema.nullable(),
  forked_from_thread_id: opencodeIdSchema.nullable(),
  forked_from_message_id: opencodeIdSchema.nullable(),
  origin_device_id: opencodeIdSchema.nullable(),
  execution_target: z.enum(executionTargets),
  created_ms: wholeNumber.nullable(),
  updated_ms: wholeNumber,
  pinned_at: msTimestamp.nullable(),
  archived_at: msTimestamp.nullable(),
  group_id: opencodeIdSchema.nullable(),
  last_turn_at: msTimestamp.nullable(),
  read_at: msTimestamp.nullable(),
  unread: z.boolean(),
  origin_device: threadOriginDeviceSchema.nullable(),
  /** Older servers leave out this and what follows. */
  working_directory: z.string().nullish(),
  preset_id: opencodeIdSchema.nullish(),
  preset_sites: z.array(z.string()).nullish(),
});
export type ThreadView = z.infer<typeof threadViewSchema>;

export const threadMessageViewSchema = z.object({ info: rawJsonSchema, parts: z.array(rawJsonSchema) });
export type ThreadMessageView = z.infer<typeof threadMessageViewSchema>;

export const threadMessagesViewSchema = z.array(threadMessageViewSchema);
export type ThreadMessagesView = z.infer<typeof threadMessagesViewSchema>;

export const threadListViewSchema = z.object({
  items: z.array(threadViewSchema),
  next_cursor: cursorField.nullable(),
});
export type ThreadListView = z.infer<typeof threadListViewSchema>;

/**
 * Compares the text with 'true', since a plain conversion to boolean would turn the non-empty text
 * 'false' into true. The default is text too, because it goes in ahead of the transform.
 */
export const threadReadQuerySchema = z.object({
  include_deleted: z
    .enum(['true', 'false'])
    .default('false')
    .transform((text) => text === 'true'),
});
export type ThreadReadQuery = z.infer<typeof threadReadQuerySchema>;

/**
 * The sections that need no id; the others are a prefix followed by one.
 */
export const threadListSectionKinds = ['pinned', 'ungrouped', 'all'] as const;

/**
 * What follows the prefix has to be a valid id by itself, so a bare `group:` is refused.
 * `safeParse` gives the refinement a yes or no where `parse` would throw.
 */
export function sectionWithId(value: string, prefix: string): boolean {
  return value.startsWith(prefix) && opencodeIdSchema.safeParse(value.slice(prefix.length)).success;
}

/** "ungrouped" and "group:…" leave out pinned chats: those show only under "pinned". */
export const threadListSectionSchema = z
  .string()
  .refine(
    (section) =>
      threadListSectionKinds.some((kind) => kind === section) ||
      sectionWithId(section, THREAD_SECTION_GROUP_PREFIX) ||
      sectionWithId(section, THREAD_SECTION_PRESET_PREFIX),
    { message: 'section must be pinned, ungrouped, all, group:<id> or preset:<id>' },
  );

/**
 * `archived` ends up as false, true or the text 'all', so a mere truthiness test would take 'all'
 * for true. `q` is trimmed before it is measured, and a blank one is refused rather than ignored.
 */
export const threadListQuerySchema = threadReadQuerySchema.extend({
  limit: pageLimit(THREAD_LIST_LIMIT_MAX, THREAD_LIST_LIMIT_DEFAULT),
  cursor: cursorField.optional(),
  section: threadListSectionSchema.default('all'),
  sort: z.enum(threadListSorts).default('last_turn'),
  dir: z.enum(sortDirections).default('desc'),
  archived: z
    .enum(['false', 'true', 'all'])
    .default('false')
    .transform((text) => (text === 'all' ? text : text === 'true')),
  q: storableText(z.string().trim().min(1).max(THREAD_LIST_QUERY_MAX)).optional(),
});
export type ThreadListQuery = z.infer<typeof threadListQuerySchema>;

/**
 * A bare shape and not a schema, so that both strict objects below can spread it.
 */
export const threadPatchFields = {
  pinned: z.boolean().optional(),
  archived: z.boolean().optional(),
  /** Null takes the chat out of its group. */
  group_id: opencodeIdSchema.nullish(),
  read: z.boolean().optional(),
};

/**
 * `satisfies` rejects a key that the patch lacks but doesn't notice one left out. A field added
 * above has to be added here too, or a patch with that field alone is refused as empty.
 */
export const threadPatchKeys = ['pinned', 'archived', 'group_id', 'read'] as const satisfies (keyof ThreadPatch)[];

const patchMembers = z.strictObject(threadPatchFields);
export type ThreadPatch = z.infer<typeof patchMembers>;

/**
 * Compares with undefined because null and false are changes too: `{ group_id: null }` passes,
 * `{}` doesn't. Issues are added rather than thrown, so Zod reports them with the parse result.
 */
export function checkThreadPatch(patch: ThreadPatch, issues: z.RefinementCtx): void {
  if (threadPatchKeys.every((key) => patch[key] === undefined)) {
    issues.addIssue({ code: 'custom', message: 'patch must change at least one field' });
  }
  // Sees only the patch, not the stored chat. Pinning with `archived: false` passes; only true for
  // both is a clash.
  if (patch.pinned === true && patch.archived === true) {
    const message = 'a thread cannot be pinned and archived at once';
    issues.addIssue({ code: 'custom', path: ['archived'], message });
  }
}

export const threadPatchSchema = patchMembers.superRefine(checkThreadPatch);

/**
 * `ids` is not among the patch keys, so a request with ids and nothing else still counts as empty.
 */
export const threadBulkPatchSchema = z
  .strictObject({ ids: distinctIds(THREAD_BULK_PATCH_MAX), ...threadPatchFields })
  .superRefine(checkThreadPatch);
export type ThreadBulkPatch = z.infer<typeof threadBulkPatchSchema>;

export const threadMutationRefusalCodes = [
  'invalid_request',
  'invalid_cursor',
  'not_found',
  'group_not_found',
  'group_limit_reached',
  'thread_deleted',
] as const;
export const threadMutationRefusalCodeSchema = z.enum(threadMutationRefusalCodes);
export type ThreadMutationRefusalCode = z.infer<typeof threadMutationRefusalCodeSchema>;

/**
 * The record covers the whole union of codes, so a new code doesn't compile until it has a status
 * here.
 */
export const THREAD_MUTATION_REFUSAL_STATUS: Readonly<Record<ThreadMutationRefusalCode, number>> = {
  invalid_request: 400,
  invalid_cursor: 400,
  not_found: 404,
  group_not_found: 422,
  group_limit_reached: 409,
  thread_deleted: 410,
};

export const threadMutationRefusalSchema = z.object({ error: threadMutationRefusalCodeSchema });
export type ThreadMutationRefusal = z.infer<typeof threadMutationRefusalSchema>;

export const threadBulkItemRefusalCodes = ['not_found'] as const;

/**
 * `outcome` decides the shape: only 'ok' brings the chat along. A code added to the list above
 * joins the second member.
 */
export const threadBulkPatchItemResultSchema = z.discriminatedUnion('outcome', [
  z.object({ id: opencodeIdSchema, outcome: z.literal('ok'), thread: threadViewSchema }),
  z.object({ id: opencodeIdSchema, outcome: z.enum(threadBulkItemRefusalCodes) }),
]);
export type ThreadBulkPatchItemResult = z.infer<typeof threadBulkPatchItemResultSchema>;

/**
 * Identical results for one id are refused as well. The check knows nothing of the request, so it
 * can't tell whether an id that was asked for is missing.
 */
export const threadBulkPatchResultSchema = z.object({
  results: z
    .array(threadBulkPatchItemResultSchema)
    .max(THREAD_BULK_PATCH_MAX)
    .refine((results) => firstDuplicate(results.map(({ id }) => id)) === null, {
      message: 'results must name each id once',
    }),
});
export type ThreadBulkPatchResult = z.infer<typeof threadBulkPatchResultSchema>;
