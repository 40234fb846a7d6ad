import { GATEWAY_SEARCH_TOOL } from '../../../contract/tool-names.ts';
import { readRefusal } from '../../connectors/connector-refusal.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { browserOutput, stepOutput, technicalArgs } from '../steps/step-output.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { isFailed } from '../steps/wording/step-wording.ts';
import type { StepFact } from '../steps/wording/tool-wording.ts';
import { isPlan, planOfParts } from '../view/turn-plan.ts';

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
export function stepContent(step: TurnStep, part: ToolCallPart): StepContent | null {
  const { toolName, args, result, isError } = part;
  // What is wrong with the connector is told elsewhere; the call itself says nothing more.
  if (readRefusal(toolName, result, isError)) return null;
  const search = toolName === GATEWAY_SEARCH_TOOL;
  const factsOnly = search || step.checks !== undefined;
  const output = step.browser ? browserOutput(toolName, result) : (planOutput(part) ?? stepOutput(result));
  const content = {
    facts: step.facts,
    output: factsOnly || isFailed(step.status) ? '' : output,
    raw: factsOnly ? '' : (result ?? ''),
    technical: search ? '' : technicalArgs(args),
    images: step.browser?.images ?? [],
  };
  return Object.values(content).some(({ length }) => length > 0) ? content : null;
}

const PLAN_MARKS = { done: '✓', current: '→', pending: '○' } as const;

/** The lines of a plan as the call left it: the engine answers with the data that it was given. */
function planOutput(part: ToolCallPart): string | null {
  if (!isPlan(part)) return null;
  const steps = planOfParts([part])?.steps ?? [];
  return steps.map(({ text, state }) => `${PLAN_MARKS[state]} ${text}`).join('\n');
}

/** The line under a failed step. */
export function failureLine({ reason, status }: Pick<TurnStep, 'reason' | 'status'>): string | null {
  const sentences = [reason && `${reason}.`, status === 'failed-continued' && 'Ассистент продолжил без него.'];
  return sentences.filter(Boolean).join(' ') || null;
}
