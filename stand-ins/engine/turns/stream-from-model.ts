/*
 * Asks a model's server for one answer and yields it as small typed pieces: text, reasoning,
 * calls, finish and usage. The bytes are split into events, each event is checked against a
 * schema, and its content is yielded in a fixed order. An answer that comes whole as JSON takes
 * the same path as a single event. One timer watches for silence throughout, and faults are sorted
 * at the end by whether the caller aborted, the timer fired or the connection broke.
 */
import { z } from 'zod';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import type { TokenCount } from '../conversations/conversation.ts';
import { patientFetch } from '../tool-servers/patient-fetch.ts';
import {
  faultInStream,
  lostConnection,
  ModelFailure,
  refusedRequest,
  silentModel,
  unreadableAnswer,
} from './model-failure.ts';

export type ModelPiece =
  | { readonly type: 'text' | 'reasoning'; readonly text: string }
  | { readonly type: 'call'; readonly index: number; readonly id: string; readonly name: string; readonly args: string }
  | { readonly type: 'finish'; readonly reason: string }
  | { readonly type: 'usage'; readonly tokens: TokenCount };

export interface ModelCall {
  readonly baseURL: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: JsonObject;
  /** The longest wait between two pieces of the answer. */
  readonly silenceMs: number;
  readonly signal: AbortSignal;
}

/**
 * Servers leave out counts or send null; as 0 they can go into the sums of `piecesOf`.
 */
const count = z
  .number()
  .nullish()
  .transform((tokens) => tokens ?? 0);
const word = z
  .string()
  .nullish()
  .transform((text) => text ?? '');

const writtenSchema = z
  .object({
    content: word,
    reasoning_content: word,
    /** What the model says in place of an answer that it won't give. */
    refusal: word,
    tool_calls: z
      .array(
        z.object({
          index: z.number().optional(),
          id: word,
          function: z.object({ name: word, arguments: word }),
        }),
      )
      .nullish(),
  })
  .nullish();

/**
 * Choices may be missing, as in a chunk that carries only the usage or an error.
 */
const chunkSchema = z.object({
  error: z.unknown().optional(),
  choices: z
    .array(
      z.object({
        delta: writtenSchema,
        /** In place of the above in an answer that comes whole. */
        message: writtenSchema,
        finish_reason: word,
      }),
    )
    .default([]),
  usage: z
    .object({
      prompt_tokens: count,
      completion_tokens: count,
      total_tokens: count,
      prompt_tokens_details: z.object({ cached_tokens: count }).nullish(),
      completion_tokens_details: z.object({ reasoning_tokens: count }).nullish(),
    })
    .nullish(),
});

/** One answer of the model, piece by piece; every failure but an abort is a `ModelFailure`. */
export async function* streamFromModel(call: ModelCall): AsyncGenerator<ModelPiece> {
  const { baseURL, headers, body, silenceMs, signal } = call;
  // Kept apart from the caller's signal, so that the catch can tell a silent model from an abort.
  const silence = new AbortController();
  const alarm = setTimeout(() => silence.abort(), silenceMs);
  let answering = false;
  let finished = false;
  try {
    const response = await patientFetch(`${baseURL}/chat/completions`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'text/event-stream', ...headers },
      body: JSON.stringify(body),
      signal: AbortSignal.any([signal, silence.signal]),
    });
    if (!response.ok || !response.body) {
      throw refusedRequest(response.status, await response.text(), response.headers.get('retry-after'));
    }
    answering = true;
    // Some servers never stream, whatever they are asked.
    const isWhole = response.headers.get('content-type')?.includes('json');
    // Each arrival of bytes starts the wait anew. An answer that comes whole doesn't, so it has to
    // be there within `silenceMs` of the request's start.
    const events = isWhole ? [await response.text()] : eventsIn(response.body, () => alarm.refresh());
    for await (const data of events) {
      if (data === '[DONE]') return;
      for (const piece of piecesOf(data)) {
        // Reading goes on after the finish, because the usage may come in a later chunk.
        finished ||= piece.type === 'finish';
        yield piece;
      }
    }
    // Caught right below and reported as a lost connection, since `answering` is true by now.
    if (!finished) throw new Error('the answer ended early');
  } catch (fault) {
    // An abort by the caller passes through as it is, and so do failures that already have their
    // kind.
    if (signal.aborted || fault instanceof ModelFailure) throw fault;
    // The answer is complete by then; a break or silence after it can cost no more than the usage.
    if (finished) return;
    throw silence.signal.aborted ? silentModel() : lostConnection(fault, { answering });
  } finally {
    // Also reached when the consumer stops reading early, so no timer outlives the answer.
    clearTimeout(alarm);
  }
}

async function* eventsIn(body: ReadableStream<Uint8Array>, onPiece: () => void): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let rest = '';
  for await (const bytes of body) {
    onPiece();
    // Only what is new is searched: a line may hold a picture.
    const [first, ...others] = decoder.decode(bytes, { stream: true }).split('\n');
    // Chunks end anywhere. After `data: {"a"` and then `:1}` with a line break, the first yields
    // nothing and waits in `rest`; the second completes the line.
    const lines = [rest + first!, ...others];
    rest = lines.pop()!;
    // Blank lines, comments and other fields of the event stream are skipped.
    for (const line of lines) if (line.startsWith('data:')) yield line.slice('data:'.length).trim();
  }
}

function* piecesOf(data: string): Generator<ModelPiece> {
  const chunk = chunkSchema.safeParse(jsonObjectIn(data));
  if (!chunk.success) throw unreadableAnswer(z.prettifyError(chunk.error));
  const { error, choices, usage } = chunk.data;
  // Looked at before the choices, as a server can report a fault inside a stream that began with a
  // good status.
  if (error) throw faultInStream(error);
  for (const { delta, message, finish_reason: reason } of choices) {
    const written = delta ?? message;
    if (written?.reasoning_content) yield { type: 'reasoning', text: written.reasoning_content };
    for (const text of [written?.content, written?.refusal]) if (text) yield { type: 'text', text };
    for (const [place, { index, id, function: named }] of (written?.tool_calls ?? []).entries()) {
      // The index tells which call a fragment belongs to. Where it is missing, calls of a whole
      // answer are told apart by their place in the list, while streamed fragments count towards
      // call 0.
      yield { type: 'call', index: index ?? (message ? place : 0), id, name: named.name, args: named.arguments };
    }
    if (reason) yield { type: 'finish', reason };
  }
  if (!usage) return;
  const read = usage.prompt_tokens_details?.cached_tokens ?? 0;
  const reasoning = usage.completion_tokens_details?.reasoning_tokens ?? 0;
  // The parts don't overlap. A prompt of 100 with 60 cached and a completion of 30 with 10 for
  // reasoning give input 40, cache read 60, output 20 and reasoning 10. If the server names no
  // total, it is 100 + 30 = 130, the sum of these four.
  const tokens = {
    total: usage.total_tokens || usage.prompt_tokens + usage.completion_tokens,
    input: usage.prompt_tokens - read,
    output: usage.completion_tokens - reasoning,
    reasoning,
    cache: { read, write: 0 },
  };
  yield { type: 'usage', tokens };
}
