import { NOTE_KIND_MARK, NOTE_LABEL_MARK, typedIdIn } from '../../../shared/message-marks.ts';
import { type EngineRecord, recordOf, recordsOf, stampOf, textOf } from '../../engine/engine-record.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';

/** One message of a session's history, and what it is in the conversation. */
export interface HistoryEntry {
  readonly kind: EntryKind;
  readonly info: EngineRecord;
  readonly parts: readonly EngineRecord[];
}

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

/** As many entries as were given, in the same order. */
export function readHistory(entries: readonly unknown[]): readonly HistoryEntry[] {
  let question: HistoryEntry['parts'] | null = null;
  let questionId: string | null = null;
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
      const id = typedIdIn(parts);
      const isNamed = id !== null && id === questionId;
      const repeated = isNamed || (repeatsNext && (question === null || isCopiedQuestion(parts, question)));
      overflowed = false;
      repeatsNext = false;
      if (repeated) return { ...entry, kind: 'repeated' };
      question = parts;
      questionId = id;
    }
    return entry;
  });
}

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

/** Whether these parts ask the same again. A file may have become a text that only names it. */
function isCopiedQuestion(parts: readonly EngineRecord[], question: readonly EngineRecord[]): boolean {
  return parts.length === question.length && question.every((asked, index) => isCopiedPart(parts[index] ?? {}, asked));
}

function isCopiedPart(part: EngineRecord, asked: EngineRecord): boolean {
  if (part.type === 'text' && asked.type === 'file') {
    return part.text === `[Attached ${textOf(asked.mime) ?? ''}: ${textOf(asked.filename) || 'file'}]`;
  }
  if (part.type !== asked.type) return false;
  return part.type === 'file' ? part.url === asked.url : part.text === asked.text;
}

export function isPersonMessage({ kind }: HistoryEntry): boolean {
  return kind === 'question' || kind === 'note';
}

export function isWrittenSummary({ kind, info }: HistoryEntry): boolean {
  return kind === 'summary' && !recordOf(info.error) && completedAt(info) !== null;
}

/** Tells the model to sum the conversation up because the person, not the engine, wants that. */
export function asksForSummary({ parts }: HistoryEntry): boolean {
  return parts.some(({ type, auto }) => type === 'compaction' && auto === false);
}

/** Whether a turn ends in the middle of an answer. */
export function isUnfinished(turn: readonly HistoryEntry[]): boolean {
  // A summary that the person has asked for is no part of the answer before it.
  const last = turn.findLast(
    (entry, place) => ![turn[place - 1], entry].some((known) => known && asksForSummary(known)),
  )?.info;
  return last?.role === 'assistant' && completedAt(last) === null && !recordOf(last.error);
}

export const createdAt = (info: EngineRecord): number | null => stampOf(recordOf(info.time)?.created);
export const completedAt = (info: EngineRecord): number | null => stampOf(recordOf(info.time)?.completed);

/** What the application says in the person's place, for instance that a task has begun. */
interface ChatNote {
  readonly kind: string;
  readonly text: string;
}

export function chatNoteOf(parts: readonly EngineRecord[]): ChatNote | null {
  for (const part of parts) {
    const metadata = part.type === 'text' ? recordOf(part.metadata) : null;
    const kind = textOf(metadata?.[NOTE_KIND_MARK]);
    const text = textOf(part.text);
    if (kind && text !== null) return { kind, text: textOf(metadata?.[NOTE_LABEL_MARK]) || text };
  }
  return null;
}

/** Of a question or a note. */
export function idsOf({ info, parts }: HistoryEntry): Pick<MessageRecord, 'id' | 'engineId' | 'typedId'> {
  const engineId = textOf(info.id);
  const typedId = typedIdIn(parts);
  const id = typedId ?? engineId;
  return { ...(id && { id }), ...(engineId && { engineId }), ...(typedId && { typedId }) };
}

export interface EngineMessageRef {
  readonly id: string;
  /** `engine` for what the engine says to itself in the person's place. */
  readonly role: string;
}

/** The engine's messages as they stand in the conversation. */
export function engineMessageOrder(entries: readonly unknown[]): readonly EngineMessageRef[] {
  return readHistory(entries).flatMap((entry) => {
    const id = textOf(entry.info.id);
    const role = roleOf(entry);
    return id && role !== null ? [{ id, role }] : [];
  });
}

const roleOf = ({ kind, info }: HistoryEntry) =>
  kind === 'prompt' || kind === 'repeated' ? 'engine' : textOf(info.role);
