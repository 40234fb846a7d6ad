/*
 * Shows a file with its size, expiry and the buttons that fit its state: a trashed one can only be
 * restored, and only an attachment can be saved. Each button goes through run() of useFileWork,
 * whose state comes back as the running kind and a note beside the size. Deleting first opens the
 * dialog, which calls remove with the chosen mode.
 */
import FileText from 'lucide-react/icons/file-text';
import { memo, useState } from 'react';
import type { FileDeleteMode, LibraryFile } from '../../contract/files.ts';
import { shownName } from '../../shared/hidden-characters.ts';
import { Button } from '../kit/button.tsx';
import { expiryLabel, REPLACING, sizeLabel } from '../wording/library-wording.ts';
import { DeleteFileDialog } from './delete-file-dialog.tsx';
import { useFileWork } from './file-work.ts';

/** One file of the library, or of its trash. */
export const FileRow = memo(function FileRow({ file }: { readonly file: LibraryFile }) {
  const [asking, setAsking] = useState(false);
  const { running, note, noteElement, run } = useFileWork(file);
  // The running work is found by the file's id, so the buttons are also off when it was begun at
  // another place showing the same file. The note, in contrast, appears only where its work was
  // begun.
  const busy = running !== null;
  const name = shownName(file.name);
  const remove = async (mode: FileDeleteMode) => {
    // The dialog stays open and busy until this ends. A refusal comes back as a note and not as an
    // exception, so the dialog closes then too.
    await run({ kind: 'remove', mode });
    setAsking(false);
  };
  // The browser skips drawing rows out of view; the 4rem stand in for the height of a row not yet
  // drawn, which keeps the list's length roughly steady.
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-2.5 [contain-intrinsic-size:auto_4rem] [content-visibility:auto]">
      <FileText aria-hidden="true" size={18} className="shrink-0 text-muted-foreground" />
      <div className="min-w-48 flex-1">
        <p title={name} className="truncate">
          {name}
        </p>
        <p ref={noteElement} className="text-small text-muted-foreground">
          {[sizeLabel(file.sizeBytes), expiryLabel(file)].filter(Boolean).join(' · ')}
          <span role="status">{busy ? running === 'replace' && ` · ${REPLACING}` : note && ` · ${note}`}</span>
        </p>
      </div>
      <div className="-mr-2.5 flex flex-wrap">
        {file.trashedAtMs === null ? (
          <>
            {file.origin === 'attachment' && (
              <Button
                size="small"
                title="Сохранить в «Файлы» — файл не удалится сам"
                off={busy}
                onClick={() => run({ kind: 'save' })}
              >
                Сохранить
              </Button>
            )}
            <Button
              size="small"
              title="Заменить новой версией — дашборды на этом файле пересчитаются сами"
              off={busy}
              onClick={() => run({ kind: 'replace' })}
            >
              Заменить новой версией
            </Button>
            <Button size="small" off={busy} onClick={() => setAsking(true)}>
              Удалить
            </Button>
          </>
        ) : (
          <Button size="small" off={busy} onClick={() => run({ kind: 'restore' })}>
            Восстановить
          </Button>
        )}
      </div>
      {asking && <DeleteFileDialog file={file} busy={busy} onDelete={remove} onCancel={() => setAsking(false)} />}
    </li>
  );
});
