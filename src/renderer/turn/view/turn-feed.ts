import { sameItems } from '../../state/unchanged.ts';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { compactionSummaryOf, isCompactionPart } from '../messages/answer-part.ts';
import { saysSomething, type TurnStep } from '../steps/turn-step.ts';
import { capitalized } from '../steps/wording/phrases.ts';
import { isPlan } from './turn-plan.ts';
import { turnSummary } from './turn-summary.ts';

/** What is drawn in one place of an answer. */
export type FeedItem =
  | { readonly kind: 'plan'; readonly index: number }
  | { readonly kind: 'group'; readonly run: StepRun }
  | { readonly kind: 'compaction'; readonly index: number; readonly summary: string }
  | { readonly kind: 'text'; readonly index: number }
  | { readonly kind: 'step'; readonly step: TurnStep };

/** What is drawn for an answer, in the order of its parts. */
export function feedOf(
  parts: readonly MessagePart[],
  steps: readonly TurnStep[],
  runs: readonly StepRun[],
  pinned: ReadonlySet<string>,
): FeedItem[] {
  const runFrom = new Map(runs.map((run) => [run.from, run]));
  const alone = new Map(steps.filter((step) => drawnAlone(step, pinned)).map((step) => [step.index, step]));
  const plan = parts.findIndex(isPlan);
  const feed: FeedItem[] = [];
  let runEnd = -1;
  for (const [index, part] of parts.entries()) {
    if (index === plan) feed.push({ kind: 'plan', index });
    if (index <= runEnd) continue;
    const run = runFrom.get(index);
    const step = alone.get(index);
    if (run) {
      feed.push({ kind: 'group', run });
      runEnd = run.to;
    } else if (isCompactionPart(part)) feed.push({ kind: 'compaction', index, summary: compactionSummaryOf(part) });
    else if (saysSomething(part)) feed.push({ kind: 'text', index });
    else if (step) feed.push({ kind: 'step', step });
  }
  return feed;
}

/** While other steps run, only the status line tells them. */
function drawnAlone({ key, kind, status, subtask }: TurnStep, pinned: ReadonlySet<string>): boolean {
  return kind === 'tool' && (status !== 'running' || subtask !== null || pinned.has(key));
}

/** Finished steps that stand together under one title. */
export interface StepRun {
  readonly group: string;
  /** Parts from the first step to the last, those still running among them. */
  readonly from: number;
  readonly to: number;
  readonly steps: readonly TurnStep[];
  /** Where all of them were, when that is one site. */
  readonly site: string | null;
  readonly tabId: string | null;
  readonly title: string;
}

/** Gathers steps that follow one another; a step that is drawn by itself ends a run, and so does each break. */
export function stepRuns(
  steps: readonly TurnStep[],
  pinned: ReadonlySet<string>,
  breaks: readonly number[],
): StepRun[] {
  const spans: TurnStep[][] = [];
  let span: TurnStep[] = [];
  for (const step of steps) {
    const last = span.at(-1);
    const joins = groupable(step, pinned);
    if (!joins || (last && breaks.some((index) => last.index < index && index < step.index))) span = [];
    if (!joins) continue;
    if (span.length === 0) spans.push(span);
    span.push(step);
  }
  return spans.flatMap(closedRun);
}

function groupable({ key, kind, solo, status }: TurnStep, pinned: ReadonlySet<string>): boolean {
  return kind === 'tool' && !solo && !pinned.has(key) && (status === 'done' || status === 'running');
}

/** By the first and the last finished step: a run is the same object for as long as its steps are. */
const runs = new WeakMap<TurnStep, WeakMap<TurnStep, StepRun>>();

/** The one run of these steps, or none while all of them still run. */
export function closedRun(members: readonly TurnStep[]): StepRun[] {
  const steps = members.filter(({ status }) => status === 'done');
  const [first] = steps;
  const last = steps.at(-1);
  if (!first || !last) return [];
  const from = members[0]?.index ?? first.index;
  const to = members.at(-1)?.index ?? last.index;
  const known = runs.get(first)?.get(last);
  if (known?.from === from && known.to === to && sameItems(known.steps, steps)) return [known];
  const run = { group: `group-run-${from}`, from, to, steps, ...toldOf(steps) };
  runs.set(first, (runs.get(first) ?? new WeakMap()).set(last, run));
  return [run];
}

function toldOf(steps: readonly TurnStep[]): Pick<StepRun, 'title' | 'site' | 'tabId'> {
  const summary = capitalized(turnSummary(steps));
  const places = steps.flatMap(({ browser }) => browser ?? []);
  if (places.length < steps.length) return { title: summary, site: null, tabId: null };
  const [site = null, ...others] = new Set(places.flatMap((place) => place.site ?? []));
  const tabId = places.findLast((place) => place.tabId !== null)?.tabId ?? null;
  return site === null || others.length > 0
    ? { title: summary, site: null, tabId }
    : { title: `${summary} · ${site}`, site, tabId };
}
