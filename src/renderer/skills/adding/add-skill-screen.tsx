/*
 * Lets a person gather skill files, choose an area and a folder for them, and send them. Picked
 * and dropped files go to the queue hook, whose pending groups, results and progress decide what
 * is shown and which buttons work. The chosen place is kept as two keys and looked up in the
 * current props at each render, so what is sent is an area and folder that are still listed.
 * Creating a folder and sending lock each other out, while files can be added at any time.
 */
import ArrowLeft from 'lucide-react/icons/arrow-left';
import X from 'lucide-react/icons/x';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { asJsonObject } from '../../../contract/json-object.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import { Button } from '../../kit/button.tsx';
import { FilePicker } from '../../kit/file-picker.tsx';
import { takeFreeFocus } from '../../kit/focus-return.ts';
import { OptionPicker } from '../../kit/option-picker.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { callAdmin, mayBeDone } from '../../organisation/call-admin.ts';
import { pickedFiles } from '../bundles/chosen-files.ts';
import { DropZone } from './drop-zone.tsx';
import { FolderChoice } from './folder-choice.tsx';
import { type SkillGroup, useSkillQueue } from './skill-queue.ts';
import {
  dropTarget,
  type Preselected,
  SCOPE_CONSEQUENCE,
  scopeBody,
  scopeChoices,
  scopeKeyOf,
  type WritableScope,
} from './writable-scope.ts';

/**
 * Shown when there is a single area to choose from, to explain why the picker offers no more.
 */
const NO_OTHER_SCOPES =
  'На другие области у вас нет прав: общие навыки заводит администратор, навыки отдела — его управляющий.';

/**
 * The noun follows the number: 1 gives 'Добавить 1 навык', 3 gives 'Добавить 3 навыка'. An empty
 * list leaves the bare verb.
 */
const addLabel = (count: number) =>
  count === 0 ? 'Добавить' : `Добавить ${count} ${pluralRu(count, ['навык', 'навыка', 'навыков'])}`;
const filesLabel = (count: number) => `${count} ${pluralRu(count, ['файл', 'файла', 'файлов'])}`;

interface AddSkillScreenProps {
  readonly writable: readonly WritableScope[];
  readonly folders: readonly SkillFolderRow[];
  /**
   * Read for the first render only; a later change does not move the person's choice.
   */
  readonly preselected: Preselected | null;
  readonly onDone: () => void;
  readonly onBack: () => void;
  /**
   * The owner has to put the folder into `folders`, because the screen looks the chosen one up
   * there.
   */
  readonly onFolderAdded: (folder: SkillFolderRow) => void;
  /**
   * Told when a folder may exist that the list does not show, so that the owner loads the list
   * again.
   */
  readonly onFoldersStale: () => void;
}

