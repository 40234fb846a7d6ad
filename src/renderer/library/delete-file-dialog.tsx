/*
 * Asks whether to delete a file, and whether what was computed from it goes too. The usage is read
 * anew when the dialog opens, and both deleting buttons stay disabled until that reading has
 * ended. If it fails, usage is null and only the deletion of the file alone is offered.
 */
import { useRef } from 'react';
import type { FileDeleteMode, LibraryFile } from '../../contract/files.ts';
import { Button } from '../kit/button.tsx';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../kit/dialog.tsx';
import { deleteQuestion } from '../wording/library-wording.ts';
import { useFileUsage } from './library-queries.ts';

interface DeleteFileDialogProps {
  readonly file: LibraryFile;
  /**
   * While true, neither Escape nor a press outside calls onCancel.
   */
  readonly busy: boolean;
  readonly onDelete: (mode: FileDeleteMode) => void;
  readonly onCancel: () => void;
}

/** Says where a file is used before it goes. */
export function DeleteFileDialog({ file, busy, onDelete, onCancel }: DeleteFileDialogProps) {
  // Turns true when a reading begun since the dialog appeared has ended, be it with data or an
  // error; cached data alone leaves it false.
  const { data, isError, isFetchedAfterMount: asked } = useFileUsage(file.fileId);
  // What was read earlier may be out of date.
  const usage = asked && !isError && data ? data : null;
  const cancel = useRef<HTMLButtonElement>(null);
  return (
    <Dialog open onOpenChange={() => !busy && onCancel()}>
      <DialogContent
        showCloseButton={false}
        className="max-w-132"
        onOpenAutoFocus={(event) => {
          // Keeps the dialog from choosing the first focus itself; it goes to the cancelling
          // button, so an Enter pressed too early deletes nothing.
          event.preventDefault();
          cancel.current?.focus();
        }}
      >
        <DialogHeader>
          <DialogTitle>Удалить файл?</DialogTitle>
          <DialogDescription className="max-h-[50dvh] min-h-20 overflow-y-auto break-words">
            {asked ? deleteQuestion(file, usage) : 'Проверяем, где используется файл…'}
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button ref={cancel} off={busy} onClick={onCancel}>
            Отмена
          </Button>
          {/* What nobody can name isn't destroyed. */}
          {(!asked || usage) && (
            <Button
              look="outline"
              disabled={!asked}
              off={busy}
              onClick={() => onDelete('derived')}
              className="text-destructive"
            >
              Файл и всё посчитанное
            </Button>
          )}
          <Button look="primary" disabled={!asked} off={busy} onClick={() => onDelete('file')}>
            Только файл
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
