import type { PublicEngineState } from '../../../shared/engine-state.ts';
import { EngineRetryButton } from './engine-retry-button.tsx';

interface EngineStallBannerProps {
  readonly message: string;
  readonly onEngine: (engine: PublicEngineState) => void;
}

/** Above a chat that stays open while the engine is away. */
export function EngineStallBanner({ message, onEngine }: EngineStallBannerProps) {
  return (
    <div
      role="status"
      className="flex min-h-11 shrink-0 items-center justify-center gap-3 bg-destructive-surface px-4 py-1.5 text-small text-destructive"
    >
      {message}
      <EngineRetryButton size="small" onEngine={onEngine} />
    </div>
  );
}
