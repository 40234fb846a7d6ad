/*
 * Lays out the row of buttons under the message field and decides which of them the person gets.
 * The pickers and the voice control come in from the parent, while the state of the thread and of
 * the composer is read here from the runtime. That state puts either the send or the stop button
 * in the one place at the end of the row. Both act on the same composer and then return focus to
 * the field.
 */
import ArrowUp from 'lucide-react/icons/arrow-up';
import Square from 'lucide-react/icons/square';
import type { ComponentProps, ReactNode } from 'react';
import { focusComposer } from '../kit/focus-composer.ts';
import { mergeClasses } from '../kit/merge-classes.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from '../kit/tooltip.tsx';
import { useComposer, useThread, useThreadRuntime } from '../thread-runtime/use-thread.ts';
import { hasSomethingToSend, sendHint } from './attachments/attachment-facts.ts';
import { VoiceAction, type VoiceControl } from './voice/voice-action.tsx';

interface ComposerActionsProps {
  readonly plusMenu: ReactNode;
  readonly modePicker: ReactNode;
  readonly modelPicker: ReactNode;
  readonly contextRing: ReactNode;
  /**
   * Switches off sending and voice, but not stopping: an answer or a wait that is under way can
   * still be ended.
   */
  readonly disabled: boolean;
  /** The person has pressed Enter while an answer was being written, which goes on. */
  readonly heldBack: boolean;
  /** Somebody writes down what is said. */
  readonly canTranscribe: boolean;
  readonly voice: VoiceControl;
}

/** The row under the field. */
export function ComposerActions({
  plusMenu,
  modePicker,
  modelPicker,
  contextRing,
  disabled,
  heldBack,
  canTranscribe,
  voice,
}: ComposerActionsProps) {
  // An answer is being written. This is the thread's state, whereas `sending` below belongs to the
  // composer and covers a message that still waits for its files. Either one brings up the stop
  // button.
  const running = useThread((state) => state.running);
  // Any phase but `idle` counts, so sending stays off until the voice control is done. It also
  // keeps that control in the row if `canTranscribe` turns false in the meantime.
  const speaking = voice.phase !== 'idle';
  const sending = useComposer((state) => state.sending);
  return (
    <div className="@container">
      <div className="flex flex-wrap items-center justify-end gap-2 pt-1.5 pr-2.5 pb-2.5 pl-2">
        <div className="flex min-w-32 flex-1 items-center gap-1">
          {plusMenu}
          {modelPicker}
          {modePicker}
        </div>
        {sending && <Wait className="animate-late">Отправлю, как только загрузятся файлы</Wait>}
        {heldBack && <Wait className="animate-appear">Отправить можно после ответа</Wait>}
        {contextRing}
        {(canTranscribe || speaking) && <VoiceAction disabled={disabled} voice={voice} />}
        {running || sending ? <StopAction /> : <SendAction disabled={disabled || speaking} />}
      </div>
    </div>
  );
}

/** Why the message still stands here. Where the buttons need the row, it has one of its own. */
function Wait({ className, children }: { readonly className: string; readonly children: string }) {
  // Takes a plain string because the same words serve as the `title`, which shows them in full
  // where the line is cut off.
  return (
    <p
      role="status"
      title={children}
      className={`min-w-0 truncate text-small text-muted-foreground @max-xl:-order-1 @max-xl:w-full @max-xl:px-2.5 ${className}`}
    >
      {children}
    </p>
  );
}

function SendAction({ disabled }: { disabled: boolean }) {
  const { composer } = useThreadRuntime();
  // Emptiness is judged from text and attachments together, by the same helper that the field asks
  // before Enter sends anything.
  const empty = useComposer(({ text, attachments }) => !hasSomethingToSend(text, attachments));
  const hint = useComposer(({ text, attachments }) => sendHint(text, attachments));
  const send = () => {
    void composer.send();
    // The click has moved focus to the button, which gives way to the stop button once the message
    // is on its way. Without this the next keystrokes would miss the field.
    focusComposer();
  };
  return (
    <Tooltip>
      {/* A button that is switched off knows nothing of the pointer. */}
      <TooltipTrigger asChild>
        <span className="rounded-full">
          <RoundButton aria-label="Отправить" disabled={disabled || empty} onClick={send}>
            <ArrowUp aria-hidden="true" size={18} strokeWidth={2.25} />
          </RoundButton>
        </span>
      </TooltipTrigger>
      {hint && <TooltipContent>{hint}</TooltipContent>}
    </Tooltip>
  );
}

/**
 * One button for both cases: it ends a running answer as well as a message that waits for its
 * files.
 */
export function StopAction({ className }: { readonly className?: string }) {
  const { composer } = useThreadRuntime();
  const stop = () => {
    composer.cancel();
    focusComposer();
  };
  return (
    <RoundButton aria-label="Остановить" onClick={stop} className={className}>
      <Square aria-hidden="true" size={12} fill="currentColor" />
    </RoundButton>
  );
}

/**
 * `className` is taken out of the props because the spread comes last and would otherwise replace
 * the whole list of classes. Other props, `type` included, do override what is set here.
 */
function RoundButton({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={mergeClasses(
        'flex size-8 shrink-0 items-center justify-center rounded-full bg-primary text-primary-foreground transition-colors hover:bg-primary-hover disabled:pointer-events-none disabled:bg-muted disabled:text-muted-foreground',
        className,
      )}
      {...props}
    />
  );
}
