import { z } from 'zod';
import type { TextChange } from './text-change.ts';

/** What was attached to a text. The file itself is gone with its page, unless the server holds it. */
const unsentFilesSchema = z
  .array(
    z.object({
      name: z.string(),
      contentType: z.string(),
      /** The server's name for it. */
      fileId: z.string().optional(),
      /** One that is a text made here, and no file. */
      text: z.object({ id: z.string(), dataUrl: z.string() }).optional(),
    }),
  )
  .optional();
export type UnsentFiles = z.infer<typeof unsentFilesSchema>;

const outgoingTextSchema = z.object({
  /** Absent in what an earlier version has kept. */
  id: z.string().optional(),
  text: z.string(),
  files: unsentFilesSchema,
  since: z.number(),
});
/** A message that has set out for the engine, and when it did, in milliseconds since the epoch. */
export type OutgoingText = Readonly<z.infer<typeof outgoingTextSchema>>;

export const unsentTextSchema = z.object({
  /** Of the next message. */
  text: z.string(),
  files: unsentFilesSchema,
  /** Messages that have come back into the text. The engine may have them all the same. */
  returned: z.array(outgoingTextSchema).optional(),
  /** Changes of earlier messages, by how many came before each of them, and its text. */
  edits: z.record(z.string(), z.string()),
  /** The messages' ids, by the same. */
  editedIds: z.record(z.string(), z.string()).optional(),
  outgoing: z.array(outgoingTextSchema),
});
/** What the person has written in one chat and nobody else has yet. */
export type UnsentText = Readonly<z.infer<typeof unsentTextSchema>>;

/** By chat. All new chats share one place. */
export const unsentTextsSchema = z.record(z.string(), unsentTextSchema);

const textChangeSchema: z.ZodType<TextChange> = z.object({
  before: z.string().nullable(),
  name: z.string(),
  start: z.number(),
  end: z.number(),
  text: z.string(),
});

/** What waits in one place now: long ones as their JSON, by what has changed since the last long one. */
export const unsentNoteSchema = z.union([
  z.object({ place: z.string(), unsent: unsentTextSchema }),
  z.object({ place: z.string(), change: textChangeSchema }),
]);
export type UnsentNote = Readonly<z.infer<typeof unsentNoteSchema>>;
