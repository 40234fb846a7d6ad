/*
 * Leads from the dialog about area and folder to a system file picker and then to the upload. The
 * choice is stored before the picker opens, because the files arrive later, in a separate event. A
 * skill's folder is built and sent straight away, while an archive first opens a second dialog for
 * its folder name and replacement. Both uploads run through `changes.work`, whose owner also
 * supplies the busy state and the notice.
 */
import { useRef, useState } from 'react';
import { shownName } from '../../../shared/hidden-characters.ts';
import { FilePicker } from '../../kit/file-picker.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import type { OwnGroup } from '../../organisation/person.ts';
import { BOX_SCOPE_OPTION, scopeRefOf } from '../../organisation/record-scope.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';
import { sendArchive, sendBundle } from '../adding/send-skill.ts';
import { buildBundle } from '../bundles/build-bundle.ts';
import { type ChosenFile, folderNameFromArchive, holdsSeveralSkills, pickedFiles } from '../bundles/chosen-files.ts';
import { type AddChoice, AddSkillDialog } from './add-skill-dialog.tsx';
import { ArchiveUploadDialog } from './archive-upload-dialog.tsx';
import type { SkillAdministration } from './use-skill-administration.ts';

const LAST_AREA_KEY = 'orvanta.skills.lastArea';

/** The area that is offered first: the last one, as long as the person may still fill it. */
function addPrefill(last: string | null, managed: readonly string[], canWriteBox: boolean): string {
  // A remembered area counts only while the right to it lasts. With "sales" remembered but just
  // "press" managed, the result is "press", or the shared area for someone who may write there.
  if (last !== null && (last === BOX_SCOPE_OPTION ? canWriteBox : managed.includes(last))) return last;
  return (!canWriteBox && managed[0]) || BOX_SCOPE_OPTION;
}

interface AddSkillsProps {
  readonly administration: SkillAdministration;
  readonly ownGroups: readonly OwnGroup[];
  readonly canWriteBox: boolean;
  readonly isOpen: boolean;
  readonly onClose: () => void;
}

/** From the question where skills go to their upload: one skill from its folder, or a set as an archive. */
export function AddSkills({ administration, ownGroups, canWriteBox, isOpen, onClose }: AddSkillsProps) {
  const { changes, folders, departments } = administration;
  const folderPicker = useRef<HTMLInputElement>(null);
  const archivePicker = useRef<HTMLInputElement>(null);
  // Outlives the first dialog on purpose: `upload` and `uploadArchive` read the area from it after
  // that dialog has closed.
  const [choice, setChoice] = useState<AddChoice | null>(null);
  // While set, the archive dialog is open; null closes it.
  const [archive, setArchive] = useState<ChosenFile | null>(null);
  // Shows the progress line for a folder's upload; the archive dialog gets `changes.busy` instead.
  const [isSending, setSending] = useState(false);

  const choose = (chosen: AddChoice) => {
    setChoice(chosen);
    onClose();
    // Must stay in the same click, without an `await` before it, since browsers open a file picker
    // only on a user's action. Both pickers are rendered outside the dialog, so closing it does
    // not remove them.
    (chosen.kind === 'archive' ? archivePicker : folderPicker).current?.click();
  };

  const upload = async (files: readonly ChosenFile[]) => {
    if (!choice) return;
    // Stops before anything is built or sent; the choice remains as it was.
    if (holdsSeveralSkills(files)) {
      changes.tell('В этой папке несколько навыков — выберите папку одного из них или загрузите набор архивом');
      return;
    }
    const { area, folderId } = choice;
    const send = async () => {
      const bundle = await buildBundle(files);
      // The area is remembered once the files make a valid skill, whatever the server then
      // answers. A bundle that failed goes on to `sendBundle`, which turns it into a refusal
      // without a request.
      if (bundle.ok) writeStored(LAST_AREA_KEY, area);
      return sendBundle(bundle, { scope: scopeRefOf(area), ...(folderId !== null && { folderId }) });
    };
    setSending(true);
    // A folder is named by the first segment of a path: "letters/SKILL.md" gives "letters".
    await changes.work(send, { refused: `Не добавлено: ${shownName(files[0]?.path.split('/')[0] ?? '')}` });
    setSending(false);
  };

  const openArchive = ([file]: readonly ChosenFile[]) => {
    // The archive dialog shows `changes.notice`, so a message from an earlier attempt has to go
    // before it opens.
    changes.tell(null);
    setArchive(file ?? null);
  };
  const uploadArchive = (folder: string, replace: boolean) => {
    if (!choice || !archive) return;
    // The folder goes by the name confirmed in the dialog, not by `choice.folderId`, which merely
    // supplies the suggestion.
    void changes.work(() => sendArchive(archive, { area: choice.area, folder, replace }), {
      done: () => setArchive(null),
      refused: `Не добавлено: ${shownName(archive.name)}`,
    });
  };

  const managed = ownGroups.filter(({ manages }) => manages).map(({ id }) => id);
  // Undefined while there are no folders, no choice, or the root was chosen; the suggestion then
  // comes from the archive's own name.
  const chosenFolder = folders.value?.find(({ id }) => id === choice?.folderId);
  return (
    <>
      <FilePicker ref={folderPicker} folder onPick={(files) => upload(pickedFiles(files))} />
      <FilePicker
        ref={archivePicker}
        accept=".zip,application/zip"
        onPick={(files) => openArchive(pickedFiles(files))}
      />
      {isSending && (
        <div className="sticky bottom-0 z-10 animate-late rounded-control border border-border bg-card px-3 py-2 shadow-raised">
          <AdminProgress message="Добавляем навык…" />
        </div>
      )}
      {isOpen && (
        <AddSkillDialog
          groups={departments}
          folders={folders.value ?? []}
          scopeName={administration.scopeName}
          lastArea={addPrefill(readStored(LAST_AREA_KEY), managed, canWriteBox)}
          canWriteBox={canWriteBox}
          busy={changes.busy}
          onCancel={onClose}
          onConfirm={choose}
        />
      )}
      {archive && (
        <ArchiveUploadDialog
          fileName={archive.name}
          suggestion={chosenFolder?.name ?? folderNameFromArchive(archive.name)}
          busy={changes.busy}
          notice={changes.notice}
          onCancel={() => setArchive(null)}
          onConfirm={uploadArchive}
        />
      )}
    </>
  );
}
