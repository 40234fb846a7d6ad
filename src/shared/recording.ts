import { z } from 'zod';

/** What the person has said into the microphone, to be written down. */
export const recordingSchema = z.object({
  dataUrl: z.string(),
  mime: z.string(),
  durationMs: z.number(),
  language: z.string().optional(),
});
export type Recording = Readonly<z.infer<typeof recordingSchema>>;
