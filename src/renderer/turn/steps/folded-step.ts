/*
 * Rewrites a step so that it speaks for a whole fold of refused dashboard calls: either as a
 * self-check, running or over, or as a dashboard that was never built. The result is remembered by
 * the original step, so an unchanged fold yields the same object again.
 */
import { personReasons, unbuiltReason } from '../../dashboards/person-reasons.ts';
import { sameItems } from '../../state/same-items.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { SpecFold } from './spec-folds.ts';
import type { TurnStep } from './turn-step.ts';

/**
 * Weak keys let an entry go together with its step; only the latest fold of a step is kept.
 */
const folded = new WeakMap<TurnStep, { readonly fold: SpecFold; readonly step: TurnStep }>();

/** The step at whose place a fold stands, as it tells of all of them. */
export function foldedStep(step: TurnStep, fold: SpecFold): TurnStep {
  const known = folded.get(step);
  // Compares the contents, so a fold object made anew with the same refusals still finds the known
  // step.
  if (known && known.fold.kind === fold.kind && sameItems(known.fold.refusals, fold.refusals)) return known.step;
  const told = fold.kind === 'unbuilt' ? unbuiltStep(step, fold.refusals) : selfCheckStep(step, fold);
  folded.set(step, { fold, step: told });
  return told;
}

/**
 * Three refusals of the kind 'checking' give «Проверяю дашборд (3)». The status is done even then,
 * and the reason is cleared, so refusals don't show as a failure.
 */
const selfCheckStep = (step: TurnStep, { kind, refusals }: SpecFold): TurnStep => ({
  ...step,
  status: 'done',
  label: `${kind === 'checking' ? 'Проверяю' : 'Проверил и поправил'} дашборд (${refusals.length})`,
  tally: null,
  reason: null,
  facts: reasonsOf(refusals, 'Проверка'),
  action: null,
  solo: true,
  checks: refusals.length,
});

/**
 * Keeps the step's own label; the reason comes from the last refusal, while the facts list them
 * all.
 */
const unbuiltStep = (step: TurnStep, refusals: readonly ToolCallPart[]): TurnStep => ({
  ...step,
  status: 'failed-final',
  reason: unbuiltReason(refusals.at(-1)?.result),
  facts: reasonsOf(refusals, 'Попытка'),
  action: null,
  solo: true,
});

/**
 * Numbers from one: «Попытка 1», «Попытка 2».
 */
const reasonsOf = (refusals: readonly ToolCallPart[], label: string) =>
  refusals.map(({ result }, index) => ({ label: `${label} ${index + 1}`, value: personReasons(result) }));
