/*
 * Edits a group's name in place and reports the outcome through one callback: the text, or null
 * when the edit is given up by key or by leaving the field. The input is uncontrolled, so the text
 * is read from the element when the edit ends.
 */
import { useEffect, useRef } from 'react';
import { THREAD_GROUP_NAME_MAX } from '../../../contract/thread-limits.ts';
import { endOnKeys } from '../../kit/end-on-keys.ts';

interface GroupNameInputProps {
  readonly initial: string;
  /** Called once; null leaves the name as it is. */
  readonly onDone: (name: string | null) => void;
}

export function GroupNameInput({ initial, onDone }: GroupNameInputProps) {
  const field = useRef<HTMLInputElement>(null);
  // A ref takes effect at once, before any render, so a blur that follows a finishing key finds it
  // set.
  const isDone = useRef(false);
  useEffect(() => {
    // The whole name is selected so that typing replaces it.
    field.current?.focus();
    field.current?.select();
  }, []);

  const end = (name: string | null) => {
    // Without this guard, saving by key and then losing the focus would report the name and then
    // null.
    if (isDone.current) return;
    isDone.current = true;
    onDone(name);
  };
  return (
    <input
      ref={field}
      aria-label="Название группы"
      defaultValue={initial}
      maxLength={THREAD_GROUP_NAME_MAX}
      onKeyDown={endOnKeys<HTMLInputElement>(
        ({ value }) => end(value),
        () => end(null),
      )}
      // A window that loses the focus leaves it in the field.
      onBlur={({ currentTarget }) => currentTarget !== document.activeElement && end(null)}
      className="ml-0.5 h-7 min-w-0 flex-1 rounded-control border border-field-border bg-card px-1.25 text-small -outline-offset-1 outline-muted-foreground"
    />
  );
}
