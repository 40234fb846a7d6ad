/*
 * Gives the views for an engine that isn't running: a pane, a banner, and the retry button that
 * the banner contains. They retry in different ways: the pane calls `onRetry` and leaves the work
 * to its caller, while the button itself asks the main process through the bridge and hands the
 * answer to `onEngine`. Only the button has state, a busy flag that lasts for one attempt.
 */
import { type Ref, useState } from 'react';
import { NO_DISK_SPACE, type PublicEngineState } from '../../../shared/engine-state.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { Button } from '../../kit/button.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { bridge } from '../../page-bridge.ts';

interface EngineFailurePaneProps {
  /**
   * Compared with `NO_DISK_SPACE` alone, which puts a sentence about freeing the disk before the
   * general advice. Null and other reasons leave just that advice; the raw reason is not
   * displayed.
   */
  readonly reason: string | null;
  readonly onRetry: () => void;
  readonly onReport: () => void;
}

/** In the place of the chat once the engine has given up. */
export function EngineFailurePane({ reason, onRetry, onReport }: EngineFailurePaneProps) {
  return (
    <section className="flex flex-1 flex-col items-center justify-center px-4 pb-12 text-center">
      <h1 className="text-title font-semibold">Ассистент не запустился</h1>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        {reason === NO_DISK_SPACE && 'На диске закончилось место: освободите его. '}
        Попробуйте ещё раз, а если не выйдет — сообщите о проблеме: подробности сбоя попадут в отчёт сами.
      </p>
      <Button ref={takeFreeFocus} look="primary" onClick={onRetry} className="mt-6 w-full max-w-form">
        Попробовать снова
      </Button>
      <Button onClick={onReport} className="mt-2">
        Сообщить о проблеме
      </Button>
    </section>
  );
}

interface EngineStallBannerProps {
  readonly message: string;
  readonly onEngine: (engine: PublicEngineState) => void;
}

/** Above a chat that stays open while the engine is away. */
export function EngineStallBanner({ message, onEngine }: EngineStallBannerProps) {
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

interface EngineRetryButtonProps {
  /**
   * Handed on to the inner `Button`, so a parent can reach it.
   */
  readonly ref?: Ref<HTMLButtonElement>;
  /** Learns how the engine stands after the attempt. */
  readonly onEngine: (engine: PublicEngineState) => void;
  readonly size?: 'normal' | 'small';
}

export function EngineRetryButton({ ref, onEngine, size = 'normal' }: EngineRetryButtonProps) {
  const [busy, setBusy] = useState(false);
  const retry = async () => {
    setBusy(true);
    try {
      // Whatever state comes back is passed on, a failed one included. The catch is for a call
      // that rejects, or a callback that throws.
      onEngine(await bridge().chat.ensureEngine());
    } catch (error) {
      console.warn(`Engine retry did not reach main: ${messageOf(error)}`);
    }
    // Reached after success and failure alike, as the catch doesn't rethrow; otherwise one failed
    // attempt would leave the button off.
    setBusy(false);
  };
  return (
    <Button ref={ref} look={size === 'small' ? 'outline' : 'primary'} size={size} off={busy} onClick={retry}>
      Повторить
    </Button>
  );
}
