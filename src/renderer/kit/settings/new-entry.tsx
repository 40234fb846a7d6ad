/*
 * A form with one field for adding a named entry. The caller holds the name, so `onCreate` needs
 * no argument.
 */
import { AddButton } from '../add-button.tsx';
import { Labeled } from './setting-fields.tsx';

interface NewEntryProps {
  readonly label: string;
  readonly name: string;
  readonly busy: boolean;
  readonly onWrite: (name: string) => void;
  readonly onCreate: () => void;
}

/** Above a list whose entries need no more than a name. */
export function NewEntry({ label, name, busy, onWrite, onCreate }: NewEntryProps) {
  return (
    <form
      className="grid grid-cols-[1fr_auto] items-end gap-2"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a page.
        event.preventDefault();
        onCreate();
      }}
    >
      <Labeled label={label} readOnly={busy} value={name} onChange={onWrite} />
      <AddButton label="Завести" size="normal" type="submit" off={busy || name.trim() === ''} />
    </form>
  );
}
