import { recordsOf } from '../../engine/engine-record.ts';
import { readOnce } from '../../state/unchanged.ts';
import type { MessagePart, ThreadMessage, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { text } from '../steps/wording/phrases.ts';

export interface PlanStep {
  readonly text: string;
  readonly state: 'done' | 'current' | 'pending';
}

export interface TurnPlan {
  readonly steps: readonly PlanStep[];
  readonly done: number;
  readonly total: number;
  readonly finished: boolean;
}

const STATES = new Map<unknown, PlanStep['state']>([
  ['completed', 'done'],
  ['in_progress', 'current'],
]);

/** Whether the model has written its plan with this part. */
export function isPlan(part: MessagePart): part is ToolCallPart {
  if (part.type !== 'tool-call' || part.toolName !== 'todowrite') return false;
  return part.result !== undefined && !part.isError && Array.isArray(part.args.todos);
}

/** Whether a step did nothing but write the plan. */
export const isPlanStep = ({ action }: TurnStep) => action?.key === 'plan';

/** The newest plan of an answer. */
export function planOfParts(parts: readonly MessagePart[]): TurnPlan | null {
  const part = parts.findLast(isPlan);
  return part ? readPlan(part) : null;
}

const readPlan = readOnce(({ args }: ToolCallPart): TurnPlan | null => {
  const steps = recordsOf(args.todos).flatMap((todo): PlanStep[] => {
    const content = text(todo, 'content');
    return content === null ? [] : [{ text: content, state: STATES.get(todo.status) ?? 'pending' }];
  });
  const done = steps.filter(({ state }) => state === 'done').length;
  return steps.length === 0 ? null : { steps, done, total: steps.length, finished: done === steps.length };
});

const hasPlan = readOnce((content: readonly MessagePart[]) => content.some(isPlan));

/** The one message of a thread that shows its plan: the last that has one. */
export function threadPlanOwner(messages: readonly ThreadMessage[]): string | null {
  return messages.findLast(({ role, content }) => role === 'assistant' && hasPlan(content))?.id ?? null;
}
