import type { EngineMessage, HistoryPiece, HistoryPieceRequest } from '../../shared/engine-session.ts';
import { refusal, success } from '../../shared/result.ts';
import type { LoadMessages } from './engine-requests.ts';

/** As much as passes to the page at once, and is taken in there within a frame. */
const PIECE_CHARS = 56 * 1024;
/** The person waits for it. */
const LAST_PIECE_CHARS = 24 * 1024;

export type LoadHistoryPiece = (request: HistoryPieceRequest) => Promise<HistoryPiece>;

/** Hands a chat's history on piece by piece, the last one first. */
export function createHistoryPieces(loadMessages: LoadMessages): LoadHistoryPiece {
  /** The history that is being handed on: the engine can only give all of it at once. */
  let kept: { readonly sessionID: string; readonly messages: readonly EngineMessage[] } | null = null;

  return async ({ before, ...session }) => {
    const { sessionID } = session;
    const known = before !== null && kept?.sessionID === sessionID ? success(kept.messages) : null;
    const loaded = known ?? (await loadMessages(session));
    if (!loaded.ok) return loaded;
    const messages = loaded.value;
    const end = before === null ? messages.length : messages.findIndex(({ info }) => info.id === before);
    if (end === -1) return refusal('The history has changed meanwhile');
    const start = startOfPiece(messages, end, before === null ? LAST_PIECE_CHARS : PIECE_CHARS);
    kept = start > 0 ? { sessionID, messages } : null;
    const questions = messages.slice(0, start).filter(({ info }) => info.role === 'user').length;
    return { ...success(messages.slice(start, end)), ...(start > 0 && { earlier: { questions } }) };
  };
}

/** At least one message, however long. */
function startOfPiece(messages: readonly EngineMessage[], end: number, longest: number): number {
  let chars = 0;
  const last = messages.slice(0, end).findLastIndex((message) => {
    chars += JSON.stringify(message).length;
    return chars > longest;
  });
  return Math.min(last + 1, Math.max(0, end - 1));
}