/** Where a person adds skills of their own making, several at once if they like. */
export function AddSkillScreen(props: AddSkillScreenProps) {
  const { writable, folders, preselected, onDone, onBack, onFolderAdded, onFoldersStale } = props;
  const choices = scopeChoices(writable);
  // A preselected area that is not among the choices is dropped together with its folder, and the
  // first choice is taken. This relies on scopeChoices returning at least one.
  const [place, setPlace] = useState<{ readonly scopeKey: string; readonly folderId: string | null }>(() =>
    preselected && choices.some((choice) => scopeKeyOf(choice) === preselected.scopeKey)
      ? preselected
      : { scopeKey: scopeKeyOf(choices[0]), folderId: null },
  );
  // Holds for a whole sending, not for a single skill.
  const [replace, setReplace] = useState(false);
  const [isCreating, setCreating] = useState(false);
  const { pending, results, progress, add, remove, send } = useSkillQueue(onDone);
  // What is on its way goes on without the screen.
  useUnsaved(pending.length > (progress?.all ?? 0));
  // Files from an input pass through pickedFiles first; the drop zone hands its files to `add`
  // directly.
  const pick = (files: readonly File[]) => add(pickedFiles(files));
  // A file input opens either files or a folder, not both, hence two hidden inputs with a button
  // for each.
  const filePicker = useRef<HTMLInputElement>(null);
  const folderPicker = useRef<HTMLInputElement>(null);
  const chooseFiles = useRef<HTMLButtonElement>(null);
  const screen = useRef<HTMLDivElement>(null);
  // Before the tab itself looks for a place.
  useLayoutEffect(() => takeFreeFocus(chooseFiles.current), []);
  // The selector matches the button for choosing files, which carries this attribute below.
  useKeptFocus(screen, '[data-adds-files]');
  const outcome = useRef<HTMLUListElement>(null);
  // In a small window it would come up below the edge.
  useEffect(() => {
    // 'nearest' does not scroll when the list is already in view. The list's bottom scroll margin
    // keeps it clear of the sticky footer.
    if (results.length > 0) outcome.current?.scrollIntoView({ block: 'nearest' });
  }, [results]);

  // When the chosen area is no longer among the choices, the first one takes its place. Code below
  // must use `scope` and `scopeKey`, not `place.scopeKey`, which may be out of date by then.
  const scope = choices.find((choice) => scopeKeyOf(choice) === place.scopeKey) ?? choices[0];
  const scopeKey = scopeKeyOf(scope);
  // Id and area must both match. A folder that has gone from the list gives null, and the skills
  // are then sent without one.
  const folder = folders.find(({ id, scopeKey: key }) => id === place.folderId && key === scopeKey) ?? null;
  // Locks the area, the replace box, the removal of groups and the footer's buttons, so the target
  // cannot change under a running request. The drop zone and the file pickers stay open on purpose
  // of the queue, which keeps late files for the next round.
  const busy = isCreating || progress !== null;
  // Groups are compared as objects, so a retry is recognised only while the queue keeps the same
  // object in its results and its pending list.
  const refused = new Set(results.map(({ group }) => group));
  // One new group is enough to end the retry wording: with 'b' refused the button offers to
  // repeat, and after adding another skill it says 'Добавить 2 навыка'.
  const isRetry = pending.length > 0 && pending.every((group) => refused.has(group));

  // Resolves to null when the folder was made and chosen, and otherwise to the text that tells why
  // not. The area is the one of the render that started the call; `busy` keeps the picker from
  // changing it meanwhile.
  const createFolder = async (name: string): Promise<string | null> => {
    setCreating(true);
    const result = await callAdmin('skillFolderCreate', { body: { name, scope: scopeBody(scope) } });
    setCreating(false);
    if (!result.ok) {
      // A failure can leave open whether the server made the folder, for which the list has to be
      // loaded again; a plain refusal changes nothing there.
      if (mayBeDone(result)) onFoldersStale();
      return result.message;
    }
    const made = asJsonObject(result.value);
    // The request succeeded, so a folder may well exist, but without a text for id and name it
    // cannot be chosen here. The person is sent to the reloaded list instead.
    if (typeof made.id !== 'string' || typeof made.name !== 'string') {
      onFoldersStale();
      return 'Сервер ответил непонятным. Список папок обновлён — выберите её в списке.';
    }
    // Goes together with setPlace: the id alone selects nothing until the folder is also in
    // `folders`, under this same scope key.
    onFolderAdded({ id: made.id, name: made.name, scopeKey });
    setPlace({ scopeKey, folderId: made.id });
    return null;
  };

  return (
    <div ref={screen} className="flex flex-1 flex-col gap-5">
      <header className="flex items-start gap-2">
        <Button size="icon" aria-label="Назад к навыкам" onClick={onBack} className="-ml-2">
          <ArrowLeft size={16} />
        </Button>
        <div>
          <h3 className="pt-1 font-semibold">Добавить навык</h3>
          <p className="text-small text-muted-foreground">
            Навык — это SKILL.md с названием и описанием в шапке. Можно добавить сразу несколько.
          </p>
        </div>
      </header>

      <DropZone invitation={dropTarget(scope)} onFiles={add} onClick={() => filePicker.current?.click()}>
        <p className="text-small text-muted-foreground">SKILL.md, папка навыка целиком или архив .zip</p>
        <p className="mt-2 flex items-center gap-2 text-small text-muted-foreground">
          {/* The press goes on to the zone, which opens the files. */}
          <Button ref={chooseFiles} data-adds-files="" size="small" look="outline">
            Выбрать файлы
          </Button>
          или
          <Button
            size="small"
            look="outline"
            onClick={(event) => {
              // The button lies inside the drop zone, whose own click handler would otherwise open
              // the file picker as well.
              event.stopPropagation();
              folderPicker.current?.click();
            }}
          >
            папку навыка
          </Button>
        </p>
      </DropZone>
      <FilePicker ref={filePicker} multiple accept=".md,.zip,.skill" onPick={pick} />
      <FilePicker ref={folderPicker} folder onPick={pick} />

      <div className="grid grid-cols-2 gap-5">
        <div className="flex min-w-0 flex-col gap-1.5">
          <p className="text-small font-medium text-muted-foreground">Куда положить</p>
          <OptionPicker
            label="Куда положить"
            options={choices.map((choice) => ({ value: scopeKeyOf(choice), label: choice.label }))}
            value={scopeKey}
            disabled={busy}
            onPick={(picked) => setPlace({ scopeKey: picked, folderId: null })}
          />
          <p className="text-caption text-muted-foreground">{SCOPE_CONSEQUENCE[scope.kind]}</p>
          {choices.length === 1 && <p className="text-caption text-muted-foreground">{NO_OTHER_SCOPES}</p>}
        </div>
        <FolderChoice
          key={scopeKey}
          scopeKey={scopeKey}
          folders={folders}
          folderId={place.folderId}
          busy={busy}
          onPick={(folderId) => setPlace({ scopeKey, folderId })}
          onCreate={createFolder}
        />
      </div>

      {pending.length > 0 && (
        <section aria-label="Готово к загрузке" className="flex flex-col gap-2">
          <h4 className="text-small font-medium text-muted-foreground">Готово к загрузке</h4>
          <ul className="flex flex-col rounded-card border border-border px-3 py-1">
            {pending.map((group) => (
              <PendingSkill key={group.id} group={group} busy={busy} onRemove={() => remove(group)} />
            ))}
          </ul>
          <label className="flex items-center gap-2 text-small">
            <input
              type="checkbox"
              checked={replace}
              disabled={busy}
              onChange={({ target }) => setReplace(target.checked)}
              className="size-4 accent-primary"
            />
            Заменить навыки с такими же именами
          </label>
        </section>
      )}

      {results.length > 0 && (
        <ul
          ref={outcome}
          aria-label="Что получилось"
          aria-live="polite"
          className="flex scroll-mb-20 flex-col gap-1 text-small"
        >
          {results.map(({ group, ok, message }) => (
            <li key={group.id} className={ok ? 'text-muted-foreground' : 'text-destructive'}>
              <span className="font-medium">{group.label}</span> — {message}
            </li>
          ))}
        </ul>
      )}

      <footer className="sticky -bottom-5 -mx-6 mt-auto -mb-5 flex items-center gap-3 border-t border-border bg-card px-6 py-3">
        <Button off={busy} onClick={onBack}>
          {results.length > 0 ? 'Готово' : 'Отмена'}
        </Button>
        <div className="min-w-0 flex-1">
          <AdminProgress message={progress && `Добавляем ${progress.sent + 1} из ${progress.all}…`} />
        </div>
        <Button look="primary" off={busy || pending.length === 0} onClick={() => send({ scope, folder, replace })}>
          {isRetry ? 'Повторить неудавшиеся' : addLabel(pending.length)}
        </Button>
      </footer>
    </div>
  );
}

interface PendingSkillProps {
  readonly group: SkillGroup;
  /**
   * True while a sending or the creation of a folder runs; the group cannot be taken out then.
   */
  readonly busy: boolean;
  readonly onRemove: () => void;
}

/**
 * The number of files appears from two on: a SKILL.md with one more file shows '2 файла' after the
 * label, a lone file or archive just its label.
 */
function PendingSkill({ group: { label, files }, busy, onRemove }: PendingSkillProps) {
  return (
    <li className="flex h-8 items-center gap-2 text-small">
      <span className="min-w-0 flex-1 truncate">
        {label}
        {files.length > 1 && <span className="text-muted-foreground"> · {filesLabel(files.length)}</span>}
      </span>
      <Button size="icon" off={busy} aria-label={`Убрать ${label} из списка`} onClick={onRemove} className="size-6">
        <X size={14} />
      </Button>
    </li>
  );
}
