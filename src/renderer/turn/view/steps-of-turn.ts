/*
 * Makes the list of steps that are drawn for an answer out of its parts. Everything after the last
 * piece of work is cut off, parts that are hidden or say nothing are dropped, and each one left is
 * turned into a step and folded where a fold stands at its index. An index here means the place in
 * the whole array of parts, for the folds, the continued flags and the steps alike.
 */
import type { MessagePart, TextPart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { isCompactionPart } from '../messages/compaction-part.ts';
import { cachedStep } from '../steps/cached-step.ts';
import { continuedAfter, saysSomething } from '../steps/continued-after.ts';
import { foldedStep } from '../steps/folded-step.ts';
import type { SpecFolds } from '../steps/spec-folds.ts';
import { type StepPlace, toolStepKey } from '../steps/tool-step.ts';
import type { TurnStep } from '../steps/turn-step.ts';

interface Circumstances extends Pick<StepPlace, 'state' | 'context' | 'browserHandover'> {
  readonly awaiting: boolean;
  /** The call that the pending decision is about. */
  readonly decisionCall: string | null;
}

export const isWork = (part: MessagePart) => part.type === 'tool-call' && !isCompactionPart(part);

const hasStep = (part: MessagePart): part is TextPart | ToolCallPart => isWork(part) || saysSomething(part);

/** What happened up to the last tool call; the text after it is the answer. */
export function stepsOfTurn(
  parts: readonly MessagePart[],
  folds: SpecFolds,
  { awaiting, decisionCall, ...circumstances }: Circumstances,
): TurnStep[] {
  // Without any work findLastIndex gives -1, so the end is 0 and an answer of text alone has no
  // steps.
  const end = parts.findLastIndex(isWork) + 1;
  const continued = continuedAfter(parts);
  const occurrences = new Map<string, number>();
  return parts.slice(0, end).flatMap((part, index) => {
    if (!hasStep(part) || folds.hidden.has(index)) return [];
    const call = part.type === 'tool-call' ? part : null;
    // A call id that comes twice gets 0 and then 1, which keeps the two step keys apart. Hidden
    // parts have returned by now and aren't counted.
    const occurrence = occurrences.get(call?.toolCallId ?? '') ?? 0;
    if (call) occurrences.set(call.toolCallId, occurrence + 1);
    const step = cachedStep(part, {
      index,
      key: call ? toolStepKey(call.toolCallId, occurrence) : `text:${index}`,
      continued: continued[index] === true,
      awaiting: awaiting && (call?.toolCallId === decisionCall || call?.toolName === 'question'),
      ...circumstances,
    });
    const fold = folds.at.get(index);
    return fold ? foldedStep(step, fold) : step;
  });
}
