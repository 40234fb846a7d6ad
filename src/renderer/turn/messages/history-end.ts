import type { EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { type Result, success } from '../../../shared/result.ts';
import { textOf } from '../../engine/engine-record.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { EarlierMessages } from '../../thread-runtime/thread.ts';
import { historyToThreadMessages } from './history-to-messages.ts';
import { type HistoryEntry, isPersonMessage, isUnfinished, readHistory } from './session-history.ts';

/** The last turns of a chat's history. */
export interface HistoryEnd {
  readonly entries: readonly EngineMessage[];
  /** Null when these are all. */
  readonly earlier: EarlierHistory | null;
}

interface EarlierHistory {
  /** About how many it has. */
  readonly questions: number;
  read(): Promise<Result<HistoryEnd>>;
}

/** Reads a history backwards until there is enough of it. */
export async function readHistoryEnd(
  session: SessionRef,
  isEnough: (entries: readonly EngineMessage[]) => boolean,
): Promise<Result<HistoryEnd>> {
  let end = await readPiece(session, null, []);
  while (end.ok && end.value.earlier && !isEnough(end.value.entries)) {
    const { entries, earlier } = end.value;
    const before = await earlier.read();
    end = before.ok ? success({ ...before.value, entries: [...before.value.entries, ...entries] }) : before;
  }
  return end;
}

/** `cut` is what a later piece had of a turn that begins in this one. */
async function readPiece(
  session: SessionRef,
  before: string | null,
  cut: readonly EngineMessage[],
): Promise<Result<HistoryEnd>> {
  const piece = await bridge()
    .chat.loadMessages({ ...session, before })
    .catch(refusalOf);
  if (!piece.ok) return piece;
  const entries = [...piece.value, ...cut];
  if (!piece.earlier) return success({ entries, earlier: null });
  const begin = firstTurn(entries);
  const rest = entries.slice(0, begin);
  const first = textOf(entries[0]?.info.id);
  return success({
    entries: entries.slice(begin),
    earlier: {
      questions: piece.earlier.questions + readHistory(rest).filter(isPersonMessage).length,
      read: () => readPiece(session, first, rest),
    },
  });
}

/** Where the first turn begins that reads the same without what comes before it; the length when there is none. */
function firstTurn(entries: readonly EngineMessage[]): number {
  const history = readHistory(entries);
  const isBehindAnswer = (index: number) => {
    const before = history[index - 1];
    return before?.kind === 'answer' && !isUnfinished([before]);
  };
  const asks = ({ kind }: HistoryEntry) => kind === 'question' || kind === 'repeated';
  const begin = history.findIndex((entry, index) => {
    if (!isPersonMessage(entry) || !isBehindAnswer(index)) return false;
    // After a summary, a question may be the last one once more, and that may stand before a note.
    const next = history.findIndex((later, place) => place >= index && asks(later));
    return next === -1 || isBehindAnswer(next);
  });
  return begin === -1 ? entries.length : begin;
}

/** The same as a thread takes it. */
export function earlierMessages({ questions, read }: EarlierHistory): EarlierMessages {
  return {
    // Each has its answer.
    count: 2 * questions,
    async read() {
      const end = await read();
      if (!end.ok) return end;
      const { entries, earlier } = end.value;
      return success({ messages: historyToThreadMessages(entries), earlier: earlier && earlierMessages(earlier) });
    },
  };
}
