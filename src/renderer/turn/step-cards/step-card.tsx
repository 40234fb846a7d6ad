import ArrowUpRight from 'lucide-react/icons/arrow-up-right';
import { createContext, memo, type ReactNode, useContext, useEffect, useState } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { readSubagentCall, subagentFailure, subagentLabel } from '../steps/subagent-call.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import type { StepRun } from '../view/turn-feed.ts';
import { RowHead } from './row-head.tsx';
import { failureLine, stepContent } from './step-content.ts';
import { StepDetails } from './step-details.tsx';
import { SignIcon, SiteIcon, StatusIcon } from './step-icons.tsx';
import { SubtaskCard } from './subtask-card.tsx';

/** By itself, as a line in the card of its run, or as no more than what opens under that card's own line. */
export type StepCardPlace = 'alone' | 'run' | 'headless';

interface StepCardProps {
  readonly step: TurnStep;
  readonly part: ToolCallPart;
  readonly place?: StepCardPlace | undefined;
}

/** One step, with what opens under it. */
export const StepCard = memo(function StepCard({ step, part, place = 'alone' }: StepCardProps) {
  const { browser, status, subtask } = step;
  // What was open stays so when more steps join a run.
  const [open, setOpen] = useState(place === 'headless');
  const { jump, closed } = useJump(browser?.tabId ?? null);
  const subagent = readSubagentCall(part, status === 'running' || status === 'waiting');
  const told = status === 'cancelled' ? null : subagent;
  const failure = told ? subagentFailure(told) : failureLine(step);
  if (subtask) return <SubtaskCard key={subtask.session} step={step} failure={failure} />;

  const content = stepContent(step, part);
  if (place === 'headless') return content && <StepDetails {...content} />;
  const inRun = place === 'run';
  const underLabel = inRun ? 'pr-2 pl-7.75' : 'pr-3 pl-8.75';
  const press = () => {
    if (content) setOpen(!open);
    if (!open) jump?.();
  };
  return (
    <div
      aria-live="off"
      data-turn-step={browser ? 'browser' : 'tool'}
      className={inRun ? 'rounded-control' : 'rounded-card border border-border bg-card'}
    >
      <RowHead
        lead={
          <>
            {inRun ? <Chevron open={open} className={content ? '' : 'invisible'} /> : <StepIcon step={step} />}
            {browser?.sign && <SignIcon sign={browser.sign} />}
          </>
        }
        label={told ? subagentLabel(told) : step.label}
        open={content && open}
        onPress={content || jump ? press : null}
        className={inRun ? 'min-h-7 px-2 text-muted-foreground' : 'min-h-9 px-3 font-medium'}
      >
        {(inRun || browser) && status !== 'done' && <StatusIcon status={status} />}
        {subagent?.name && <code className="min-w-0 truncate text-caption font-normal">{subagent.name}</code>}
        {jump && <ClosedTab closed={closed} />}
        {!inRun && content && <Chevron open={open} upright className="ml-auto" />}
      </RowHead>
      {failure && <p className={`pb-2 text-small wrap-anywhere ${underLabel}`}>{failure}</p>}
      {open && content && (
        <div className={`${underLabel} ${inRun ? 'py-2' : 'pt-1 pb-3'}`}>
          <StepDetails {...content} />
        </div>
      )}
    </div>
  );
});

function StepIcon({ step: { browser, status } }: { step: TurnStep }) {
  if (!browser) return <StatusIcon status={status} />;
  return (browser.site ?? browser.tabId) === null ? null : <SiteIcon site={browser.site} />;
}

/** Which cards the person has opened or closed, for when they are drawn anew. */
const chosenExpansion = createRecentMap<string, boolean>();

interface StepRunCardProps {
  readonly run: StepRun;
  /** Unlike that of every other card on the page, and the same whenever this one is drawn anew. */
  readonly runKey: string;
  /** Nothing opens under it. */
  readonly empty?: boolean;
  /** Its steps. */
  readonly children: ReactNode;
}

/** Finished steps, gathered under what they came to. */
export function StepRunCard({ run: { title, site, tabId }, runKey, empty = false, children }: StepRunCardProps) {
  const [open, setOpen] = useState(chosenExpansion.get(runKey) ?? false);
  const { jump, closed } = useJump(tabId);
  const toggle = () => {
    chosenExpansion.set(runKey, !open);
    setOpen(!open);
  };
  return (
    <div aria-live="off" data-turn-step="run" className="rounded-card border border-border bg-card">
      <RowHead
        lead={
          <>
            <Chevron open={open} className={empty ? 'invisible' : ''} />
            {site && <SiteIcon site={site} />}
          </>
        }
        label={title}
        open={empty ? null : open}
        onPress={empty ? null : toggle}
        className="min-h-9 px-3"
      >
        {jump && (
          <>
            <ClosedTab closed={closed} />
            <Button
              size="icon"
              aria-label="Показать вкладку"
              onClick={jump}
              className="relative -mr-2 ml-auto size-7 text-muted-foreground"
            >
              <ArrowUpRight aria-hidden="true" size={15} />
            </Button>
          </>
        )}
      </RowHead>
      {open && !empty && <div className="flex flex-col px-2 pb-2 pl-5">{children}</div>}
    </div>
  );
}

const CLOSED_HINT_MS = 4000;

/** Brings a browser tab to the front; false when the tab is gone. */
export type ShowBrowserTab = (tabId: string) => Promise<boolean>;

/** Null where the person can't use the chat's browser. */
export const BrowserJumpContext = createContext<ShowBrowserTab | null>(null);

/** The way to a browser tab, or null; and whether the tab has just turned out to be gone. */
function useJump(tabId: string | null): { jump: (() => void) | null; closed: boolean } {
  const showTab = useContext(BrowserJumpContext);
  const [closedAt, setClosedAt] = useState<number | null>(null);
  useEffect(() => {
    if (closedAt === null) return;
    const timer = setTimeout(() => setClosedAt(null), CLOSED_HINT_MS);
    return () => clearTimeout(timer);
  }, [closedAt]);
  if (showTab === null || tabId === null) return { jump: null, closed: false };
  const jump = async () => setClosedAt((await showTab(tabId)) ? null : Date.now());
  return { jump: () => void jump(), closed: closedAt !== null };
}

/** Always there beside a jump: what it says is only read aloud when it comes into a place that is known. */
function ClosedTab({ closed }: { closed: boolean }) {
  return (
    <span role="status" className="shrink-0 text-muted-foreground">
      {closed && '· вкладка закрыта'}
    </span>
  );
}
