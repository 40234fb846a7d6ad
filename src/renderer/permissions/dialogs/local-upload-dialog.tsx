import FileUp from 'lucide-react/icons/file-up';
import { Button } from '../../kit/button.tsx';
import { withVisibleHiddenCharacters } from '../../wording/hidden-characters.ts';
import { sizeLabel } from '../../wording/library-wording.ts';
import { ExactText } from '../exact-text.tsx';
import type { LocalUpload } from '../permission-request.ts';
import { RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

/** Before a file leaves the computer. */
export function LocalUploadDialog({
  upload: { name, sizeBytes, localPath },
  busy,
  onReply,
  onStop,
}: RequestDialogProps & { readonly upload: LocalUpload }) {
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
        Загрузить <b className="font-semibold">«{withVisibleHiddenCharacters(name)}»</b> ({sizeLabel(sizeBytes)}) на
        сервер, чтобы посчитать по нему?
      </p>
      <ExactText aria-label="Где лежит файл" text={localPath} />
      <p className="text-muted-foreground">
        Файл появится в «Файлах». Разрешение действует только на этот файл и только сейчас.
      </p>
    </RequestDialog>
  );
}
