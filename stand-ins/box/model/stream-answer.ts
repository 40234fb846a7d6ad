/*
 * Sends an answer piece by piece through the completion writer, with a random pause after each
 * piece of text or reasoning. The loop in write asks for the next piece only after the pause, so a
 * generator does no work ahead, and leaving the loop early closes it.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import type { Stream } from '../../local-server.ts';
import { createCompletionWriter } from './completion-writer.ts';
import type { Piece } from './piece.ts';

const WORD_MS = { shortest: 20, longest: 40 };

interface Answering {
  readonly model: string;
  readonly promptTokens: number;
  /** The answer is cut off there. */
  readonly mostTokens: number;
}

/** Writes an answer at the pace of a model, until it ends or nobody listens any more. */
export function streamAnswer(pieces: Iterable<Piece>, answering: Answering): Stream {
  return (response) => {
    const gone = new AbortController();
    // Close also comes after a normal end; by then no pause is left to abort.
    response.on('close', () => gone.abort());
    write(response, pieces, answering, gone.signal).catch((error: unknown) => {
      if (!gone.signal.aborted) console.error('The practice model failed:', error);
      response.destroy();
    });
  };
}

async function write(
  response: ServerResponse,
  pieces: Iterable<Piece>,
  { model, promptTokens, mostTokens }: Answering,
  signal: AbortSignal,
): Promise<void> {
  const answer = createCompletionWriter(response, model, promptTokens);
  for (const piece of pieces) {
    if ('breaksOff' in piece) return void response.destroy();
    if ('silentMs' in piece) {
      // Rejects as soon as the signal aborts, even in the middle of a long silence.
      await pause(piece.silentMs, undefined, { signal });
      continue;
    }
    if ('call' in piece) {
      // A call goes out at once, with no pause after it.
      answer.call(piece.call.tool, piece.call.args);
      continue;
    }
    if ('reasoning' in piece) answer.write('reasoning_content', piece.reasoning);
    else answer.write('content', piece.text);
    if (answer.spentTokens() >= mostTokens) return answer.end(true);
    await pause(WORD_MS.shortest + Math.random() * (WORD_MS.longest - WORD_MS.shortest), undefined, { signal });
  }
  answer.end(false);
}
