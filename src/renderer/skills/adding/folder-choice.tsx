/*
 * Lets a person pick a folder within one scope, or switch to a text field and name a new one. The
 * state `name` decides which of the two is on the screen. Each edit is checked against the known
 * folders, and the outcome governs both the button and the note below. The parent holds the chosen
 * folder and does the creating; a refusal comes back as text and is shown until the next edit.
 */
import { useRef, useState } from 'react';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import { Button } from '../../kit/button.tsx';
import { OWN_ESCAPE } from '../../kit/dialog.tsx';
import { endOnKeys } from '../../kit/end-on-keys.ts';
import { OptionPicker } from '../../kit/option-picker.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { Input } from '../../kit/text-field.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { FOLDER_NAME_LIMIT, folderCheck } from './folder-name.ts';

const NO_FOLDER = '';
/**
 * Never reaches `onPick`: choosing it opens the name field instead. No folder may have this as its
 * id.
 */
const NEW_FOLDER = 'new-folder';

interface FolderChoiceProps {
  readonly scopeKey: string;
  /** All that the person sees. */
  readonly folders: readonly SkillFolderRow[];
  readonly folderId: string | null;
  readonly busy: boolean;
  readonly onPick: (folderId: string | null) => void;
  /** Chooses the new folder, too; gives back why there is none. */
  readonly onCreate: (name: string) => Promise<string | null>;
}

/** Which folder of a shelf skills go to, an existing or a new one. */
export function FolderChoice({ scopeKey, folders, folderId, busy, onPick, onCreate }: FolderChoiceProps) {
  const area = useRef<HTMLDivElement>(null);
  // Null shows the picker; any text, even an empty one, shows the field. Hence the comparisons
  // with null below.
  const [name, setName] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  useKeptFocus(area, 'button');
  useUnsaved(Boolean(name?.trim()));

  // A `folderId` that is not among these, as after a change of scope, is shown as no folder.
  const own = folders.filter((folder) => folder.scopeKey === scopeKey);
  const options = [
    { value: NO_FOLDER, label: 'Без папки' },
    ...own.map(({ id, name: label }) => ({ value: id, label })),
    { value: NEW_FOLDER, label: 'Новая папка' },
  ];
  const writeName = (text: string | null) => {
    setName(text);
    setError(null);
  };

  // Gets the folders of all scopes, not just `own`, because a like name elsewhere gives a warning.
  // With `name` null the check is "empty", so nothing can be created.
  const check = folderCheck(name ?? '', scopeKey, folders);
  const mayCreate = !busy && (check.kind === 'ok' || check.kind === 'warn');
  const create = async () => {
    // The key handler calls this as well, and the button's `off` does not hold that back.
    if (!mayCreate || name === null) return;
    const refused = await onCreate(name.trim());
    setError(refused);
    // After a refusal the typed name stays in the field to be corrected; success brings the picker
    // back.
    if (refused === null) setName(null);
  };

  const idle = own.length === 0 ? 'В этой области у вас пока нет папок.' : 'Смена области очистит выбор папки.';
  const note = error ?? (name === null ? idle : check.message);
  // "taken" covers a name that is too long, too. An empty name is not wrong, it merely cannot be
  // created.
  const isWrong = error !== null || check.kind === 'taken';
  const tone = name !== null && check.kind === 'warn' ? 'text-attention' : 'text-muted-foreground';
  return (
    <div ref={area} className="flex min-w-0 flex-col gap-1.5">
      <p className="text-small font-medium text-muted-foreground">Папка</p>
      {name === null ? (
        <OptionPicker
          label="Папка"
          options={options}
          value={own.some(({ id }) => id === folderId) ? folderId! : NO_FOLDER}
          onPick={(value) => (value === NEW_FOLDER ? writeName('') : onPick(value || null))}
        />
      ) : (
        <div className="flex items-center gap-1">
          <Input
            autoFocus
            aria-label="Название новой папки"
            placeholder="Название папки"
            maxLength={FOLDER_NAME_LIMIT}
            value={name}
            readOnly={busy}
            aria-invalid={isWrong || undefined}
            onChange={({ target }) => writeName(target.value)}
            onKeyDown={endOnKeys(create, () => writeName(null))}
            className="h-8 flex-1 px-2.5 text-small"
            {...OWN_ESCAPE}
          />
          <Button size="small" off={!mayCreate} onClick={create}>
            Создать
          </Button>
          <Button size="small" off={busy} onClick={() => writeName(null)}>
            Отмена
          </Button>
        </div>
      )}
      <p role={isWrong ? 'alert' : undefined} className={`text-caption ${isWrong ? 'text-destructive' : tone}`}>
        {note}
      </p>
    </div>
  );
}
