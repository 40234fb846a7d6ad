/*
 * Offers a folded form that gives somebody new an account. `useNewRecord` holds the texts and
 * whether the form is open, while `create` checks the password and passes the request to `run`.
 * `busy`, `tell` and `run` come from the tab, so the form waits for changes made in the list and
 * its refusals appear in the same notice.
 */
import { useRef } from 'react';
import { AddButton } from '../../kit/add-button.tsx';
import { Button } from '../../kit/button.tsx';
import { AdminSection } from '../../kit/settings/admin-list.tsx';
import { Labeled } from '../../kit/settings/setting-fields.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import type { AdminChanges } from '../../organisation/use-admin-changes.ts';
import { useNewRecord } from '../use-new-record.ts';
import { MIN_PASSWORD, shortPassword } from './temporary-password.ts';

const EMPTY_DRAFT = { email: '', name: '', password: '' };

/**
 * The keys are those of `EMPTY_DRAFT`, and `as const` keeps them literal, so `draft[field]` stays
 * typed. A further field needs an entry in both.
 */
const FIELDS = [
  ['email', 'Почта'],
  ['name', 'Имя'],
  ['password', `Временный пароль (от ${MIN_PASSWORD} символов)`],
] as const;

interface NewPersonProps {
  readonly selfId: string | null;
  readonly changes: AdminChanges;
}

/** Keeps what is typed to itself: the list beside it may be long. */
export function NewPerson({ selfId, changes: { busy, tell, run } }: NewPersonProps) {
  const form = useNewRecord({ form: 'person', selfId, empty: EMPTY_DRAFT, secret: 'password' });
  const { texts: draft, isOpen } = form;
  // Takes in the add button as well as the form, as that button remains when the form is folded
  // away.
  const area = useRef<HTMLDivElement>(null);
  useKeptFocus(area, 'button');

  // Spaces alone count as empty and keep the button off. The password isn't trimmed: it is sent as
  // typed.
  const [email, name] = [draft.email.trim(), draft.name.trim()];
  const create = () => {
    // Checked on the press, not while typing: 11 characters give a message and send nothing, 12 go
    // on.
    const refusal = shortPassword(draft.password);
    if (refusal) return tell(refusal);
    // `form.end` is handed over, not called here, so `create` itself never ends the draft.
    void run('userCreate', { body: { email, name, password: draft.password } }, form.end);
  };
  return (
    <div ref={area}>
      <AdminSection
        title="Заведение сотрудника"
        action={<AddButton label="Добавить" isOpen={isOpen} off={busy} onClick={() => form.open(!isOpen)} />}
      >
        {isOpen && (
          <div className="flex flex-col gap-3">
            {FIELDS.map(([field, label]) => (
              <Labeled
                key={field}
                label={label}
                autoFocus={field === 'email'}
                readOnly={busy}
                value={draft[field]}
                onChange={(text) => form.write({ [field]: text })}
              />
            ))}
            <p className="text-small text-muted-foreground">
              Пароль показывается только здесь и здесь же остаётся — передайте его человеку сами.
            </p>
            <Button
              look="primary"
              size="small"
              off={busy || email === '' || name === ''}
              onClick={create}
              className="self-start"
            >
              Завести
            </Button>
          </div>
        )}
      </AdminSection>
    </div>
  );
}
