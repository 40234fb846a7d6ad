/*
 * Lets the person name a folder for an archive's skills and say whether skills of the same name
 * may be replaced. The two answers live here as state; progress and failure come from the parent
 * as `busy` and `notice`. Submitting the form hands both answers to `onConfirm`, and the dialog
 * stays until the parent stops rendering it, so a failed attempt can be repeated with what was
 * written. While `busy` is set, the fields are locked and neither closing nor submitting gets
 * through.
 */
import { useState } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import { Button } from '../../kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialog.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { Labeled } from '../../kit/settings/setting-fields.tsx';

interface ArchiveUploadDialogProps {
  readonly fileName: string;
  /** What the folder for its skills might be called. */
  readonly suggestion: string;
  readonly busy: boolean;
  /** Why the latest attempt failed. */
  readonly notice: string | null;
  readonly onCancel: () => void;
  readonly onConfirm: (folder: string, replace: boolean) => void;
}

/** Asks where the skills of an archive go. */
export function ArchiveUploadDialog(props: ArchiveUploadDialogProps) {
  const { fileName, suggestion, busy, notice, onCancel, onConfirm } = props;
  // `suggestion` is read on the first render alone: a later change of the prop doesn't overwrite
  // what the person has typed.
  const [folder, setFolder] = useState(suggestion);
  const [replace, setReplace] = useState(false);
  return (
    <Dialog open onOpenChange={() => !busy && onCancel()}>
      <DialogContent showCloseButton={false}>
        <form
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load a new page.
            event.preventDefault();
            // Enter in the field can submit the form too, so being busy is checked here as well as
            // on the button. A name of nothing but spaces arrives as an empty one.
            if (!busy) onConfirm(folder.trim(), replace);
          }}
        >
          <DialogHeader>
            <DialogTitle>Загрузить набор навыков</DialogTitle>
            <DialogDescription className="wrap-anywhere">
              Архив: {shownName(fileName)}. Навыки лягут в папку каталога — назовите её так, как её будут искать
              сотрудники. Если в архиве один навык, поле можно оставить пустым: он ляжет в корень.
            </DialogDescription>
          </DialogHeader>
          <Labeled label="Название папки" value={folder} readOnly={busy} onChange={setFolder} />
          <label className="flex items-start gap-2.5 text-small">
            <input
              type="checkbox"
              checked={replace}
              disabled={busy}
              onChange={({ target }) => setReplace(target.checked)}
              className="mt-0.5 size-4 shrink-0 accent-primary"
            />
            Заменить навыки с такими же именами. Без этого загрузка остановится и назовёт, что именно занято.
          </label>
          <AdminNotice message={busy ? null : notice} />
          <AdminProgress message={busy ? 'Загружаем…' : null} />
          <DialogFooter>
            <Button off={busy} onClick={onCancel}>
              Отмена
            </Button>
            <Button type="submit" look="primary" off={busy}>
              Загрузить
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
