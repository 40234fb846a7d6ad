import { chatNoteOf } from './chat-note.ts';
import { isCopiedQuestion } from './copied-question.ts';
import { type EngineRecord, recordOf, recordsOf, stampOf } from './engine-record.ts';

type EntryKind =
  | 'question'
  /** Written by the application in the person's place. */
  | 'note'
  /** What the engine tells the model on its own account. */
  | 'prompt'
  /** The last question once more: the conversation was too long for it and has been summed up. */
  | 'repeated'
  | 'answer'
  | 'summary'
  | 'other';

/** One message of a session's history, and what it is in the conversation. */
export interface HistoryEntry {
  readonly kind: EntryKind;
  readonly info: EngineRecord;
  readonly parts: readonly EngineRecord[];
}

/** As many entries as were given, in the same order. */
export function readHistory(entries: readonly unknown[]): readonly HistoryEntry[] {
  let question: HistoryEntry['parts'] | null = null;
  let overflowed = false;
  let repeatsNext = false;
  return entries.map((value) => {
    const entry = readEntry(value);
    const { kind, parts } = entry;
    if (kind === 'answer' || kind === 'summary') {
      repeatsNext = overflowed && isWrittenSummary(entry);
    } else if (kind === 'prompt' || kind === 'note') {
      overflowed = parts.some(({ type, overflow }) => type === 'compaction' && overflow === true);
      repeatsNext = false;
    } else if (kind === 'question') {
      const repeated: boolean = repeatsNext && (question === null || isCopiedQuestion(parts, question));
      overflowed = false;
      repeatsNext = false;
      if (repeated) return { ...entry, kind: 'repeated' };
      question = parts;
    }
    return entry;
  });
}

export function isPersonMessage({ kind }: HistoryEntry): boolean {
  return kind === 'question' || kind === 'note';
}

export function isWrittenSummary({ kind, info }: HistoryEntry): boolean {
  return kind === 'summary' && !recordOf(info.error) && completedAt(info) !== null;
}

export const createdAt = (info: EngineRecord): number | null => stampOf(recordOf(info.time)?.created);
export const completedAt = (info: EngineRecord): number | null => stampOf(recordOf(info.time)?.completed);

function readEntry(value: unknown): HistoryEntry {
  const entry = recordOf(value) ?? {};
  const info = recordOf(entry.info) ?? entry;
  const parts = recordsOf(entry.parts);
  return { kind: kindOf(info, parts), info, parts };
}

function kindOf({ role, summary }: EngineRecord, parts: HistoryEntry['parts']): EntryKind {
  if (role === 'assistant') return summary === true ? 'summary' : 'answer';
  if (role !== 'user') return 'other';
  if (chatNoteOf(parts)) return 'note';
  return parts.length > 0 && parts.every(isByProgram) ? 'prompt' : 'question';
}

const isByProgram = ({ type, synthetic }: EngineRecord) =>
  type === 'compaction' || (type === 'text' && synthetic === true);
