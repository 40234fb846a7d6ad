import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { BLENDER_RUN_PYTHON } from '../../../contract/tool-names.ts';
import { engineConnectorTool } from '../../../shared/connector-call.ts';
import { Button } from '../../kit/button.tsx';
import { ExactText } from '../exact-text.tsx';
import { permissionAction } from '../permission-action.ts';
import { BlenderPythonDialog } from './blender-python-dialog.tsx';
import { ConnectorCallDialog } from './connector-call-dialog.tsx';
import { LocalUploadDialog } from './local-upload-dialog.tsx';
import { RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

interface PermissionDialogProps extends RequestDialogProps {
  /** The open chat's. */
  readonly directory: string;
  /** Allows a connector's tool from now on. */
  readonly onAlways: () => void;
}

/** Asks the person over the chat. Each request gets a dialog of its own: no press for one answers the next. */
export function PermissionDialog({ directory, onAlways, ...props }: PermissionDialogProps) {
  const { id, kind, localUpload } = props.request;
  if (localUpload) return <LocalUploadDialog key={id} {...props} upload={localUpload} />;
  if (kind === BLENDER_RUN_PYTHON) return <BlenderPythonDialog key={id} {...props} directory={directory} />;
  if (engineConnectorTool(kind)) return <ConnectorCallDialog key={id} {...props} onAlways={onAlways} />;
  return <GeneralDialog key={id} {...props} />;
}

function GeneralDialog({ request, busy, onReply, onStop }: RequestDialogProps) {
  const { kind, detail, path, resolvedPath, outside = false } = request;
  const folder = request.folder ?? 'рабочая папка';
  const subject = outside ? (path ?? detail) : detail;
  return (
    <RequestDialog
      icon={ShieldQuestionMark}
      title={outside ? 'Файл вне рабочей папки' : 'Разрешить действие?'}
      busy={busy}
      onStop={onStop}
      onRefuse={() => onReply('reject')}
      allow={
        <Button look="primary" off={busy} onClick={() => onReply('once')}>
          {outside ? 'Разрешить один раз' : 'Разрешить'}
        </Button>
      }
    >
      {outside ? (
        <p>Ассистенту нужен файл, к которому у этого чата нет доступа</p>
      ) : (
        <p>
          Ассистент хочет <b className="font-semibold">{permissionAction(kind) ?? 'выполнить действие'}</b>
        </p>
      )}
      {subject !== null && <ExactText aria-label="О чём речь" text={subject} />}
      {outside && resolvedPath !== null && resolvedPath !== subject && (
        <>
          <p>На самом деле ведёт сюда:</p>
          <ExactText aria-label="Куда ведёт" text={resolvedPath} />
        </>
      )}
      {outside ? (
        <p className="text-muted-foreground">Разрешение действует только на этот раз и не меняет рабочую папку чата.</p>
      ) : (
        <p title={folder} className="shrink-0 truncate text-muted-foreground">
          в папке {folder}
        </p>
      )}
    </RequestDialog>
  );
}
