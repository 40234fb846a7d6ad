import type { EngineMessage } from '../../../shared/chat-session.ts';

/** How far the latest summary of the conversation has come; none also when it failed. */
export function compactionProgress(messages: readonly EngineMessage[]): 'none' | 'writing' | 'written' {
  const last = lastCompaction(messages);
  if (!last || last.summary?.info.error) return 'none';
  return last.summary?.info.finish ? 'written' : 'writing';
}

/** The messages that the latest compaction left if it failed, in the order in which they have to go. */
export function failedCompactionIds(messages: readonly EngineMessage[]): readonly string[] {
  const last = lastCompaction(messages);
  if (!last?.summary?.info.error) return [];
  return [last.summary.info.id, last.prompt.info.id].filter((id) => typeof id === 'string');
}

function lastCompaction(messages: readonly EngineMessage[]) {
  const place = messages.findLastIndex(
    ({ info, parts }) => info.role === 'user' && parts.some(({ type }) => type === 'compaction'),
  );
  const prompt = messages[place];
  if (!prompt) return null;
  const summary = messages.slice(place).find(({ info }) => info.role === 'assistant' && info.summary === true);
  return { prompt, summary };
}
