/*
 * Plays the pieces of an answer into an HTTP response as server-sent events, in the format of a
 * streamed chat completion. streamAnswer gives back a handler that starts write without waiting
 * for it; write takes one piece at a time, hands it to the completion writer and pauses between
 * words. A closed connection aborts a shared signal, which ends whichever pause is running and
 * with it the loop.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import type { Stream } from '../../local-server.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { tokensIn } from './count-tokens.ts';
import type { Piece } from './piece.ts';

const WORD_MS = { shortest: 20, longest: 40 };

interface Answering {
  readonly model: string;
  readonly promptTokens: number;
  /** The answer is cut off there. */
  readonly mostTokens: number;
  /**
   * When undefined, each piece gets its own random pause; a 0 is honoured, as ?? only replaces
   * null and undefined.
   */
  readonly wordMs: number | undefined;
}

/** Writes an answer at the pace of a model, until it ends or nobody listens any more. */
export function streamAnswer(pieces: Iterable<Piece>, answering: Answering): Stream {
  return (response) => {
    const gone = new AbortController();
    response.on('close', () => gone.abort());
    write(response, pieces, answering, gone.signal).catch((error: unknown) => {
      // An aborted pause rejects as well, which is no failure once the listener has left.
      if (!gone.signal.aborted) console.error('The practice model failed:', error);
      response.destroy();
    });
  };
}

async function write(
  response: ServerResponse,
  pieces: Iterable<Piece>,
  { model, promptTokens, mostTokens, wordMs }: Answering,
  signal: AbortSignal,
): Promise<void> {
  const answer = createCompletionWriter(response, model, promptTokens);
  for (const piece of pieces) {
    // No finish reason and no [DONE] go out, so the client sees a broken connection.
    if ('breaksOff' in piece) return void response.destroy();
    if ('silentMs' in piece) {
      await pause(piece.silentMs, undefined, { signal });
      continue;
    }
    if ('call' in piece) {
      answer.call(piece.call.tool, piece.call.args);
      continue;
    }
    if ('reasoning' in piece) answer.write('reasoning_content', piece.reasoning);
    else answer.write('content', piece.text);
    // Checked after sending, so the piece that crosses the limit still goes out; calls add to the
    // count but are not checked themselves.
    if (answer.spentTokens() >= mostTokens) return answer.end(true);
    await pause(wordMs ?? usualWordMs(), undefined, { signal });
  }
  answer.end(false);
}

const usualWordMs = () => WORD_MS.shortest + Math.random() * (WORD_MS.longest - WORD_MS.shortest);

/**
 * Cuts by code points, line breaks included: 2,500 characters give parts of 1,000, 1,000 and 500,
 * and no surrogate pair is split.
 */
const ARGUMENT_PIECE = /.{1,1000}/gsu;

/** Puts an answer into the chunks of a streamed chat completion, and counts what it takes. */
export function createCompletionWriter(response: ServerResponse, model: string, promptTokens: number) {
  const frame = { id: newIdentifier(), object: 'chat.completion.chunk', created: Math.floor(Date.now() / 1000), model };
  const bytes = { content: 0, reasoning_content: 0 };
  let calls = 0;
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
      // The client joins the chunks of one call by this index, so it must stay the same for all
      // its parts.
      const index = calls++;
      const id = `call_${newIdentifier()}`;
      sendDelta({ tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' } }] });
      for (const [part] of args.matchAll(ARGUMENT_PIECE)) {
        sendDelta({ tool_calls: [{ index, function: { arguments: part } }] });
      }
      bytes.content += Buffer.byteLength(name + args);
    },
    end(wasCutOff: boolean) {
      // A cut-off wins over both: even after a call the reason is then length.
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
