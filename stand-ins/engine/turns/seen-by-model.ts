/*
 * Picks the entries that the model sees: all talk, or the last compaction with a finished summary,
 * that summary and the talk kept after it. Compactions and summaries themselves never count as
 * talk.
 */
import { type AssistantMessage, type Entry, isAnswer, type PartOf } from '../conversations/conversation.ts';

/** What the model is shown of a conversation: once it was compacted, the summary stands for what came before. */
export function seenByModel(entries: readonly Entry[]): readonly Entry[] {
  const summaries = new Map(entries.filter(isWrittenSummary).map((summary) => [summary.info.parentID, summary]));
  // A compaction without a finished summary is skipped in favour of an earlier one.
  const last = entries.findLastIndex((entry) => compactionIn(entry) && summaries.has(entry.info.id));
  const request = entries[last];
  if (!request) return entries.filter(isTalk);
  const tail = entries.findIndex(({ info }) => info.id === compactionIn(request)?.tail_start_id);
  // With the request at 6, its summary at 7 and the tail at 4, this gives 6, 7, 4, 5, 8 and so on.
  // Without a tail, the talk after the request follows.
  return [request, summaries.get(request.info.id)!, ...entries.slice(tail === -1 ? last : tail).filter(isTalk)];
}

function compactionIn({ parts }: Entry): PartOf<'compaction'> | undefined {
  return parts.find((part) => part.type === 'compaction');
}

function isWrittenSummary(entry: Entry): entry is Entry<AssistantMessage> {
  return isAnswer(entry) && entry.info.summary === true && Boolean(entry.info.finish) && !entry.info.error;
}

const isTalk = (entry: Entry) => !compactionIn(entry) && !(isAnswer(entry) && entry.info.summary);
