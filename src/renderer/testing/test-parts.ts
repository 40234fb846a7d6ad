/*
 * Short builders for the parts of an answer, and for the turn view computed from them. Tests
 * combine `text`, `thought` and `call` into a list and hand it to `viewOf` or `runningView`.
 */
import type { ReasoningPart, TextPart, ToolCallPart } from '../thread-runtime/thread-message.ts';
import { type TurnView, type TurnViewInput, turnView } from '../turn/view/turn-view.ts';

export const text = (written: string): TextPart => ({ type: 'text', text: written });
export const thought = (reasoning: string): ReasoningPart => ({ type: 'reasoning', text: reasoning });

type Outcome = Partial<ToolCallPart>;
/**
 * Without a `result` the call counts as not yet done; passing this replaces the default outcome of
 * `call`.
 */
export const RUNNING: Outcome = {};
export const FAILED: Outcome = { isError: true, result: 'boom' };

/**
 * Never reset, so ids stay unique within the page, but their numbers depend on earlier calls.
 */
let calls = 0;
/** A call of its own, done unless told otherwise. */
export function call(
  toolName: string,
  args: ToolCallPart['args'] = {},
  outcome: Outcome = { result: '' },
): ToolCallPart {
  calls += 1;
  return { type: 'tool-call', toolCallId: `call-${calls}`, toolName, args, ...outcome };
}
/**
 * An omitted outcome arrives as undefined, which brings in the default of `call`: done, with an
 * empty result.
 */
export const read = (filePath: string, outcome?: Outcome) => call('read', { filePath }, outcome);

export const viewOf = (parts: TurnViewInput['parts'], input: Partial<TurnViewInput> = {}): TurnView =>
  turnView({ parts, status: undefined, durationMs: null, finished: true, ...input });
/**
 * `input` still comes last and may override the running status.
 */
export const runningView = (parts: TurnViewInput['parts'], input: Partial<TurnViewInput> = {}): TurnView =>
  viewOf(parts, { status: { type: 'running' }, finished: false, ...input });
