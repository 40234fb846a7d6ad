/*
 * Renders a message form around a plain textarea. The text lives in the runtime's composer, not in
 * the component: each change goes there and comes back as the value, and both Enter and a submit
 * of the form end in the same `send`.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useComposer, useThreadRuntime } from '../thread-runtime/use-thread.ts';
import { ComposerActions } from './composer-actions.tsx';

interface ComposerProps {
  /** There is nothing yet that could answer. */
  readonly disabled: boolean;
  readonly placeholder: string;
}

export function Composer2({ disabled, placeholder }: ComposerProps) {
  const { composer } = useThreadRuntime();
  const text = useComposer((state) => state.text);
  const field = useRef<HTMLTextAreaElement>(null);

  // A disabled textarea can't take focus, so this runs again when `disabled` changes and focuses
  // the field once it is usable.
  useEffect(() => {
    if (!disabled) field.current?.focus();
  }, [disabled]);

  const sendOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter stays a line break. While an input method is composing, Enter only accepts its
    // suggestion and must not send half a word.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void composer.send();
  };

  return (
    <form
      data-composer
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void composer.send();
      }}
      className="rounded-box border border-border bg-card pt-3.5 shadow-raised transition-colors focus-within:border-field-border"
    >
      <textarea
        ref={field}
        data-composer-input
        aria-label="Сообщение"
        rows={1}
        disabled={disabled}
        placeholder={placeholder}
        value={text}
        onChange={(event) => composer.setText(event.target.value)}
        onKeyDown={sendOnEnter}
        className="field-sizing-content block max-h-[12lh] w-full resize-none px-4.5 text-answer outline-none placeholder:text-placeholder"
      />
      <ComposerActions disabled={disabled} returnFocus={() => field.current?.focus()} />
    </form>
  );
}
