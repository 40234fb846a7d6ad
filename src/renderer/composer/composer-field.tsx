import {
  type ClipboardEvent,
  type ComponentProps,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPiece } from '../kit/create-piece.tsx';
import { toast } from '../kit/toast-store.ts';
import type { ComposerSkill } from '../skills/skill-mentions.ts';
import { useComposer, useThreadRuntime } from '../thread-runtime/use-thread.ts';
import { attachFiles, pastedFiles } from './attachments/attach-files.ts';
import { hasSomethingToSend } from './attachments/attachment-facts.ts';
import { MentionsInView } from './mentions-in-view.tsx';
import { SkillAwareText } from './skill-aware-text.tsx';

/** The field shows the letters of a longer text itself: laid out a second time, they would slow down every key. */
const LONGEST_DRAWN_CHARS = 20_000;

/** The letters of the field and those drawn over it stand in the same places. */
const LETTERS = 'px-4.5 text-answer whitespace-pre-wrap wrap-break-word';

interface ComposerFieldProps {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  readonly skills: readonly ComposerSkill[];
  readonly disabled: boolean;
  readonly canSend: boolean;
  /** Enter has sent nothing, since an answer is being written. */
  readonly onHeldBack: () => void;
  /** The field goes away with a text that was to leave by itself. */
  readonly onLeftWaiting: () => void;
  /** What the person says is still to join the text. */
  readonly speaking: boolean;
  /** Also says why nothing can be sent. */
  readonly placeholder: string;
}

/** The letters of a text are drawn over its field, which shows none itself, so that mentions of skills can stand out. */
export function ComposerField(props: ComposerFieldProps) {
  const { field, skills, disabled, canSend, onHeldBack, onLeftWaiting, speaking, placeholder } = props;
  const { composer, thread } = useThreadRuntime();
  const text = useComposer((state) => state.text);
  const isDrawn = text.length <= LONGEST_DRAWN_CHARS;
  const letters = useRef<HTMLDivElement>(null);

  const followScroll = () => {
    if (letters.current && field.current) letters.current.style.top = `${-field.current.scrollTop}px`;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a shorter text moves what is in view
  useLayoutEffect(followScroll, [text]);

  /** What was sent too early. Whoever has written on since then sends it anew. */
  const waitingToLeave = useRef<{ readonly text: string; readonly notice: ReturnType<typeof toast> }>(null);
  /** Whether it was still to leave. */
  const endWaiting = useEffectEvent(() => {
    const waiting = waitingToLeave.current;
    waitingToLeave.current = null;
    waiting?.notice.dismiss();
    return waiting?.text === composer.state.text;
  });
  useEffect(() => {
    if (canSend && endWaiting()) void composer.send();
  }, [canSend, composer]);

  const tellLeft = useEffectEvent(onLeftWaiting);
  useEffect(
    () => () => {
      if (endWaiting()) tellLeft();
    },
    [],
  );

  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const { text: written, attachments } = composer.state;
    // A key that is held on has opened this chat: nobody has asked for the text to go.
    if (event.repeat || speaking || !hasSomethingToSend(written, attachments)) return;
    if (thread.state.running) return onHeldBack();
    if (canSend) return void composer.send();
    waitingToLeave.current?.notice.dismiss();
    const notice = toast({
      title: placeholder,
      description: 'Сообщение уйдёт само, как только это станет возможно.',
    });
    waitingToLeave.current = { text: written, notice };
  };

  const pasteFiles = (event: ClipboardEvent) => {
    const files = pastedFiles(event.clipboardData);
    if (files.length === 0) return;
    event.preventDefault();
    attachFiles(composer, files);
  };

  const putCaret = (offset: number) => {
    field.current?.focus();
    field.current?.setSelectionRange(offset, offset);
  };

  return (
    <div className="relative">
      <DraftField
        field={field}
        text={text}
        data-composer-input
        aria-label="Сообщение"
        rows={1}
        disabled={disabled}
        placeholder={placeholder}
        onChange={(event) => composer.setText(event.target.value)}
        onKeyDown={sendOnEnter}
        onPaste={pasteFiles}
        onScroll={followScroll}
        className={`peer ${LETTERS} ${isDrawn ? 'text-transparent' : 'disabled:text-muted-foreground'} caret-foreground`}
      />
      <div
        aria-hidden="true"
        data-composer-highlight
        className="pointer-events-none absolute inset-0 overflow-clip select-none peer-disabled:text-muted-foreground"
      >
        {isDrawn ? (
          <div ref={letters} className={`relative ${LETTERS}`}>
            <SkillAwareText text={text} skills={skills} onCaret={putCaret} />
          </div>
        ) : (
          <MentionsInView className={LETTERS} {...{ field, text, skills }} onCaret={putCaret} />
        )}
      </div>
    </div>
  );
}

interface DraftFieldProps extends Omit<ComponentProps<typeof GrowingField>, 'ref' | 'value'> {
  readonly field: RefObject<HTMLTextAreaElement | null>;
  readonly text: string;
}

/** Takes the text by itself: given a value, React puts a second copy of it into the page with every key. */
function DraftField({ field, text, ...props }: DraftFieldProps) {
  useLayoutEffect(() => {
    if (field.current && field.current.value !== text) field.current.value = text;
  }, [field, text]);
  return <GrowingField ref={field} {...props} />;
}

/** Grows with what is written, up to 12 rows or what a low window has room for, and scrolls from there on. */
export const GrowingField = createPiece(
  'textarea',
  'growing-field',
  'field-sizing-content block max-h-[clamp(3lh,100vh-var(--beside-field,14rem),12lh)] w-full resize-none text-answer outline-none placeholder:text-placeholder',
);
