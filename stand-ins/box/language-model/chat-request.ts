/*
 * Describes the chat request that the completion route accepts, and gives helpers that read a
 * message without regard to its shape. Content may come as a plain string, as a list of parts or,
 * from an assistant, not at all; `partsOf` turns all three into a list, and `textsOf` builds on
 * it. A request has to ask for a stream and hold at least one message.
 */
import { z } from 'zod';

const textPartSchema = z.looseObject({ type: z.literal('text'), text: z.string() });
const partSchema = z.discriminatedUnion('type', [
  textPartSchema,
  z.looseObject({ type: z.literal('image_url'), image_url: z.looseObject({ url: z.string() }) }),
  z.looseObject({ type: z.literal('file'), file: z.looseObject({ file_data: z.string() }) }),
]);
/**
 * Only a user's message may hold pictures or files; the other roles are held to text.
 */
const textSchema = z.union([z.string(), z.array(textPartSchema)]);
const callSchema = z.looseObject({
  id: z.string(),
  function: z.looseObject({ name: z.string(), arguments: z.string() }),
});

const messageSchema = z.discriminatedUnion('role', [
  z.looseObject({ role: z.literal('system'), content: textSchema }),
  z.looseObject({ role: z.literal('user'), content: z.union([z.string(), z.array(partSchema)]) }),
  z.looseObject({
    role: z.literal('assistant'),
    content: textSchema.nullish(),
    tool_calls: z.array(callSchema).exactOptional(),
  }),
  z.looseObject({ role: z.literal('tool'), tool_call_id: z.string(), content: textSchema }),
]);
export type ChatMessage = z.infer<typeof messageSchema>;

/** What an engine asks a model. Members that aren't named here are passed on as they came. */
export const chatRequestSchema = z.looseObject({
  model: z.string(),
  messages: z.array(messageSchema).min(1),
  tools: z.array(z.looseObject({ function: z.looseObject({ name: z.string() }) })).exactOptional(),
  stream: z.literal(true),
  max_tokens: z.int().positive().exactOptional(),
});
export type ChatRequest = z.infer<typeof chatRequestSchema>;

type Part = z.infer<typeof partSchema>;

export function partsOf({ content }: ChatMessage): readonly Part[] {
  // An assistant that only calls tools may have null content, which gives an empty list.
  return typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? []);
}

export const textsOf = (message: ChatMessage): readonly string[] =>
  partsOf(message).flatMap((part) => (part.type === 'text' ? [part.text] : []));

/**
 * Other roles give an empty list, so callers needn't check the role first.
 */
export const callsOf = (message: ChatMessage) => (message.role === 'assistant' ? (message.tool_calls ?? []) : []);
