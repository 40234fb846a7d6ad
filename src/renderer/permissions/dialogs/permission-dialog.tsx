/*
 * Chooses the dialog that fits a permission request and draws the general one for requests that no
 * other dialog takes. The choice runs from the most specific to the least: an upload, a Blender
 * script, a connector's tool, a file, then the rest. Whichever is chosen gets the same request and
 * callbacks, and answers through them.
 */
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { BLENDER_RUN_PYTHON, SPREADSHEET_OVERWRITE_PERMISSION } from '../../../contract/tool-names.ts';
import { engineConnectorTool } from '../../../shared/connector-call.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { Button } from '../../kit/button.tsx';
import { ExactText } from '../exact-text.tsx';
import { permissionAction } from '../permission-action.ts';
import { isAboutPath, REPEATED_CALL_PERMISSION } from '../permission-request.ts';
import { BlenderPythonDialog } from './blender-python-dialog.tsx';
import { ConnectorCallDialog } from './connector-call-dialog.tsx';
import { FileDialog } from './file-dialog.tsx';
import { LocalUploadDialog } from './local-upload-dialog.tsx';
import { RepeatedCall } from './repeated-call.tsx';
import { RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

/**
 * Both are taken out of the props before these are passed on: `directory` reaches only the script
 * dialog and `onAlways` only the connector's.
 */
interface PermissionDialogProps extends RequestDialogProps {
  /** The open chat's. */
  readonly directory: string;
  /** Allows a connector's tool from now on. */
  readonly onAlways: () => void;
}

/** Asks the person over the chat. Each request gets a dialog of its own: no press for one answers the next. */
export function PermissionDialog({ directory, onAlways, ...props }: PermissionDialogProps) {
  // With `id` as its key, React builds a new dialog for the next request even when its kind is the
  // same, so focus and state don't carry over.
  const { id, kind, localUpload, path } = props.request;
  // An upload is known by its data, not by its kind, so a request without `localUpload` goes on to
  // the checks below.
  if (localUpload) return <LocalUploadDialog key={id} {...props} upload={localUpload} />;
  if (kind === BLENDER_RUN_PYTHON) return <BlenderPythonDialog key={id} {...props} directory={directory} />;
  if (engineConnectorTool(kind)) return <ConnectorCallDialog key={id} {...props} onAlways={onAlways} />;
  // The comparison with null also narrows `path` to the string that `FileDialog` is given.
  if (path !== null && isAboutPath(props.request)) return <FileDialog key={id} {...props} path={path} />;
  return <GeneralDialog key={id} {...props} />;
}

function GeneralDialog({ request, busy, onReply, onStop }: RequestDialogProps) {
  const { kind, detail } = request;
  // The line in the dialog is cut when it is too long, so the same text is its `title` as well.
  const folder = shownName(request.folder ?? 'рабочая папка');
  return (
    <RequestDialog
      icon={ShieldQuestionMark}
      title="Разрешить действие?"
      busy={busy}
      onStop={onStop}
      onRefuse={() => onReply('reject')}
      allow={
        <Button look="primary" off={busy} onClick={() => onReply('once')}>
          Разрешить
        </Button>
      }
    >
      <p>
        Ассистент хочет <b className="font-semibold">{permissionAction(kind) ?? 'выполнить действие'}</b>
      </p>
      {kind === REPEATED_CALL_PERMISSION ? (
        <RepeatedCall request={request} />
      ) : (
        <>
          {detail !== null && <ExactText aria-label="О чём речь" text={detail} />}
          {/* The open workbook lies wherever the person keeps it. */}
          {kind !== SPREADSHEET_OVERWRITE_PERMISSION && (
            <p title={folder} className="shrink-0 truncate text-muted-foreground">
              в папке {folder}
            </p>
          )}
        </>
      )}
    </RequestDialog>
  );
}
