import { createContext, useContext, useEffect, useState } from 'react';

const CLOSED_HINT_MS = 4000;

/** Brings a browser tab to the front; false when the tab is gone. */
export type ShowBrowserTab = (tabId: string) => Promise<boolean>;

/** Null where the person can't use the chat's browser. */
export const BrowserJumpContext = createContext<ShowBrowserTab | null>(null);

/** The way to a browser tab, or null; and whether the tab has just turned out to be gone. */
export function useJump(tabId: string | null): { jump: (() => void) | null; closed: boolean } {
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
export function ClosedTab({ closed }: { closed: boolean }) {
  return (
    <span role="status" className="shrink-0 text-muted-foreground">
      {closed && '· вкладка закрыта'}
    </span>
  );
}
