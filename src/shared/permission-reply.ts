import { z } from 'zod';
import { engineIdSchema, sessionRefSchema } from './engine-session.ts';

const toldFileSchema = z.object({
  /** As the question named it; a relative path is one of the folder's. */
  path: z.string(),
  folder: z.string().nullable(),
  resolvedPath: z.string(),
  /** Nothing lay there yet. */
  isNew: z.boolean(),
});
/** A file as the person was told of it. */
export type ToldFile = Readonly<z.infer<typeof toldFileSchema>>;

export const permissionReplySchema = sessionRefSchema.extend({
  permissionID: engineIdSchema,
  response: z.enum(['once', 'always', 'reject']),
  /** Tells the model why it was refused. */
  message: z.string().exactOptional(),
  /** The Blender script that the person saw and approved. */
  approvedScript: z.string().exactOptional(),
  /** The file whose use is allowed. */
  file: toldFileSchema.exactOptional(),
});
export type PermissionReply = Readonly<z.infer<typeof permissionReplySchema>>;

export const questionReplySchema = sessionRefSchema.extend({
  requestID: engineIdSchema,
  /** The chosen options of each question. */
  answers: z.array(z.array(z.string()).readonly()).readonly(),
});
export type QuestionReply = Readonly<z.infer<typeof questionReplySchema>>;

export interface SavedPermission {
  readonly id: string;
  readonly action: string;
  readonly resource: string;
}
