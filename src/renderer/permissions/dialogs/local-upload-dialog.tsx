/*
 * Asks whether one local file may be sent to the server, telling its name, its size and where it
 * lies. The words fill the common `RequestDialog` frame, and both answers leave through `onReply`,
 * while stopping the turn goes straight to `onStop`. While `busy` is set, the allowing button is
 * off, as are the frame's own.
 */
import FileUp from 'lucide-react/icons/file-up';
import { shownName } from '../../../shared/hidden-characters.ts';
import { Button } from '../../kit/button.tsx';
import { sizeLabel } from '../../wording/library-wording.ts';
import type { LocalUpload } from '../permission-request.ts';
import { FilePlace } from './file-dialog.tsx';
import { RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

/** Before a file leaves the computer. */
export function LocalUploadDialog({
  upload: { name, sizeBytes, localPath },
  busy,
  onReply,
  onStop,
}: RequestDialogProps & { readonly upload: LocalUpload }) {
  // Only 'once' and 'reject' can be answered, so no press here allows a later upload. A size of
  // 1536 bytes reads as «1,5 КБ».
  return (
    <RequestDialog
      icon={FileUp}
      title="Загрузить файл на сервер?"
      label="Загрузить файл на сервер"
      busy={busy}
      onStop={onStop}
      refuseLabel="Нет"
      onRefuse={() => onReply('reject')}
      allow={
        <Button look="primary" off={busy} onClick={() => onReply('once')}>
          Загрузить один раз
        </Button>
      }
    >
      <p className="wrap-anywhere">
        Загрузить <b className="font-semibold">«{shownName(name)}»</b> ({sizeLabel(sizeBytes)}) на сервер, чтобы
        посчитать по нему?
      </p>
      <FilePlace label="Где лежит файл" path={localPath} />
      <p className="text-muted-foreground">
        Файл появится в «Файлах». Разрешение действует только на этот файл и только сейчас.
      </p>
    </RequestDialog>
  );
}
