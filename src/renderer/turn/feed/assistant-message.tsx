/*
 * Draws one answer of the assistant with its actions. A hook turns the message into a view and a
 * list of placed items; the items are drawn in order, followed by changed documents, artifacts, a
 * retry, sources and the status line. Items carry indexes instead of content, and the components
 * that draw text and steps read their part from the message themselves, so a memoized item still
 * follows its growing part. Plans are the exception to plain order: one answer may own the
 * checklist, and that decides which plan lines are left out.
 */
import RotateCw from 'lucide-react/icons/rotate-cw';
import { Fragment, memo, use, useState } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import { requestModelPicker } from '../../composer/model-picker/model-picker.tsx';
import { ArtifactCard } from '../../dashboards/panel/artifact-card.tsx';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { useMessage, useMessageName, useThread } from '../../thread-runtime/use-thread.ts';
import { isSummaryAlone } from '../messages/answer-part.ts';
import { ConnectorRefusals } from '../refusals/connector-refusals.tsx';
import { TurnStatusLine } from '../status/turn-status-line.tsx';
import { TextAction } from '../step-cards/row-head.tsx';
import { StepCard, type StepCardPlace, StepRunCard } from '../step-cards/step-card.tsx';
import { stepContent } from '../step-cards/step-content.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import type { PlacedItem } from '../view/place-feed.ts';
import type { StepRun } from '../view/turn-feed.ts';
import { isPlanStep } from '../view/turn-plan.ts';
import { type TurnContext, useTurnView } from '../view/use-turn-view.ts';
import { useReload } from './ask-again.ts';
import { AssistantMessageActions } from './message-actions.tsx';
import { ActionBar, BranchPicker, MessageRow } from './message-row.tsx';
import { PlanCard, ShownPlanContext } from './plan-card.tsx';
import { ResultCard } from './result-card.tsx';
import { SourceList } from './source-list.tsx';

export function AssistantMessage(context: TurnContext) {
  // Used as the key of the parts: when this row comes to show a message with another id, they are
  // mounted afresh and no open or closed state is carried over.
  const id = useMessage((message) => message.id);
  const running = useMessage(({ status }) => status?.type === 'running');
  return (
    <MessageRow aria-label="Ассистент" data-assistant-message="">
      <AssistantParts key={id} {...context} />
      {/* As under a question, the picker stands at the message's edge. */}
      <div className="-mx-2 flex">
        <BranchPicker />
        <ActionBar className="group-last/row:group-last/stretch:group-last/chapter:opacity-100 group-data-running/feed:invisible">
          {!running && <AssistantMessageActions />}
        </ActionBar>
      </div>
    </MessageRow>
  );
}

/** An answer: what was done and written, in its order, and how it stands. */
function AssistantParts(context: TurnContext) {
  const { view, placed, startedAt } = useTurnView(context);
  const id = useMessage((message) => message.id);
  const isSummary = useMessage(isSummaryAlone);
  // Unlike other hooks, use may stand behind a condition. An answer without a plan doesn't read
  // the context, so it isn't drawn again when the shown plan changes.
  const shown = view.plan && use(ShownPlanContext);
  // Several answers can have a plan, but the checklist is drawn just in the one the context names
  // as owner; elsewhere this is null and the plan item draws nothing.
  const plan = shown?.owner === id ? view.plan : null;
  // The checklist tells all changes of the plan. Without it, the last one does.
  const planRuns = placed.filter(({ item }) => item.kind === 'group' && item.run.steps.every(isPlanStep));
  // With three runs made up of plan steps alone, an owner leaves out all three, while another
  // answer leaves out the first two. A run that mixes in other steps is not among them and stays.
  // The set holds the very objects of the placed list, so the lookup below works by identity.
  const told = new Set(plan ? planRuns : planRuns.slice(0, -1));
  return (
    <>
      {/* Read out only once it is whole. */}
      <div aria-busy={view.state === 'running'} className="mb-1.5 flex flex-col gap-3 text-answer empty:m-0">
        {placed.map((place) => {
          const { key, item } = place;
          if (item.kind === 'plan') return plan && <PlanCard key={key} plan={plan} live={shown?.atWork === true} />;
          if (told.has(place)) return null;
          // Matches a step that stands by itself; one inside a group has no refusals drawn after
          // it here.
          const refused = item.kind === 'step' && item.step.key === view.refusalStep;
          return (
            <Fragment key={key}>
              <FeedItemView placeKey={key} item={item} />
              {refused && <ConnectorRefusals />}
            </Fragment>
          );
        })}
        {view.results.map((result) => (
          <ResultCard key={result.documentId} result={result} />
        ))}
        {view.artifacts.map((card) => (
          <ArtifactCard key={card.key} card={card} />
        ))}
        {view.unbuilt && <DashboardRetry />}
        <SourceList sources={view.sources} />
      </div>
      {!isSummary && <TurnStatusLine view={view} startedAt={startedAt} trouble={context.live.trouble} />}
    </>
  );
}

