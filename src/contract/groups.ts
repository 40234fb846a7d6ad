/*
 * Describes group bodies on the wire: a name is trimmed before its length of 1 to 200 is checked,
 * so spaces alone are refused, and a level comes from GROUP_LEVELS.
 */
import { z } from 'zod';
import { opencodeIdSchema, storableText } from './fields.ts';

export const GROUP_LEVELS = ['member', 'manager'] as const;

export const groupNameSchema = storableText(z.string().trim().min(1).max(200));

/** Creating a group and renaming one take the same body. */
export const groupNameBodySchema = z.object({ name: groupNameSchema });
export type GroupNameBody = z.infer<typeof groupNameBodySchema>;

export const groupMembershipSchema = z.object({ userId: opencodeIdSchema, level: z.enum(GROUP_LEVELS) });
export type GroupMembership = z.infer<typeof groupMembershipSchema>;
