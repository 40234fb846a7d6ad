/*
 * Edits a question in its own place. Each change goes into the state and into the runtime's edits,
 * so an unfinished text is there again after a remount. Saving and cancelling both drop that
 * entry, close the editor and put the focus in the composer.
 */
import { type KeyboardEvent, useState } from 'react';
import { GrowingField } from '../../composer/field/growing-field.tsx';
import { focusComposer } from '../../composer/focus-composer.ts';
import { Button } from '../../kit/button.tsx';
import { useMessage, useThread, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { userText } from '../following/prompt-parts.ts';
import { editKey } from './edit-key.ts';
import { takeFromComposer } from './take-from-composer.ts';

/** Once: whoever comes back to the window finds the caret where it was. */
function goToEndOfText(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
}

/** Stands in the place of a message while the person changes it. */
export function UserEditComposer({ onEnd }: { onEnd: () => void }) {
  const runtime = useThreadRuntime();
  const running = useThread((state) => state.running);
  const message = useMessage((state) => state);
  const { thread, edits } = runtime;
  // Fixed on mounting: the key depends on the thread's messages, and writing and deleting must
  // reach the same entry.
  const [key] = useState(() => editKey(thread, message));
  // Read once, so the first keystroke doesn't change what autoFocus goes by. An emptied text is
  // kept as "" and comes back empty.
  const [kept] = useState(() => edits.get(key));
  const [text, setText] = useState(() => kept ?? userText(message.content));
  const savable = !running && text.trim() !== '';

  const write = (changed: string) => {
    setText(changed);
    edits.set(key, changed);
  };
  const end = () => {
    edits.delete(key);
    onEnd();
    focusComposer();
  };
  const save = () => {
    // Enter comes here without the button, so its disabled state doesn't cover this way.
    if (!savable) return;
    takeFromComposer(runtime, message);
    thread.edit(message.id, text);
    end();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it and must not save or
    // cancel.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') end();
    else if (event.key === 'Enter' && !event.shiftKey) save();
    else return;
    // Reached for Escape and for Enter without Shift, even when nothing could be saved, so Enter
    // adds no line break then either.
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div className="mb-4 flex w-4/5 flex-col gap-2 rounded-box border border-border bg-card p-3 shadow-raised has-[textarea:focus]:border-field-border">
      <GrowingField
        ref={goToEndOfText}
        // Whoever comes back to the chat goes on in the composer.
        autoFocus={kept === undefined}
        aria-label="Изменить сообщение"
        rows={1}
        value={text}
        onChange={(event) => write(event.target.value)}
        onKeyDown={onKeyDown}
        className="px-1"
      />
      <div className="flex justify-end gap-2">
        <Button size="small" onClick={end}>
          Отмена
        </Button>
        <Button look="primary" size="small" disabled={!savable} onClick={save}>
          Сохранить
        </Button>
      </div>
    </div>
  );
}
