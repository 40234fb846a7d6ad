/*
 * Draws a strip with the caller's message and a small retry button, whose resulting engine state
 * goes straight to `onEngine`.
 */
import type { PublicEngineState } from '../../../shared/engine-state.ts';
import { EngineRetryButton } from './engine-retry-button.tsx';

interface EngineStallBannerProps {
  readonly message: string;
  readonly onEngine: (engine: PublicEngineState) => void;
}

/** Above a chat that stays open while the engine is away. */
export function EngineStallBanner({ message, onEngine }: EngineStallBannerProps) {
  // `role="status"` makes this a polite live region: a screen reader can announce the message
  // without the focus moving.
  return (
    <div
      role="status"
      className="flex min-h-11 shrink-0 items-center justify-center gap-3 bg-destructive-surface py-1.5 pr-[calc(1rem+var(--header-controls-inset))] pl-[calc(1rem+var(--sidebar-toggle-inset))] text-small text-destructive"
    >
      {message}
      <EngineRetryButton size="small" onEngine={onEngine} />
    </div>
  );
}
