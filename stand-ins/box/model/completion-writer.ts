/*
 * Turns an answer into the events of a streamed chat completion. Creating the writer already sends
 * the headers and a first chunk with the role; after that come write and call in the order of the
 * answer, and end exactly once, as it closes the response. Byte counts gathered on the way become
 * the token usage at the end.
 */
import type { ServerResponse } from 'node:http';
import { newIdentifier } from '../storage/new-identifier.ts';
import { tokensIn } from './count-tokens.ts';

const ARGUMENT_PIECE = /.{1,1000}/gsu;

/** Puts an answer into the chunks of a streamed chat completion, and counts what it takes. */
export function createCompletionWriter(response: ServerResponse, model: string, promptTokens: number) {
  const frame = { id: newIdentifier(), object: 'chat.completion.chunk', created: Math.floor(Date.now() / 1000), model };
  // Kept apart so that the usage can name the reasoning share, which is also part of
  // completion_tokens.
  const bytes = { content: 0, reasoning_content: 0 };
  let calls = 0;
  // JSON.stringify escapes line breaks, so each event stays on one line, closed by the empty line
  // after it.
  const send = (more: object) => response.write(`data: ${JSON.stringify({ ...frame, ...more })}\n\n`);
  const sendDelta = (delta: object, finish_reason: string | null = null) =>
    send({ choices: [{ index: 0, delta, finish_reason }] });
  const spentTokens = () => tokensIn(bytes.content + bytes.reasoning_content);

  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' });
  sendDelta({ role: 'assistant', content: '' });
  return {
    spentTokens,
    write(field: keyof typeof bytes, text: string) {
      sendDelta({ [field]: text });
      bytes[field] += Buffer.byteLength(text);
    },
    call(name: string, args: string) {
      const index = calls++;
      const id = `call_${newIdentifier()}`;
      sendDelta({ tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' } }] });
      // Empty arguments match nothing, so only the chunk with the name goes out.
      for (const [part] of args.matchAll(ARGUMENT_PIECE)) {
        sendDelta({ tool_calls: [{ index, function: { arguments: part } }] });
      }
      bytes.content += Buffer.byteLength(name + args);
    },
    end(wasCutOff: boolean) {
      const ending = calls > 0 ? 'tool_calls' : 'stop';
      sendDelta({}, wasCutOff ? 'length' : ending);
      send({
        choices: [],
        usage: {
          prompt_tokens: promptTokens,
          completion_tokens: spentTokens(),
          total_tokens: promptTokens + spentTokens(),
          prompt_tokens_details: { cached_tokens: 0 },
          completion_tokens_details: { reasoning_tokens: tokensIn(bytes.reasoning_content) },
        },
      });
      response.end('data: [DONE]\n\n');
    },
  };
}
