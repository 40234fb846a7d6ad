import { type ChatRequest, callsOf, partsOf } from './chat-request.ts';

const BYTES_PER_TOKEN = 4;
/** Of a picture or a file, whatever its size. */
const ATTACHMENT_TOKENS = 1000;

export const tokensIn = (bytes: number) => Math.ceil(bytes / BYTES_PER_TOKEN);

export const countTokens = (text: string) => tokensIn(Buffer.byteLength(text));

/** How much of the model's window a request takes before there is an answer. */
export function countPrompt({ messages, tools = [] }: ChatRequest): number {
  const sizes = messages.flatMap((message) => [
    ...partsOf(message).map((part) => (part.type === 'text' ? countTokens(part.text) : ATTACHMENT_TOKENS)),
    ...callsOf(message).map((call) => countTokens(call.function.name + call.function.arguments)),
  ]);
  return sizes.reduce((sum, size) => sum + size, countTokens(tools.length > 0 ? JSON.stringify(tools) : ''));
}
