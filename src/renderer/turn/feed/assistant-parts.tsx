/*
 * Draws the content of an answer as a feed, with a retry for an unbuilt dashboard and a status
 * line beneath. A hook gives the placed items; each goes through one switch by kind, and steps and
 * texts then fetch their own part from the message by index. That keeps the memoized items still
 * while a part of theirs grows.
 */
import { memo } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { TurnStatusLine } from '../status/turn-status-line.tsx';
import type { TurnStep } from '../steps/turn-step.ts';
import type { PlacedItem } from '../view/place-feed.ts';
import { CompactionDivider } from './compaction-divider.tsx';
import { DashboardRetry } from './dashboard-retry.tsx';
import { StepRunCard } from './step-run-card.tsx';
import { ToolFallback } from './tool-fallback.tsx';
import { type TurnContext, useTurnView } from './use-turn-view.ts';

/** An answer: what was done and written, in its order, and how it stands. */
export function AssistantParts(context: TurnContext) {
  const { view, placed, startedAt } = useTurnView(context);
  return (
    <>
      {/* Read out only once it is whole. */}
      <div aria-busy={view.state === 'running'} className="mb-1.5 flex flex-col gap-3 text-answer empty:m-0">
        {placed.map(({ key, item }) => (
          <FeedItemView key={key} placeKey={key} item={item} />
        ))}
        {view.unbuilt && <DashboardRetry />}
      </div>
      <TurnStatusLine view={view} startedAt={startedAt} trouble={context.live.trouble} />
    </>
  );
}

interface FeedItemProps {
  readonly placeKey: string;
  readonly item: PlacedItem['item'];
}

/** Drawn again only when there is something new in its place. */
const FeedItemView = memo(function FeedItemView({ placeKey, item }: FeedItemProps) {
  // Place keys come from one message's feed, so the message id is joined on to tell runs of
  // different messages apart.
  const messageId = useMessage(({ id }) => id);
  switch (item.kind) {
    case 'text':
      return <AnswerText index={item.index} />;
    case 'step':
      return <FeedStep step={item.step} />;
    case 'group':
      return (
        <StepRunCard run={item.run} runKey={`${messageId}|${placeKey}`}>
          {item.run.steps.map((step) => (
            <FeedStep key={step.key} step={step} inRun />
          ))}
        </StepRunCard>
      );
    case 'compaction':
      return <CompactionDivider summary={item.summary} />;
    // The steps say what the agent does with its plan.
    case 'plan':
      return null;
  }
});

function AnswerText({ index }: { index: number }) {
  const part = useMessage(({ content }) => content[index]);
  // The message's status applies to the last part alone: with two parts in a running answer, index
  // 0 is already complete and index 1 still running. No status means complete.
  const state = useMessage(({ content, status }) =>
    index === content.length - 1 ? (status?.type ?? 'complete') : 'complete',
  );
  return part?.type === 'text' ? (
    <AnswerMarkdown text={part.text} running={state === 'running'} status={state} />
  ) : null;
}

/**
 * A step standing alone keeps the default; a step drawn inside a group's card is marked, so it can
 * look different there.
 */
function FeedStep({ step, inRun = false }: { step: TurnStep; inRun?: boolean }) {
  const part = useMessage(({ content }) => content[step.index]);
  return part?.type === 'tool-call' ? <ToolFallback step={step} part={part} inRun={inRun} /> : null;
}
