/*
 * An inline editor for a name: it keeps a draft of its own, reports it as unsaved while it differs
 * from the given name, and hands the trimmed text to `onSave`.
 */
import { useState } from 'react';
import { Button } from '../button.tsx';
import { OWN_ESCAPE } from '../dialog.tsx';
import { endOnKeys } from '../end-on-keys.ts';
import { Input } from '../text-field.tsx';
import { useUnsaved } from './leave-guard.tsx';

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
  // Taken on mount only: a later `name` doesn't replace the draft, but the comparison below uses
  // it.
  const [text, setText] = useState(name);
  useUnsaved(text !== name);
  const cannotSave = busy || text.trim() === '';
  // `' Docs '` is saved as `'Docs'`. The check is repeated here because the keys don't go through
  // the button.
  const save = () => !cannotSave && onSave(text.trim());
  return (
    <span className="flex flex-1 items-center gap-2">
      <Input
        {...OWN_ESCAPE}
        autoFocus
        aria-label={label}
        readOnly={busy}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={endOnKeys(save, () => !busy && onClose())}
      />
      <Button look="outline" off={cannotSave} onClick={save}>
        Сохранить
      </Button>
      <Button off={busy} onClick={onClose}>
        Отмена
      </Button>
    </span>
  );
}
