/*
 * Zod shapes for the text and file parts of a message, told apart by `type`; a message needs at
 * least one part.
 */
import { z } from 'zod';

export const metadataSchema = z.record(z.string(), z.unknown());

/**
 * Optional keys may be missing, but not undefined.
 */
export const textPartSchema = z.object({
  type: z.literal('text'),
  text: z.string(),
  synthetic: z.boolean().exactOptional(),
  ignored: z.boolean().exactOptional(),
  metadata: metadataSchema.exactOptional(),
});

const filePartSchema = z.object({
  type: z.literal('file'),
  mime: z.string(),
  url: z.string(),
  filename: z.string().exactOptional(),
});

/** What a message may be made of. */
export const partsSchema = z.array(z.discriminatedUnion('type', [textPartSchema, filePartSchema])).min(1);
