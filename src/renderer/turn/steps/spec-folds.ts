import { SHOW_ARTIFACT } from '../../../contract/tool-names.ts';
import { dashboardOfCall } from '../../../dashboard-spec/input/read-spec-input.ts';
import { SPEC_ATTEMPTS_SPENT, SPEC_NOT_ACCEPTED, SPEC_REQUIRED } from '../../../dashboard-spec/refusal-phrases.ts';
import { shownVersion } from '../../dashboards/dashboard-outcome.ts';
import { personReasons, unbuiltReason } from '../../dashboards/data/person-reasons.ts';
import { readOnce, sameItems } from '../../state/unchanged.ts';
import type { MessagePart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnState, TurnStep } from './turn-step.ts';

/** The attempts in an answer to show dashboards, as far as they were refused. */
export interface SpecFolds {
  /** By the index of the part in whose place the fold stands. */
  readonly at: ReadonlyMap<number, SpecFold>;
  /** Parts that have no step of their own. */
  readonly hidden: ReadonlySet<number>;
}

/** Refused attempts to show one dashboard, which are told as one step. */
interface SpecFold {
  /** The dashboard was shown afterwards, may still be, or won't be. */
  readonly kind: 'checked' | 'checking' | 'unbuilt';
  readonly refusals: readonly ToolCallPart[];
  /** No attempts are left. */
  readonly spent: boolean;
}

export function specFolds(parts: readonly MessagePart[], state: TurnState): SpecFolds {
  const refusals = new Map<string, Refusal[]>();
  const shownAt = new Map<string, number>();
  parts.forEach((part, index) => {
    if (part.type !== 'tool-call' || part.toolName !== SHOW_ARTIFACT || part.result === undefined) return;
    const { refused, dashboards } = attemptOf(part);
    for (const dashboard of dashboards) {
      if (refused) refusals.set(dashboard, [...(refusals.get(dashboard) ?? []), { index, part }]);
      else shownAt.set(dashboard, index);
    }
  });

  const at = new Map<number, SpecFold>();
  const hidden = new Set<number>();
  const fold = (kind: SpecFold['kind'], folded: readonly Refusal[]) => {
    const last = folded.at(-1);
    const place = kind === 'unbuilt' ? last : folded[0];
    if (!last || !place) return;
    const spent = last.part.result?.includes(SPEC_ATTEMPTS_SPENT) ?? false;
    at.set(place.index, { kind, refusals: folded.map(({ part }) => part), spent });
    for (const { index } of folded) if (index !== place.index) hidden.add(index);
  };
  for (const [dashboard, refused] of refusals) {
    const shown = shownAt.get(dashboard) ?? -1;
    const before = refused.filter(({ index }) => index < shown);
    fold('checked', before);
    fold(state === 'running' ? 'checking' : 'unbuilt', refused.slice(before.length));
  }
  return { at, hidden };
}

interface Refusal {
  readonly index: number;
  readonly part: ToolCallPart;
}

interface Attempt {
  readonly refused: boolean;
  /** What the dashboard is known by; nothing when the call failed for a reason of its own. */
  readonly dashboards: readonly string[];
}

const isOfSpec = (result = '') => [SPEC_NOT_ACCEPTED, SPEC_REQUIRED].some((phrase) => result.includes(phrase));

const attemptOf = readOnce((part: ToolCallPart): Attempt => {
  const refused = part.isError === true;
  if (refused && !isOfSpec(part.result)) return { refused, dashboards: [] };
  const shown = shownVersion(part);
  const key = dashboardOfCall(part.args);
  return { refused, dashboards: shown ? [key, `id:${shown.artifactId}`] : [key] };
});

const folded = new WeakMap<TurnStep, { readonly fold: SpecFold; readonly step: TurnStep }>();

/** The step at whose place a fold stands, as it tells of all of them. */
export function foldedStep(step: TurnStep, fold: SpecFold): TurnStep {
  const known = folded.get(step);
  if (known && known.fold.kind === fold.kind && sameItems(known.fold.refusals, fold.refusals)) return known.step;
  const told = fold.kind === 'unbuilt' ? unbuiltStep(step, fold.refusals) : selfCheckStep(step, fold);
  folded.set(step, { fold, step: told });
  return told;
}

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

const unbuiltStep = (step: TurnStep, refusals: readonly ToolCallPart[]): TurnStep => ({
  ...step,
  status: 'failed-final',
  reason: unbuiltReason(refusals.at(-1)?.result),
  facts: reasonsOf(refusals, 'Попытка'),
  action: null,
  solo: true,
});

const reasonsOf = (refusals: readonly ToolCallPart[], label: string) =>
  refusals.map(({ result }, index) => ({ label: `${label} ${index + 1}`, value: personReasons(result) }));