interface FeedItemProps {
  readonly placeKey: string;
  /**
   * The plan is drawn by the parent, which knows the owner, so the switch below needs no case for
   * it.
   */
  readonly item: Exclude<PlacedItem['item'], { kind: 'plan' }>;
}

/** Drawn again only when there is something new in its place. */
const FeedItemView = memo(function FeedItemView({ placeKey, item }: FeedItemProps) {
  const name = useMessageName();
  switch (item.kind) {
    case 'text':
      return <AnswerText index={item.index} />;
    case 'step':
      return <FeedStep step={item.step} />;
    case 'group':
      return <FeedRun run={item.run} runKey={`${name}|${placeKey}`} />;
    case 'compaction':
      return <CompactionDivider summary={item.summary} />;
  }
});

function AnswerText({ index }: { index: number }) {
  const part = useMessage(({ content }) => content[index]);
  // Just the last part can still be growing, so it alone takes the message's status. In a running
  // answer of three parts, index 2 is running while 0 and 1 are complete. A message without a
  // status counts as complete.
  const state = useMessage(({ content, status }) =>
    index === content.length - 1 ? (status?.type ?? 'complete') : 'complete',
  );
  return part?.type === 'text' ? (
    <AnswerMarkdown text={part.text} lifted={part.lifted} running={state === 'running'} status={state} />
  ) : null;
}

function FeedRun({ run, runKey }: { run: StepRun; runKey: string }) {
  // Where the run's title already says what its one step would, that step is drawn headless, so
  // the same words don't stand twice.
  const only = soleStep(run);
  const part = useMessage(({ content }) => (only ? content[only.index] : undefined));
  // A sole step without content leaves nothing to open, and the card is told so. A run of several
  // steps is not called empty here.
  const empty = only !== null && part?.type === 'tool-call' && stepContent(only, part) === null;
  return (
    <StepRunCard run={run} runKey={runKey} empty={empty}>
      {run.steps.map((step) => (
        <FeedStep key={step.key} step={step} place={only ? 'headless' : 'run'} />
      ))}
    </StepRunCard>
  );
}

/** The one step of a run whose title says all that the step itself would. */
function soleStep({ steps: [only, ...others], title, site }: StepRun): TurnStep | null {
  // An empty run and one of several steps both have no sole step.
  if (!only || others.length > 0) return null;
  // The filter drops a missing site, so no separator is left hanging: label "A" with site "b" has
  // to equal "A · b", and without a site just "A".
  return title === [only.label, site].filter(Boolean).join(' · ') ? only : null;
}

function FeedStep({ step, place }: { step: TurnStep; place?: StepCardPlace }) {
  // The step describes the call and the part holds its data; if the part at that index is not a
  // tool call, nothing is drawn.
  const part = useMessage(({ content }) => content[step.index]);
  return part?.type === 'tool-call' ? <StepCard step={step} part={part} place={place} /> : null;
}

/** What the person can do about a dashboard that couldn't be built, while nothing has followed it. */
function DashboardRetry() {
  const reload = useReload();
  const id = useMessage((message) => message.id);
  // Compared by id against the thread's newest message, so the buttons go as soon as another
  // message follows.
  const last = useThread(({ messages }) => messages.at(-1)?.id === id);
  // Both hooks have run by now, as hooks must before an early return. Where the answer can't be
  // written again, choosing another model isn't offered either.
  if (!last || !reload) return null;
  return (
    <div data-dashboard-retry="" className="flex flex-wrap gap-2">
      <Button look="outline" size="small" onClick={reload}>
        <RotateCw aria-hidden="true" size={14} />
        Попробовать ещё раз
      </Button>
      <Button size="small" onClick={requestModelPicker}>
        Выбрать другую модель
      </Button>
    </div>
  );
}

/** Where the engine replaced what was said so far by a summary, which opens here. */
function CompactionDivider({ summary }: { summary: string }) {
  // Closed at first, and the summary is rendered only while open.
  const [open, setOpen] = useState(false);
  return (
    <div data-compaction-divider="">
      <div className="flex items-center gap-3 before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
        <TextAction expanded={open} onClick={() => setOpen(!open)}>
          Контекст сжат
          <Chevron open={open} upright />
        </TextAction>
      </div>
      {open && (
        <div className="mt-3 rounded-card bg-muted/60 px-4 py-3 text-small text-muted-foreground">
          <AnswerMarkdown text={summary} running={false} status="complete" />
        </div>
      )}
    </div>
  );
}
