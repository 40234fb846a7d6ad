import { GATEWAY_SEARCH_TOOL } from '../../../contract/tool-names.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { readRefusal } from '../steps/failure-reason.ts';
import { browserOutput, stepOutput, technicalArgs } from '../steps/step-output.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { isFailed } from '../steps/wording/step-wording.ts';
import type { StepFact } from '../steps/wording/tool-wording.ts';

/** What opens under a step. */
export interface StepContent {
  readonly facts: readonly StepFact[];
  readonly output: string;
  /** The output as the tool gave it. */
  readonly raw: string;
  readonly technical: string;
  readonly images: readonly string[];
}

/** Null when there is nothing to open. */
export function stepContent(step: TurnStep, { toolName, args, result, isError }: ToolCallPart): StepContent | null {
  // What is wrong with the connector is told elsewhere; the call itself says nothing more.
  if (readRefusal(toolName, result, isError)) return null;
  const search = toolName === GATEWAY_SEARCH_TOOL;
  const factsOnly = search || step.checks !== undefined;
  const output = step.browser ? browserOutput(toolName, result) : stepOutput(result);
  const content = {
    facts: step.facts,
    output: factsOnly || isFailed(step.status) ? '' : output,
    raw: factsOnly ? '' : (result ?? ''),
    technical: search ? '' : technicalArgs(args),
    images: step.browser?.images ?? [],
  };
  return Object.values(content).some(({ length }) => length > 0) ? content : null;
}

/** The line under a failed step. */
export function failureLine({ reason, status }: Pick<TurnStep, 'reason' | 'status'>): string | null {
  const sentences = [reason && `${reason}.`, status === 'failed-continued' && 'Ассистент продолжил без него.'];
  return sentences.filter(Boolean).join(' ') || null;
}
