import { useState } from 'react';
import { asJsonObject } from '../../contract/json-object.ts';
import { useUnsaved } from '../kit/settings/leave-guard.tsx';
import { type DraftForm, keepDraft, keptDraft } from '../state/kept-drafts.ts';

interface NewRecordOptions<Field extends string> {
  readonly form: DraftForm;
  /** Whoever is signed in. */
  readonly selfId: string | null;
  readonly empty: Readonly<Record<Field, string>>;
  /** Never kept. */
  readonly secret?: NoInfer<Field>;
}

interface NewRecord<Field extends string> {
  readonly texts: Readonly<Record<Field, string>>;
  readonly isOpen: boolean;
  readonly write: (change: Partial<Record<Field, string>>) => void;
  /** A closed form is given up, unless it is opened again. */
  readonly open: (isOpen: boolean) => void;
  /** It has been made, or won't be. */
  readonly end: () => void;
}

/** What somebody types of a new entry. They find it again when the program or their sign-in has ended meanwhile. */
export function useNewRecord<Field extends string>(options: NewRecordOptions<Field>): NewRecord<Field> {
  const { form, selfId, empty, secret } = options;
  const fields = Object.keys(empty) as Field[];
  const isWritten = (texts: NewRecord<Field>['texts']) => fields.some((field) => texts[field].trim() !== empty[field]);
  const [texts, setTexts] = useState(() => {
    const kept = asJsonObject(selfId === null ? null : keptDraft(selfId, form));
    const textOf = (field: Field) => (typeof kept[field] === 'string' ? kept[field] : empty[field]);
    return Object.fromEntries(fields.map((field) => [field, textOf(field)])) as Record<Field, string>;
  });
  const [isOpen, setOpen] = useState(() => isWritten(texts));

  // At once: by the next drawing the program may have ended, or an answer have made the entry.
  const keep = (written: typeof texts) => {
    const kept = secret === undefined ? written : { ...written, [secret]: empty[secret] };
    if (selfId !== null) keepDraft(selfId, form, isWritten(kept) ? kept : null);
  };
  const end = () => {
    setTexts(empty);
    setOpen(false);
    keep(empty);
  };
  useUnsaved(isOpen && isWritten(texts), end);

  return {
    ...{ texts, isOpen, end },
    write(change) {
      const written = { ...texts, ...change };
      setTexts(written);
      setOpen(true);
      keep(written);
    },
    open(opened) {
      setOpen(opened);
      keep(opened ? texts : empty);
    },
  };
}
