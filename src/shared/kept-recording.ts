import { z } from 'zod';

/** What the person has said in one chat, and nobody has written down yet. It outlives the program. */
export const keptRecordingSchema = z.object({
  id: z.uuid(),
  /** Its chat. All new chats share one place. */
  place: z.string(),
  mime: z.string(),
  durationMs: z.number(),
  /** So many bytes come before `sound`: a long recording is told piece by piece. */
  start: z.int().min(0),
  /** As Base64. */
  sound: z.string(),
});
export type KeptRecording = Readonly<z.infer<typeof keptRecordingSchema>>;
