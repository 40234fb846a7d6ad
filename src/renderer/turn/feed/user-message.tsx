/*
 * Draws what stands on the person's side of the thread: a centred note, or a message with its
 * attachments, actions and variants, which gives way to an editor while it is being changed.
 * Unfinished changes live in the runtime's `edits`, keyed by message id, and not only in component
 * state, so they survive the row being unmounted. The editor writes there at each change and
 * clears the entry when it ends, by saving or by cancelling.
 */
import { type KeyboardEvent, useState } from 'react';
import { GrowingField } from '../../composer/composer-field.tsx';
import { SkillAwareText } from '../../composer/skill-aware-text.tsx';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import type { ComposerSkill } from '../../skills/skill-mentions.ts';
import { userText } from '../../thread-runtime/thread-message.ts';
import { useMessage, useThread, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { useGoesOn } from './ask-again.ts';
import { UserMessageActions } from './message-actions.tsx';
import { MessageAttachments } from './message-attachments.tsx';
import { ActionBar, BranchPicker, MessageRow } from './message-row.tsx';

/** A message of the person, or a note that the application wrote in their place. */
export function UserMessage({ skills }: { skills: readonly ComposerSkill[] }) {
  const note = useMessage(({ metadata }) => metadata?.custom.note !== undefined);
  return note ? <ServiceNote /> : <PersonMessage skills={skills} />;
}

function PersonMessage({ skills }: { skills: readonly ComposerSkill[] }) {
  const { edits } = useThreadRuntime();
  const message = useMessage((state) => state);
  // A draft left in `edits` opens the editor again as soon as the message is mounted.
  const [editing, setEditing] = useState(() => edits.has(message.id));
  // In an older variant it can only be read.
  const goesOn = useGoesOn(1);
  return (
    <MessageRow aria-label="Вы" data-user-message={message.undelivered ? 'undelivered' : ''} className="items-end">
      <MessageAttachments />
      {editing && goesOn ? (
        <UserEditComposer onEnd={() => setEditing(false)} />
      ) : (
        <>
          {/* Files may have gone without a word. */}
          {(userText(message.content) !== '' || !message.attachments) && (
            <p
              data-find-text=""
              className="max-w-4/5 rounded-box rounded-br-control bg-muted px-4 py-2.5 text-answer whitespace-pre-wrap wrap-anywhere"
            >
              {message.content.map((part, index) =>
                // biome-ignore lint/suspicious/noArrayIndexKey: a sent message never changes
                part.type === 'text' ? <SkillAwareText key={index} text={part.text} skills={skills} /> : null,
              )}
            </p>
          )}
          {/* The picker stands at the message's edge, where the actions beside it can't move it. */}
          <div className="-mx-2 flex">
            <ActionBar>
              <UserMessageActions onEdit={() => setEditing(true)} />
            </ActionBar>
            <BranchPicker />
          </div>
        </>
      )}
    </MessageRow>
  );
}

function ServiceNote() {
  const content = useMessage((message) => message.content);
  return (
    <MessageRow
      aria-label="Примечание"
      data-service-note=""
      className="pb-8 text-center text-small text-balance whitespace-pre-wrap text-muted-foreground wrap-anywhere"
    >
      <p>{content.map((part) => (part.type === 'text' ? part.text : ''))}</p>
    </MessageRow>
  );
}

/** Stands in the place of a message while the person changes it. */
function UserEditComposer({ onEnd }: { onEnd: () => void }) {
  const { thread, edits } = useThreadRuntime();
  const running = useThread((state) => state.running);
  const message = useMessage((state) => state);
  // Read once at mount, before `write` puts anything there: undefined means the person has just
  // asked to edit, a string means they return to a draft. Read at each render, it would turn from
  // one into the other at the first keystroke.
  const [kept] = useState(() => edits.get(message.id));
  const [text, setText] = useState(() => kept ?? userText(message.content));
  // Blank text will do only where attachments remain to be sent, and nothing can be saved while
  // the thread is running.
  const savable = !running && (text.trim() !== '' || message.attachments !== undefined);

  const write = (changed: string) => {
    setText(changed);
    // Only typing leaves a draft: an editor that was opened and not touched doesn't come back
    // after a remount.
    edits.set(message.id, changed);
  };
  // The draft has to go too, or the message would open in the editor at its next mount. Focus
  // moves to the composer because the field that held it disappears.
  const end = () => {
    edits.delete(message.id);
    onEnd();
    focusComposer();
  };
  const save = () => {
    // Enter comes here without passing the disabled button, so the check is needed again. The
    // editor then stays open with its text.
    if (!savable) return;
    thread.edit(message.id, text);
    end();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it: confirming a word must
    // not send the message.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') end();
    else if (event.key === 'Enter' && !event.shiftKey) save();
    else return;
    // Reached only for Escape and for Enter without Shift. Enter adds no line break even when
    // saving is refused, and neither key goes on to handlers further up. Shift+Enter and all other
    // keys have returned by now and act as usual in the field.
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

/** Once: whoever comes back to the window finds the caret where it was. */
function goToEndOfText(field: HTMLTextAreaElement | null): void {
  // Equal start and end set a bare caret and select nothing.
  field?.setSelectionRange(field.value.length, field.value.length);
}
