import { type KeyboardEvent, useState } from 'react';
import { OWN_ESCAPE } from '../../kit/dialog.tsx';
import { Input } from '../../kit/text-field.tsx';
import { useUnsaved } from '../leave-guard.tsx';
import { AdminAction } from './admin-list.tsx';

interface NewNameProps {
  /** For a screen reader: what is renamed. */
  readonly label: string;
  readonly name: string;
  readonly busy: boolean;
  readonly onSave: (name: string) => void;
  readonly onClose: () => void;
}

/** Takes the place of a row's title while it is written anew. */
export function NewName({ label, name, busy, onSave, onClose }: NewNameProps) {
  const [text, setText] = useState(name);
  useUnsaved(text !== name);
  const cannotSave = busy || text.trim() === '';
  const save = () => !cannotSave && onSave(text.trim());
  const pressKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The key isn't meant for the button that takes the focus afterwards.
    event.preventDefault();
    if (event.key === 'Enter') save();
    else if (!busy) onClose();
  };
  return (
    <span className="flex flex-1 items-center gap-2">
      <Input
        {...OWN_ESCAPE}
        autoFocus
        aria-label={label}
        readOnly={busy}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={pressKey}
      />
      <AdminAction label="Сохранить" disabled={cannotSave} onClick={save} />
      <AdminAction label="Отмена" disabled={busy} onClick={onClose} />
    </span>
  );
}
