import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { textOf } from './engine-record.ts';

const COMPACTION_TOOL = 'orvanta-compaction';

/** Marks in an answer where the engine summed the conversation up. It has a result, so it never counts as running. */
export function compactionPart(summaryMessageId: string, summary: string): ToolCallPart {
  return {
    type: 'tool-call',
    toolCallId: `${COMPACTION_TOOL}:${summaryMessageId}`,
    toolName: COMPACTION_TOOL,
    args: { summary },
    result: '',
  };
}

export function isCompactionPart(part: MessagePart): part is ToolCallPart {
  return part.type === 'tool-call' && part.toolName === COMPACTION_TOOL;
}

export function compactionSummaryOf({ args }: ToolCallPart): string {
  return textOf(args.summary) ?? '';
}
