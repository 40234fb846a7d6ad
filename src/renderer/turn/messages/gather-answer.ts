/*
 * Folds the engine's messages of one turn into a single assistant message. One pass over the
 * entries collects the parts to show, while status, finish time and token count are overwritten as
 * later messages bring theirs. A run of compactions is tracked alongside and can replace the final
 * status with a failure. The entries must come in conversation order, since the last one decides
 * how the answer ends.
 */
import { abortedByEngine } from '../../../shared/aborted-by-engine.ts';
import { COMPACTION_LIMIT_MARK, CompactionRun } from '../../../shared/compaction-run.ts';
import type { MessagePart, MessageRecord, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { answerPart } from './answer-part.ts';
import { compactionPart } from './compaction-part.ts';
import { answerTokens, COMPACTION_LIMIT_FAILURE } from './context-fill.ts';
import { type EngineRecord, recordOf, textOf } from './engine-record.ts';
import { metadataOf } from './message-metadata.ts';
import { completedAt, createdAt, type HistoryEntry, isWrittenSummary } from './read-history.ts';
import { distinctToolCallIds } from './tool-call-part.ts';
import { turnFailure } from './turn-failure.ts';

/** All that the engine wrote in one turn as one answer, which ends as its last message did. Null before it has begun. */
export function gatherAnswer(entries: readonly HistoryEntry[]): MessageRecord | null {
  const compactions = new CompactionRun();
  const content: MessagePart[] = [];
  let first: EngineRecord | null = null;
  let status: MessageStatus | null = null;
  let finishedAt: number | null = null;
  let usedTokens: number | null = null;
  let requested = false;

  for (const entry of entries) {
    const { kind, info, parts } = entry;
    const id = textOf(info.id) ?? '';
    if (kind === 'prompt' || kind === 'repeated') {
      // Set anew at each prompt, so it speaks of the summary that follows. A compaction the person
      // asked for has auto === false and isn't counted in the run.
      requested = parts.some(({ type, auto }) => type === 'compaction' && auto === false);
      if (!requested && parts.some(isCompaction)) compactions.noteCompaction(id);
    }
    if (kind !== 'answer' && kind !== 'summary') continue;
    if (parts.some(isDoneCall)) compactions.noteWork();

    const completed = completedAt(info);
    const summary = isWrittenSummary(entry) ? textIn(parts) : '';
    if (summary !== '') {
      content.push(compactionPart(id, summary));
      // A summary gives the finish time only while nothing came before it; an answer that follows
      // overwrites it, with null if that answer is still being written.
      if (!first) finishedAt = completed;
      first ??= info;
      continue;
    }
    // A summary that the person asked for leaves no trace when it fails.
    if (kind === 'summary' && requested) continue;
    const written = kind === 'answer' ? parts.flatMap((part) => answerPart(part) ?? []) : [];
    const end = endOf(info);
    // A message that has only just begun is passed over, so the status and finish time of the one
    // before it stay.
    if (written.length === 0 && !end && completed === null) continue;
    first ??= info;
    content.push(...written);
    // Null overwrites too: an error that a later message got past doesn't remain on the answer.
    status = end;
    finishedAt = completed;
    usedTokens = answerTokens(info) ?? usedTokens;
  }

  if (!first) return null;
  // Stands after the loop because it must win over whatever status the last message left.
  if (compactions.over()) status = { type: 'incomplete', reason: 'error', error: COMPACTION_LIMIT_FAILURE };
  const id = textOf(first.id);
  return {
    ...(id && { id }),
    role: 'assistant',
    content: distinctToolCallIds(content),
    ...(status && { status }),
    ...metadataOf({ sentAt: createdAt(first), finishedAt, usedTokens }),
  };
}

/** Also one that was taken back because there had been too many. */
const isCompaction = ({ type, metadata }: EngineRecord) =>
  type === 'compaction' || recordOf(metadata)?.[COMPACTION_LIMIT_MARK] === true;

const isDoneCall = ({ type, state }: EngineRecord) => type === 'tool' && recordOf(state)?.status === 'completed';

const textIn = (parts: readonly EngineRecord[]) =>
  parts.flatMap(({ type, text }) => (type === 'text' ? (textOf(text) ?? []) : [])).join('');

/**
 * An abort is also recorded as an error, so it is told apart first and ends as cancelled, without
 * an error text.
 */
function endOf(info: EngineRecord): MessageStatus | null {
  if (!recordOf(info.error)) return null;
  if (abortedByEngine(info)) return { type: 'incomplete', reason: 'cancelled' };
  return { type: 'incomplete', reason: 'error', error: turnFailure(info) };
}
