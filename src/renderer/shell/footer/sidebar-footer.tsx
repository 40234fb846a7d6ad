/*
 * Stacks a line about the engine, the update card and the account node that the caller supplies.
 * The engine's state comes in as a prop and `engineIndicator` puts it into words, while the number
 * of running turns is read from the live store and passed to the card.
 */
import type { ReactNode } from 'react';
import type { PublicEngineState } from '../../../shared/engine-state.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { useLive } from '../../live/live-provider.tsx';
import { countRunningTurns } from '../../live/live-store.ts';
import { engineIndicator } from '../engine/engine-wording.ts';
import { UpdateCard } from './update-card.tsx';

interface SidebarFooterProps {
  readonly engine: PublicEngineState;
  readonly account: ReactNode;
}

/** Below the chats: how the program itself is doing, and whose it is. */
export function SidebarFooter({ engine, account }: SidebarFooterProps) {
  // `useLive` is a hook called within the JSX, so the card's element must not be put behind a
  // condition.
  return (
    <div className="flex flex-col gap-1 px-2 pb-2">
      <EngineLine engine={engine} />
      <UpdateCard runningTurns={useLive(countRunningTurns)} />
      {account}
    </div>
  );
}

/** What there is to say of the assistant while it isn't simply there. */
function EngineLine({ engine }: { readonly engine: PublicEngineState }) {
  // Null when there is nothing to tell, as for an idle engine without a reason. The
  // `role="status"` element is rendered even then, because live regions announce text more
  // reliably when they were in the page before it.
  const indicator = engineIndicator(engine);
  return (
    <div role="status" className="px-2.5 text-small">
      {indicator && (
        <p className="flex items-center gap-2 py-1">
          <span
            className={mergeClasses(
              'size-2 shrink-0 rounded-full',
              indicator.kind === 'busy' ? 'animate-breathe bg-muted-foreground' : 'bg-destructive',
            )}
          />
          <span className={mergeClasses('truncate', indicator.kind === 'busy' && 'text-muted-foreground')}>
            {indicator.label}
          </span>
        </p>
      )}
    </div>
  );
}
