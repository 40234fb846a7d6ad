import ArrowUp from 'lucide-react/icons/arrow-up';
import Square from 'lucide-react/icons/square';
import type { ComponentProps } from 'react';
import { useComposer, useThread, useThreadRuntime } from '../thread-runtime/use-thread.ts';

export function ComposerActions({ disabled, returnFocus }: { disabled: boolean; returnFocus: () => void }) {
  const running = useThread((state) => state.running);
  return (
    <div className="flex justify-end px-2.5 pt-1 pb-2.5">
      {running ? (
        <StopAction returnFocus={returnFocus} />
      ) : (
        <SendAction disabled={disabled} returnFocus={returnFocus} />
      )}
    </div>
  );
}

function SendAction({ disabled, returnFocus }: { disabled: boolean; returnFocus: () => void }) {
  const empty = useComposer((state) => state.text.trim() === '');
  return (
    <CornerButton type="submit" aria-label="Отправить" disabled={disabled || empty} onClick={returnFocus}>
      <ArrowUp size={18} strokeWidth={2.25} />
    </CornerButton>
  );
}

function StopAction({ returnFocus }: { returnFocus: () => void }) {
  const { thread } = useThreadRuntime();
  const stop = () => {
    thread.cancel();
    returnFocus();
  };
  return (
    <CornerButton aria-label="Остановить" onClick={stop}>
      <Square size={12} fill="currentColor" />
    </CornerButton>
  );
}

function CornerButton(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="flex size-8 items-center justify-center rounded-full bg-primary text-primary-foreground transition-colors hover:bg-primary-hover disabled:bg-muted disabled:text-muted-foreground"
      {...props}
    />
  );
}
