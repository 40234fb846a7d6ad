import type { EngineMessage } from '../../../shared/chat-session.ts';

/** The place of the first message that the model still sees: a summary stands for those before it. */
export function contextStart(history: readonly EngineMessage[]): number {
  const summedUp = new Set(history.filter(isWrittenSummary).map(({ info }) => info.parentID));
  const place = history.findLastIndex(
    (message) => message.info.role === 'user' && summedUp.has(message.info.id) && compactionIn(message),
  );
  const request = history[place];
  if (!request) return 0;
  const firstKept = compactionIn(request)?.tail_start_id;
  if (typeof firstKept !== 'string') return place;
  return Math.max(
    0,
    history.findIndex(({ info }) => info.id === firstKept),
  );
}

const compactionIn = ({ parts }: EngineMessage) => parts.find(({ type }) => type === 'compaction');

const isWrittenSummary = ({ info }: EngineMessage) =>
  info.role === 'assistant' && info.summary && info.finish && !info.error;
