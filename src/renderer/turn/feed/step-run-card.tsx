import ArrowUpRight from 'lucide-react/icons/arrow-up-right';
import { type ReactNode, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { createRecentMap } from '../../state/recent-map.ts';
import type { StepRun } from '../view/turn-view.ts';
import { Chevron, RowHead } from './row-head.tsx';
import { SiteIcon } from './step-icons.tsx';
import { ClosedTab, useJump } from './use-jump.tsx';

/** Which cards the person has opened or closed, for when they are drawn anew. */
const chosenExpansion = createRecentMap<string, boolean>();

interface StepRunCardProps {
  readonly run: StepRun;
  /** Unlike that of every other card on the page, and the same whenever this one is drawn anew. */
  readonly runKey: string;
  /** Its steps. */
  readonly children: ReactNode;
}

/** Finished steps, gathered under what they came to. */
export function StepRunCard({ run: { title, site, tabId }, runKey, children }: StepRunCardProps) {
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
            <Chevron open={open} />
            {site && <SiteIcon site={site} />}
          </>
        }
        label={title}
        open={open}
        onPress={toggle}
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
      {open && <div className="flex flex-col px-2 pb-2 pl-5">{children}</div>}
    </div>
  );
}
