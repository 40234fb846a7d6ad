/*
 * Asks for an area and a folder, then reports them together with the button that was pressed: an
 * archive or a skill's folder. Both answers live in local state until then, and nothing is sent
 * from here. The dialog is open for as long as it is mounted, so the parent closes it by no longer
 * rendering it, and the next opening starts from `lastArea` again.
 */
import { useId, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialog.tsx';
import { Select } from '../../kit/select.tsx';
import type { FolderRecord, GroupRecord, RecordScope } from '../../organisation/catalogue-records.ts';
import { BOX_SCOPE_OPTION, scopeOptions } from '../../organisation/record-scope.ts';

export interface AddChoice {
  /** "box" or a department's id. */
  readonly area: string;
  /**
   * Null puts the skill at the root, outside any folder.
   */
  readonly folderId: string | null;
  /**
   * Tells the parent which file picker to open next.
   */
  readonly kind: 'archive' | 'bundle';
}

interface AddSkillDialogProps {
  readonly groups: readonly GroupRecord[];
  readonly folders: readonly FolderRecord[];
  /**
   * Its result is both the heading of a group of folders and the key they are grouped by, so
   * scopes with equal names share one heading.
   */
  readonly scopeName: (scope: RecordScope) => string;
  /**
   * Read once, on mounting; a later change of this prop does not move the selection.
   */
  readonly lastArea: string;
  /**
   * Without this right the shared area is left out of the list, which also keeps the archive
   * button disabled, since that button needs the shared area.
   */
  readonly canWriteBox: boolean;
  readonly busy: boolean;
  /**
   * Called by the cancel button and also whenever the dialog itself asks to change its open state,
   * as it can only ask to close.
   */
  readonly onCancel: () => void;
  readonly onConfirm: (choice: AddChoice) => void;
}

/** Asks whose the new skills will be, before any file is chosen. */
export function AddSkillDialog(props: AddSkillDialogProps) {
  const { groups, folders, scopeName, lastArea, canWriteBox, busy, onCancel, onConfirm } = props;
  const [area, setArea] = useState(lastArea);
  const [folderId, setFolderId] = useState('');
  // Tie each label to its select; `useId` keeps them distinct from other ids on the page.
  const ids = { area: useId(), folder: useId() };
  // A select holds text, so the root option is turned into null here, at the single point where
  // the choice leaves the dialog.
  const confirm = (kind: AddChoice['kind']) => onConfirm({ area, folderId: folderId || null, kind });
  // Follows the selected area at once: switching to a department disables the archive button and
  // changes its title to the reason.
  const canSendArchive = area === BOX_SCOPE_OPTION;
  // The set drops repeats and keeps the order of first appearance: folders in scopes A, B, A give
  // the headings A, B. A scope without folders gets no heading.
  const scopes = [...new Set(folders.map(({ scope }) => scopeName(scope)))];

  return (
    <Dialog open onOpenChange={onCancel}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Добавить навык</DialogTitle>
          <DialogDescription>
            Область спрашивается всегда, даже когда в фильтре выбрана одна: «залил всей компании вместо отдела» кликом
            не откатить. Папка навыка — это <code>SKILL.md</code> с именем и описанием во front-matter и текстовые
            файлы-приложения рядом; имя из front-matter решает, обновится существующий навык или заведётся новый. Целый
            набор удобнее архивом: он приедет весь или не приедет вовсе.
          </DialogDescription>
        </DialogHeader>
        <div className="grid grid-cols-[auto_1fr] items-center gap-x-4 gap-y-3">
          <label htmlFor={ids.area} className="text-small text-muted-foreground">
            Область
          </label>
          <Select id={ids.area} value={area} disabled={busy} onChange={({ target }) => setArea(target.value)}>
            {scopeOptions(groups)
              .filter(({ value }) => canWriteBox || value !== BOX_SCOPE_OPTION)
              .map(({ value, label }) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
          </Select>
          <label htmlFor={ids.folder} className="text-small text-muted-foreground">
            Папка
          </label>
          <Select id={ids.folder} value={folderId} disabled={busy} onChange={({ target }) => setFolderId(target.value)}>
            <option value="">В корне</option>
            {scopes.map((name) => (
              <optgroup key={name} label={name}>
                {folders
                  .filter(({ scope }) => scopeName(scope) === name)
                  .map((folder) => (
                    <option key={folder.id} value={folder.id}>
                      {folder.name}
                    </option>
                  ))}
              </optgroup>
            ))}
          </Select>
        </div>
        <DialogFooter>
          <Button off={busy} onClick={onCancel}>
            Отмена
          </Button>
          <Button
            look="outline"
            disabled={busy || !canSendArchive}
            title={
              canSendArchive ? 'Загрузить zip-архив с навыками' : 'Архивом пока грузится только общее для компании'
            }
            onClick={() => confirm('archive')}
          >
            Архивом
          </Button>
          <Button look="primary" off={busy} onClick={() => confirm('bundle')}>
            Выбрать папку навыка
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
