import RotateCw from 'lucide-react/icons/rotate-cw';
import { memo, useState } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import { requestModelPicker } from '../../composer/model-picker/model-picker.tsx';
import { Button } from '../../kit/button.tsx';
import { useMessage, useThread } from '../../thread-runtime/use-thread.ts';
import { TurnStatusLine } from '../status/turn-status-line.tsx';
import { Chevron, TextAction } from '../step-cards/row-head.tsx';
import { StepCard, StepRunCard } from '../step-cards/step-card.tsx';
import type { TurnStep } from '../steps/turn-step.ts';
import type { PlacedItem } from '../view/place-feed.ts';
import { type TurnContext, useTurnView } from '../view/use-turn-view.ts';
import { useReload } from './ask-again.ts';
import { AssistantMessageActions } from './message-actions.tsx';
import { ActionBar, BranchPicker, MessageRow } from './message-row.tsx';

export function AssistantMessage(context: TurnContext) {
  const id = useMessage((message) => message.id);
  const running = useMessage(({ status }) => status?.type === 'running');
  return (
    <MessageRow aria-label="Ассистент" data-assistant-message="">
      <AssistantParts key={id} {...context} />
      {/* As under a question, the picker stands at the message's edge. */}
      <div className="-mx-2 flex">
        <BranchPicker />
        <ActionBar className="group-last/row:group-last/stretch:opacity-100 group-data-running/feed:invisible">
          {!running && <AssistantMessageActions />}
        </ActionBar>
      </div>
    </MessageRow>
  );
}

/** An answer: what was done and written, in its order, and how it stands. */
function AssistantParts(context: TurnContext) {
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
  const state = useMessage(({ content, status }) =>
    index === content.length - 1 ? (status?.type ?? 'complete') : 'complete',
  );
  return part?.type === 'text' ? (
    <AnswerMarkdown text={part.text} running={state === 'running'} status={state} />
  ) : null;
}

function FeedStep({ step, inRun = false }: { step: TurnStep; inRun?: boolean }) {
  const part = useMessage(({ content }) => content[step.index]);
  return part?.type === 'tool-call' ? <StepCard step={step} part={part} inRun={inRun} /> : null;
}

/** What the person can do about a dashboard that couldn't be built, while nothing has followed it. */
function DashboardRetry() {
  const reload = useReload();
  const id = useMessage((message) => message.id);
  const last = useThread(({ messages }) => messages.at(-1)?.id === id);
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
