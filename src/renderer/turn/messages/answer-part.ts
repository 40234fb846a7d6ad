import { GATEWAY_CALL_TOOL, GATEWAY_PREFIX, REPORT_SIGNAL_TOOL } from '../../../contract/tool-names.ts';
import { connectorToolOf } from '../../../shared/connector-call.ts';
import { durationOf, type EngineRecord, recordOf, recordsOf, textOf } from '../../engine/engine-record.ts';
import type {
  MessagePart,
  MessageRecord,
  ToolCallArtifact,
  ToolCallPart,
} from '../../thread-runtime/thread-message.ts';

const THINKING = /^\s*<think>[\s\S]*?(?:<\/think>\s*|$)/;

/** What an answer says. Some models write their reasoning before it, into the same text. */
export const saidAfterThinking = (text: string) => text.replace(THINKING, '');

/** A part of an engine's answer as the thread shows it, or null when there is nothing to show. */
export function answerPart(
  part: EngineRecord,
  text = textOf(part.text) ?? '',
  said = saidAfterThinking(text),
): MessagePart | null {
  if (part.type === 'tool') return part.tool === REPORT_SIGNAL_TOOL ? null : toolCallPart(part, textOf(part.id) ?? '');
  if (text === '') return null;
  if (part.type === 'text') return said === '' ? { type: 'reasoning', text } : { type: 'text', text: said };
  if (part.type !== 'reasoning') return null;
  const durationMs = durationOf(part.time);
  return { type: 'reasoning', text, ...(durationMs !== null && { durationMs }) };
}

const ABORTED = 'Tool execution aborted';
const PICTURE_URL = /^data:image\/(?:png|jpeg|webp|gif);base64,[A-Za-z0-9+/=]+$/;

/** A tool call as the engine has it now. */
export function toolCallPart(part: EngineRecord, fallbackId: string): ToolCallPart {
  const state = recordOf(part.state) ?? {};
  const failed = state.status === 'error';
  const interrupted = failed && (recordOf(state.metadata)?.interrupted === true || state.error === ABORTED);
  const isError = failed && !interrupted;
  const result = interrupted ? null : (textOf(state.output) ?? (failed ? textOf(state.error) : null));
  const artifact = toolArtifact(state, interrupted, textOf(part.messageID));
  return {
    type: 'tool-call',
    toolCallId: textOf(part.callID) || fallbackId,
    ...calledTool(textOf(part.tool) ?? 'tool', recordOf(state.input) ?? {}),
    ...(result !== null && { result }),
    ...(isError && { isError }),
    ...(Object.keys(artifact).length > 0 && { artifact }),
  };
}

/** The connectors' tools are all called through one, which names the connector and its tool in its arguments. */
function calledTool(toolName: string, args: EngineRecord): Pick<ToolCallPart, 'toolName' | 'args'> {
  const name = toolName === GATEWAY_CALL_TOOL ? textOf(args.name) : null;
  if (name === null || !connectorToolOf(name)) return { toolName, args };
  return { toolName: `${GATEWAY_PREFIX}${name}`, args: recordOf(args.arguments) ?? {} };
}

function toolArtifact(state: EngineRecord, interrupted: boolean, step: string | null): ToolCallArtifact {
  const title = textOf(state.title);
  const metadata = recordOf(state.metadata);
  const durationMs = durationOf(state.time);
  const images = recordsOf(state.attachments).flatMap(({ url }) => {
    const address = textOf(url);
    return address !== null && PICTURE_URL.test(address) ? [address] : [];
  });
  return {
    ...(title && { title }),
    ...(metadata && { metadata }),
    ...(durationMs !== null && { durationMs }),
    ...(interrupted && { interrupted }),
    ...(step && { step }),
    ...(images.length > 0 && { images }),
  };
}

/** The engine may give several calls one id; a thread can't tell them apart then. */
export function distinctToolCallIds(content: readonly MessagePart[]): readonly MessagePart[] {
  const repeats = new Map<string, number>();
  return content.map((part) => {
    if (part.type !== 'tool-call') return part;
    const { toolCallId } = part;
    let repeat = repeats.get(toolCallId);
    if (repeat === undefined) {
      repeats.set(toolCallId, 0);
      return part;
    }
    let distinct: string;
    do {
      repeat += 1;
      distinct = `${toolCallId}#${repeat}`;
    } while (repeats.has(distinct));
    repeats.set(toolCallId, repeat).set(distinct, 0);
    return withId(part, distinct);
  });
}

/** Renamed calls by what they were, so that a call that hasn't changed is the same object again. */
const renamed = new WeakMap<ToolCallPart, ToolCallPart>();

function withId(part: ToolCallPart, toolCallId: string): ToolCallPart {
  const known = renamed.get(part);
  if (known?.toolCallId === toolCallId) return known;
  const copy = { ...part, toolCallId };
  renamed.set(part, copy);
  return copy;
}

/** For display: a call without an outcome, in a turn that still runs, shows itself as running. */
export function stillRunning(part: MessagePart): MessagePart {
  if (part.type !== 'tool-call' || part.result !== undefined || part.isError || part.artifact?.interrupted) return part;
  return { ...part, status: { type: 'running' } };
}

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

/** Nobody has answered anything there: the person has had the conversation summed up. */
export function isSummaryAlone({ content, status, metadata }: MessageRecord): boolean {
  const isOver = status !== undefined || metadata?.custom.finishedAt !== undefined;
  return !isOver && content.length > 0 && content.every(isCompactionPart);
}

export function compactionSummaryOf({ args }: ToolCallPart): string {
  return textOf(args.summary) ?? '';
}
