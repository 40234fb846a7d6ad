/*
 * Asks before the agent touches a file, and spells out what a yes would do. The request gives two
 * independent things: whether the file lies outside the working folder, which sets the title, the
 * opening words and the button, and the deed, which sets the outcome. A yes holds for one time
 * only. `FilePlace` draws the path that was asked for and, if it differs, the path it leads to.
 */
import type { LucideIcon } from 'lucide-react';
import Eye from 'lucide-react/icons/eye';
import FilePen from 'lucide-react/icons/file-pen';
import FilePlus from 'lucide-react/icons/file-plus';
import FileQuestionMark from 'lucide-react/icons/file-question-mark';
import FolderSearch from 'lucide-react/icons/folder-search';
import Replace from 'lucide-react/icons/replace';
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark';
import { shownName } from '../../../shared/hidden-characters.ts';
import type { FileDeed } from '../../../shared/permission-labels.ts';
import { Button } from '../../kit/button.tsx';
import { baseName } from '../../turn/steps/wording/phrases.ts';
import { ExactText } from '../exact-text.tsx';
import { permissionAction } from '../permission-action.ts';
import { isFileChange, onlyLooks, type PermissionRequest } from '../permission-request.ts';
import { RequestDialog, type RequestDialogProps } from './request-dialog.tsx';

/** What a yes lets the agent do, and what comes of it. */
const DEEDS: Readonly<Record<FileDeed, readonly [icon: LucideIcon, deed: string, outcome: string]>> = {
  read: [Eye, 'прочитает файл', 'Сам файл не изменится.'],
  create: [FilePlus, 'создаст новый файл', 'Сейчас такого файла нет.'],
  change: [FilePen, 'изменит часть файла', 'Остальное в нём останется как есть.'],
  replace: [Replace, 'заменит файл целиком', 'Всё, что в нём есть сейчас, пропадёт.'],
  search: [
    FolderSearch,
    'просмотрит всю папку',
    'Он может увидеть всё, что лежит в ней и во вложенных папках, и текст файлов тоже, но ничего не изменит.',
  ],
};

/** Before the agent uses a file that isn't the chat's own. */
export function FileDialog({ request, path, busy, onReply, onStop }: RequestDialogProps & { readonly path: string }) {
  // A request that doesn't say where the file lies is worded as one inside the folder.
  const { deed, guards, resolvedPath, outside = false } = request;
  // Reading such a file starts nothing, so the warning is kept for requests that may do more than
  // look. Without `guards` there is no warning.
  const startsLater = guards?.has('started-later') && !onlyLooks(request);
  // With path and `resolvedPath` both "/srv/a.md" the place is drawn once. A link to another file
  // draws both, so that the person sees what a yes really reaches.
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
          Ассистент хочет <b className="font-semibold">{permissionAction(permissionOf(request))}</b>
        </p>
      )}
      <FilePlace label="О чём речь" path={path} />
      {resolvedPath !== null && resolvedPath !== path && (
        <>
          <p>На самом деле ведёт сюда:</p>
          <FilePlace label="Куда ведёт" path={resolvedPath} />
        </>
      )}
      <Outcome deed={deed} />
      {startsLater && (
        <p>Это не просто документ: другие программы сами находят такие файлы и выполняют команды из них.</p>
      )}
      {outside && (
        <p className="text-muted-foreground">Разрешение действует только на этот раз и не меняет рабочую папку чата.</p>
      )}
    </RequestDialog>
  );
}

/** The engine calls it writing, too, when a file is replaced, and asks about the place before it asks about the file. */
function permissionOf(request: PermissionRequest): string {
  // The deed counts for more than the kind: kind "write" with deed "replace" gives "edit", so
  // replacing isn't worded as creating. A request that only reads or searches keeps its own kind,
  // unless it counts as a file change.
  const { kind, deed } = request;
  // Has to come first, or a new file that also counts as a file change would be worded as an edit.
  if (deed === 'create') return 'write';
  return isFileChange(request) || deed === 'change' || deed === 'replace' ? 'edit' : kind;
}

function Outcome({ deed }: Pick<PermissionRequest, 'deed'>) {
  // Without a deed the list holds just the icon, so `words` and `outcome` are undefined and the
  // text below names the worst case, a changed file. `DEEDS` is a full record, so a new deed
  // doesn't compile until it has its words.
  const [Icon, words, outcome] = deed ? DEEDS[deed] : [FileQuestionMark];
  return (
    <div className="flex gap-2.5">
      <Icon aria-hidden="true" size={18} className="mt-px shrink-0 text-muted-foreground" />
      {words ? (
        <p>
          Если разрешить, ассистент <b className="font-semibold">{words}</b>. {outcome}
        </p>
      ) : (
        <p>
          Если разрешить, файл <b className="font-semibold">может быть изменён</b>: что именно сделает ассистент, узнать
          не удалось.
        </p>
      )}
    </div>
  );
}

/** The file's own name has a line to itself: however long the path is, it can't hide it. */
export function FilePlace({ label, path }: { readonly label: string; readonly path: string }) {
  // `wrap-anywhere` breaks a long name that has no spaces, and `shrink-0` keeps the block from
  // being squeezed when a flex column runs out of height.
  return (
    <div className="flex shrink-0 flex-col gap-1.5">
      <p className="font-semibold wrap-anywhere">{baseName(path)}</p>
      <ExactText aria-label={label} text={shownName(path)} />
    </div>
  );
}
