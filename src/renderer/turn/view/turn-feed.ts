import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { compactionSummaryOf, isCompactionPart } from '../messages/compaction-part.ts';
import { saysSomething } from '../steps/continued-after.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { isPlan } from './turn-plan.ts';
import type { FeedItem, StepRun } from './turn-view.ts';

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
