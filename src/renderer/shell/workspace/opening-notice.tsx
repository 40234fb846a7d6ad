import { useEffect, useState } from 'react';
import { useSelected } from '../../state/use-selected.ts';
import { useWorkspace } from './workspace-context.ts';

const QUIET_MS = 1000;

/** Says over the open chat that another one is on its way, once that takes longer than a moment. */
export function OpeningNotice() {
  const { open } = useWorkspace();
  const opening = useSelected(open, (state) => state.opening);
  const [awaited, setAwaited] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setAwaited(opening), QUIET_MS);
    return () => clearTimeout(timer);
  }, [opening]);
  return (
    <div role="status" className="pointer-events-none absolute inset-x-0 top-12 z-20 flex justify-center">
      {opening !== null && opening === awaited && (
        <p className="animate-appear rounded-card border border-border bg-card px-3 py-1 text-small text-muted-foreground shadow-raised">
          Открываю чат…
        </p>
      )}
    </div>
  );
}
