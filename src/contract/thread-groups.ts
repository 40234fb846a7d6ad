/*
 * Checks the requests and answers about a person's chat groups. Creating, updating and viewing
 * share one rule for names and one list of colours, so a change to either reaches all three.
 * Request objects are strict, while the view drops unknown keys.
 */
import { z } from 'zod';
import { countSchema, distinctIds, msTimestamp, opencodeIdSchema, storableText } from './fields.ts';
import { THREAD_GROUP_NAME_MAX, THREAD_GROUPS_MAX, threadGroupColors } from './thread-limits.ts';

const threadGroupColorSchema = z.enum(threadGroupColors);

/**
 * Trims before measuring, so a name of spaces alone becomes empty and is refused.
 */
export const threadGroupNameSchema = storableText(z.string().trim().min(1).max(THREAD_GROUP_NAME_MAX));

/** A person's folder of chats in the sidebar. */
export const threadGroupViewSchema = z.object({
  id: opencodeIdSchema,
  name: threadGroupNameSchema,
  color: threadGroupColorSchema,
  position: countSchema,
  created_ms: msTimestamp,
});
export type ThreadGroupView = z.infer<typeof threadGroupViewSchema>;

export const threadGroupListViewSchema = z.array(threadGroupViewSchema);
export type ThreadGroupListView = z.infer<typeof threadGroupListViewSchema>;

export const threadGroupCreateSchema = z.strictObject({ name: threadGroupNameSchema, color: threadGroupColorSchema });
export type ThreadGroupCreate = z.infer<typeof threadGroupCreateSchema>;

/**
 * `partial` keeps the object strict, so `position` is still refused. Without the refinement `{}`
 * would pass as a patch that changes nothing.
 */
export const threadGroupUpdateSchema = threadGroupCreateSchema
  .partial()
  .refine(({ name, color }) => name !== undefined || color !== undefined, {
    message: 'patch must change at least one field',
  });
export type ThreadGroupUpdate = z.infer<typeof threadGroupUpdateSchema>;

/** The groups in their new order. */
export const threadGroupReorderSchema = z.strictObject({ ids: distinctIds(THREAD_GROUPS_MAX) });
export type ThreadGroupReorder = z.infer<typeof threadGroupReorderSchema>;

export const threadGroupCreateResultSchema = threadGroupViewSchema;
export const threadGroupUpdateResultSchema = threadGroupViewSchema;
export const threadGroupReorderResultSchema = threadGroupListViewSchema;
