import { z } from 'zod';
import { variantPlaceSchema } from './earlier-variant.ts';
import { engineIdSchema, sessionRefSchema } from './engine-session.ts';

const textsSchema = z.array(z.string()).readonly();

const promptPartSchema = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('text'),
    text: z.string(),
    /** Written by the application; the chat doesn't show it as the person's words. */
    synthetic: z.literal(true).exactOptional(),
    metadata: z.record(z.string(), z.unknown()).readonly().exactOptional(),
  }),
  z.object({ type: z.literal('file'), mime: z.string(), filename: z.string().exactOptional(), url: z.string() }),
]);
export type PromptPart = Readonly<z.infer<typeof promptPartSchema>>;

/** What the model is told of the workplace that the chat belongs to. */
const turnPresetSchema = z.object({
  title: z.string(),
  sites: textsSchema,
  /** Names of its connectors that work for the person, and of those that don't. */
  connected: textsSchema,
  notConnected: textsSchema,
});
export type TurnPreset = Readonly<z.infer<typeof turnPresetSchema>>;

/** One message of the person on its way to the engine. */
export const promptRequestSchema = sessionRefSchema.extend({
  modelID: z.string(),
  parts: z.array(promptPartSchema).readonly(),
  /** Attached files that the server holds whole. */
  fileIds: textsSchema.exactOptional(),
  workingDirectory: z.string().nullable(),
  /** A turn runs in another chat, so the engine must not be restarted for this one. */
  busyElsewhere: z.boolean(),
  /** How long the message has already waited for its files. */
  filesWaitedMs: z.number().exactOptional(),
  preset: turnPresetSchema.exactOptional(),
  /** The engine's question whose place this one takes; what followed that one goes with it. */
  replaces: variantPlaceSchema.extend({ messageID: engineIdSchema }).exactOptional(),
});
export type PromptRequest = Readonly<z.infer<typeof promptRequestSchema>>;
