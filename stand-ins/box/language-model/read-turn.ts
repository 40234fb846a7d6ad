import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import type { RecordTroubles } from '../dashboards/record-troubles.ts';
import type { DatasetName } from '../dashboards/stored-datasets.ts';
import { type ChatMessage, type ChatRequest, callsOf, partsOf, textsOf } from './chat-request.ts';

export interface ToolResult {
  readonly tool: string;
  readonly text: string;
}

/** What the practice model finds in its box. */
export interface Surroundings {
  /** The person's own table, to make dashboards of. */
  readonly dataset: DatasetName | undefined;
  readonly recordTroubles: RecordTroubles;
}

/** Where the conversation stands since the person last wrote. */
export interface Turn extends Surroundings {
  readonly asked: string;
  /** What came of the model's calls since, in their order. */
  readonly results: readonly ToolResult[];
  readonly offeredTools: ReadonlySet<string>;
  /** How often the model has spoken before. */
  readonly answersBefore: number;
  /** The id of the dashboard that was shown last in this chat. */
  readonly lastDashboard: string | undefined;
}

/** The first line of what a tool answers when it has saved a dashboard; null for every other answer. */
export function receiptIn(answer: string) {
  const receipt = jsonObjectIn(answer.split('\n', 1)[0] ?? '');
  return typeof receipt?.artifactId === 'string' ? { ...receipt, artifactId: receipt.artifactId } : null;
}

export function readTurn({ messages, tools = [] }: ChatRequest, around: Surroundings): Turn {
  const start = messages.findLastIndex(
    (message, index) => message.role === 'user' && !showsResults(message, messages[index - 1]),
  );
  const since = messages.slice(start + 1);
  const called = new Map(since.flatMap(callsOf).map((call) => [call.id, call.function.name]));
  return {
    asked: start < 0 ? '' : typedText(messages[start]!),
    results: since.flatMap((message) =>
      message.role === 'tool'
        ? [{ tool: called.get(message.tool_call_id) ?? 'tool', text: textsOf(message).join('\n') }]
        : [],
    ),
    offeredTools: new Set(tools.map((tool) => tool.function.name)),
    answersBefore: messages.filter((message) => message.role === 'assistant' && callsOf(message).length === 0).length,
    lastDashboard: messages
      .flatMap((message) => (message.role === 'tool' ? (receiptIn(textsOf(message).join('\n')) ?? []) : []))
      .at(-1)?.artifactId,
    ...around,
  };
}

/** Pictures that a tool gave come as a message of their own, since a tool's answer is only text. */
const showsResults = (message: ChatMessage, before: ChatMessage | undefined) =>
  before?.role === 'tool' && partsOf(message).some((part) => part.type !== 'text');

/**
 * Beside what the person typed: the skills to use and what a scheduled task is told, around it; documents and what the
 * engine says of files, after it.
 */
const ADDED = [
  /^Сработала (?:отложенная|регулярная) задача «.+»\.(?:\n.+)?\n\n/u,
  /\n\nЕсли с прошлого раза ничего не изменилось, .+$/u,
  /^Используй навыки? «.+»\.(?:\s+|$)/u,
  /<document id="(\w+)"[^>]*>[\s\S]*?<\/document id="\1">/gu,
  /^\[.+ is attached, but .+\]$/gmu,
];

export const typedText = (message: ChatMessage) =>
  ADDED.reduce((text, added) => text.replace(added, ''), textsOf(message).join('\n\n').trimStart()).trim();
