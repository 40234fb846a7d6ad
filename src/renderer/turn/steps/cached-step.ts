import { sameItems } from '../../state/same-items.ts';
import type { TextPart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { buildStep, type StepPlace } from './tool-step.ts';
import type { TurnStep } from './turn-step.ts';
import { text } from './wording/described-call.ts';

interface BuiltStep {
  readonly step: TurnStep;
  readonly circumstances: readonly unknown[];
}

const built = new WeakMap<TextPart | ToolCallPart, BuiltStep>();

/** The step of a part: the same object as before unless something that it depends on has changed. */
export function cachedStep(part: TextPart | ToolCallPart, place: StepPlace): TurnStep {
  const circumstances = circumstancesOf(part, place);
  const known = built.get(part);
  if (known && sameItems(known.circumstances, circumstances)) return known.step;
  const step = buildStep(part, place);
  built.set(part, { step, circumstances });
  return step;
}

/** Everything besides the part itself; a call that has its outcome depends on less. */
function circumstancesOf(part: TextPart | ToolCallPart, place: StepPlace): readonly unknown[] {
  const { index, key, state, context, continued, awaiting, browserHandover } = place;
  if (part.type === 'text') return [index, key];
  const title = context.documents.get(text(part.args, 'documentId') ?? '');
  const settled = [index, key, context.connectors, title, part.isError && continued];
  return part.result === undefined ? [...settled, state, awaiting, browserHandover] : settled;
}
