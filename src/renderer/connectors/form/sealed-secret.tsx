/*
 * Draws the form control for a secret in one of three shapes: a note that it goes on saving, a
 * note that one is set, or a password box. Which one shows follows from `cleared`, `saved` and
 * `replacing` alone; the buttons and the box only report through the callbacks, so the parent has
 * to change those props for anything to move. `cleared` is looked at first and wins over the other
 * two, and the box is what remains where nothing is saved or a replacement is being typed.
 */
import { useRef } from 'react';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { Captioned } from '../../kit/settings/setting-fields.tsx';
import { Input } from '../../kit/text-field.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';

const SECRET_WARNING = 'Ключ виден администраторам сервера и уезжает к стороннему сервису';

interface SealedSecretProps {
  readonly label: string;
  readonly text: string;
  /** How the stored one ends. */
  readonly hint: string | null;
  /**
   * Disables the buttons, but only makes the box read-only, so what was typed stays in view.
   */
  readonly busy: boolean;
  /** The server has one, and is to keep it. */
  readonly saved: boolean;
  /** A new one is being typed. */
  readonly replacing: boolean;
  /** It goes when the form is saved. */
  readonly cleared: boolean;
  readonly onReplace: () => void;
  readonly onType: (text: string) => void;
  readonly onClear: () => void;
  readonly onKeep: () => void;
}

/** A secret that can be given, replaced and taken away, but never read. */
export function SealedSecret({ label, text, hint, busy, saved, replacing, cleared, ...on }: SealedSecretProps) {
  const box = useRef<HTMLDivElement>(null);
  // A focused button vanishes together with its shape, while the wrapper stays through all three;
  // hence the ref is on the wrapper and the selector covers both kinds of control.
  useKeptFocus(box, 'input, button');
  return (
    <div ref={box}>
      <Captioned label={label}>
        {cleared ? (
          <div className="flex min-h-10 flex-wrap items-center gap-2">
            <AdminBadge tone="warn">Ключ будет снят при сохранении</AdminBadge>
            <AdminAction
              label="Оставить"
              aria-label={`Оставить как есть: ${label}`}
              disabled={busy}
              onClick={on.onKeep}
            />
          </div>
        ) : saved && !replacing ? (
          <div className="flex min-h-10 flex-wrap items-center gap-2">
            <AdminBadge tone="ok">{secretWords(hint)}</AdminBadge>
            <AdminAction label="Заменить" about={label} disabled={busy} onClick={on.onReplace} />
            <AdminAction label="Снять" about={label} tone="warn" disabled={busy} onClick={on.onClear} />
          </div>
        ) : (
          <Input
            type="password"
            autoComplete="off"
            aria-label={label}
            readOnly={busy}
            value={text}
            onChange={({ target }) => on.onType(target.value)}
          />
        )}
        <p className="text-caption text-muted-foreground">{SECRET_WARNING}</p>
      </Captioned>
    </div>
  );
}

/**
 * A null hint leaves the tail out; 'x9Qz' gives «Ключ задан · хвост x9Qz».
 */
const secretWords = (hint: string | null) => (hint === null ? 'Ключ задан' : `Ключ задан · хвост ${hint}`);
