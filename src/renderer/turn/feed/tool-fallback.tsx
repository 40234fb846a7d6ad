/*
 * Draws a tool call as one row that can open onto its details, either as a card of its own or as a
 * plainer line inside a run. What stepContent returns decides whether there is anything to open,
 * and useJump whether there is a browser tab to go to. One press serves both, and a row with
 * neither can't be pressed.
 */
import { memo, useState } from 'react';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { Chevron, RowHead } from './row-head.tsx';
import { failureLine, stepContent } from './step-content.ts';
import { StepDetails } from './step-details.tsx';
import { SignIcon, SiteIcon, StatusIcon } from './step-icons.tsx';
import { ClosedTab, useJump } from './use-jump.tsx';

interface ToolFallbackProps {
  readonly step: TurnStep;
  readonly part: ToolCallPart;
  /** The card of its run is drawn around it. */
  readonly inRun?: boolean;
}

/** The view of every tool call that has no view of its own. */
export const ToolFallback = memo(function ToolFallback({ step, part, inRun = false }: ToolFallbackProps) {
  const { browser, status, label } = step;
  const [open, setOpen] = useState(false);
  // A step without a browser passes null and so gets no jump.
  const { jump, closed } = useJump(browser?.tabId ?? null);
  const content = stepContent(step, part);
  const failure = failureLine(step);
  const underLabel = inRun ? 'pr-2 pl-7.75' : 'pr-3 pl-8.75';
  // Both lines see `open` as it was before the press. With content and a tab, the first press
  // opens the details and shows the tab, and the second only closes them. Without content `open`
  // stays false, so every press jumps.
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
        label={label}
        open={content && open}
        onPress={content || jump ? press : null}
        className={inRun ? 'min-h-7 px-2 text-muted-foreground' : 'min-h-9 px-3 font-medium'}
      >
        {(inRun || browser) && status !== 'done' && <StatusIcon status={status} />}
        {jump && <ClosedTab closed={closed} />}
        {!inRun && content && <Chevron open={open} upright className="ml-auto" />}
      </RowHead>
      {failure && <p className={`pb-2 text-small ${underLabel}`}>{failure}</p>}
      {open && content && (
        <div className={`${underLabel} ${inRun ? 'py-2' : 'pt-1 pb-3'}`}>
          <StepDetails {...content} />
        </div>
      )}
    </div>
  );
});

/**
 * A browser step that knows its tab but not its site still gets a SiteIcon, with null for the
 * site; with neither there is no icon.
 */
function StepIcon({ step: { browser, status } }: { step: TurnStep }) {
  if (!browser) return <StatusIcon status={status} />;
  return (browser.site ?? browser.tabId) === null ? null : <SiteIcon site={browser.site} />;
}
