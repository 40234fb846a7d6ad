import { memo } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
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
  const message = useMessage((current) => current);
  const { view, placed, startedAt } = useTurnView(context);
  return (
    <>
      {/* Read out only once it is whole. */}
      <div aria-busy={view.state === 'running'} className="mb-1.5 flex flex-col gap-3 text-answer empty:m-0">
        {placed.map(({ key, item }) => (
          <FeedItemView key={key} placeKey={key} item={item} message={message} />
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
  readonly message: ThreadMessage;
}

function FeedItemView({ placeKey, item, message }: FeedItemProps) {
  switch (item.kind) {
    case 'text':
      return <AnswerText index={item.index} message={message} />;
    case 'step':
      return <FeedStep step={item.step} message={message} />;
    case 'group':
      return (
        <StepRunCard run={item.run} runKey={`${message.id}|${placeKey}`}>
          {item.run.steps.map((step) => (
            <FeedStep key={step.key} step={step} message={message} inRun />
          ))}
        </StepRunCard>
      );
    case 'compaction':
      return <CompactionDivider summary={item.summary} />;
    // The steps say what the agent does with its plan.
    case 'plan':
      return null;
  }
}

/** Drawn again only when its own text or state changes. */
const Text = memo(AnswerMarkdown);

function AnswerText({ index, message: { content, status } }: { index: number; message: ThreadMessage }) {
  const part = content[index];
  if (part?.type !== 'text') return null;
  const state = index === content.length - 1 ? (status?.type ?? 'complete') : 'complete';
  return <Text text={part.text} running={state === 'running'} status={state} />;
}

function FeedStep({ step, message, inRun = false }: { step: TurnStep; message: ThreadMessage; inRun?: boolean }) {
  const part = message.content[step.index];
  return part?.type === 'tool-call' ? <ToolFallback step={step} part={part} inRun={inRun} /> : null;
}
