/*
 * Shows a fixed failure message with a retry button and, where reports can be sent, a second
 * button; it keeps no state, and both actions run in the caller.
 */
import { Button } from '../../kit/button.tsx';

interface EngineFailurePaneProps {
  readonly onRetry: () => void;
  /**
   * Left out, it takes away both the second button and the advice to report, so the text never
   * mentions something that can't be pressed.
   */
  readonly onReport?: () => void;
}

/** In the place of the chat once the engine has given up. */
export function EngineFailurePane({ onRetry, onReport }: EngineFailurePaneProps) {
  return (
    <section className="flex flex-1 flex-col items-center justify-center px-4 pb-12 text-center">
      <h1 className="text-title font-semibold">Ассистент не запустился</h1>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        {onReport
          ? 'Попробуйте ещё раз, а если не выйдет — сообщите о проблеме: подробности сбоя попадут в отчёт сами.'
          : 'Попробуйте ещё раз.'}
      </p>
      <Button look="primary" onClick={onRetry} className="mt-6 w-full max-w-form">
        Попробовать снова
      </Button>
      {onReport && (
        <Button onClick={onReport} className="mt-2">
          Сообщить о проблеме
        </Button>
      )}
    </section>
  );
}
