/*
 * Lists the catalogue's folders and lets them be created, renamed, moved and deleted. Creating and
 * renaming are sent straight away. Moving and deleting take three steps: the server is asked what
 * the folder holds, the answer is put into a question, and the change is sent once that is
 * confirmed. The rows share one `run` and one `busy` from `administration`, so while one request
 * is under way the buttons of all rows are off. Which folder is being renamed is kept by the
 * section, not by its rows.
 */
import { useState } from 'react';
import { asJsonObject } from '../../../contract/json-object.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import { OptionPicker } from '../../kit/option-picker.tsx';
import { AdminAction, AdminEmpty, AdminList, AdminRow, AdminSection } from '../../kit/settings/admin-list.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { NewEntry } from '../../kit/settings/new-entry.tsx';
import { NewName } from '../../kit/settings/new-name.tsx';
import type { FolderRecord } from '../../organisation/catalogue-records.ts';
import { grantsWarning } from '../../organisation/grants.ts';
import { scopeOptionOf, scopeRefOf } from '../../organisation/record-scope.ts';
import type { SkillAdministration } from './use-skill-administration.ts';

const skillWord = (count: number) => pluralRu(count, ['навык', 'навыка', 'навыков']);

/** The folders that the catalogue's skills are sorted into. */
export function SkillFoldersSection({ administration }: { readonly administration: SkillAdministration }) {
  const { folders, changes } = administration;
  const { busy, run } = changes;
  const [name, setName] = useState('');
  // One id for the whole section: starting to rename a second folder closes the field of the
  // first.
  const [renamed, setRenamed] = useState<string | null>(null);
  useUnsaved(name.trim() !== '');
  // The field is reset in the callback, which a refused request doesn't reach. The name then stays
  // to be corrected and sent again.
  const create = () => void run('skillFolderCreate', { body: { name: name.trim() } }, () => setName(''));

  // Null means that the list hasn't been read, which is told apart from an empty one: the section
  // then shows the failure or that it is loading, not that there are no folders.
  const list = folders.value;
  return (
    <AdminSection title={list ? `Папки · ${list.length}` : 'Папки'}>
      <NewEntry label="Название новой папки" name={name} busy={busy} onWrite={setName} onCreate={create} />
      {list === null || list.length === 0 ? (
        <AdminEmpty>{list ? 'Папок пока нет — навыки лежат в корне' : (folders.failure ?? 'Загружаем…')}</AdminEmpty>
      ) : (
        <AdminList>
          {list.map((folder) => (
            <FolderRow
              key={folder.id}
              folder={folder}
              administration={administration}
              isRenamed={folder.id === renamed}
              onRename={(isRenamed) => setRenamed(isRenamed ? folder.id : null)}
            />
          ))}
        </AdminList>
      )}
    </AdminSection>
  );
}

interface FolderRowProps {
  readonly folder: FolderRecord;
  readonly administration: SkillAdministration;
  readonly isRenamed: boolean;
  readonly onRename: (isRenamed: boolean) => void;
}

function FolderRow({ folder, administration, isRenamed, onRename }: FolderRowProps) {
  const { id, name, scope } = folder;
  const { skills, changes, ask, scopeName, optionsFor } = administration;
  const { busy, run } = changes;
  const isPersonal = scope.kind === 'personal';
  const params = { id };
  // Taken from the listed skills and shown in the subtitle alone; the questions use the server's
  // count. Without a list it is 0, and the subtitle leaves it out.
  const count = skills.value?.filter(({ folderId }) => folderId === id).length ?? 0;

  /** Others may have filled it since it was listed. Nothing else begins meanwhile: a late question would stand in its way. */
  const askAbout = (question: (held: { skills: number; grants: number }) => Parameters<typeof ask>[0]) =>
    run('skillFolderMoveRadius', { params }, ({ value }) => {
      // The reply has no known type yet, so each field is checked before it gets into a text.
      const held = asJsonObject(value);
      ask(question({ skills: countIn(held.skills), grants: countIn(held.grants) }));
    });
  // The scope's label is taken as the picker stands now, before the server is asked; the counts
  // are filled in when its answer comes.
  const askMove = (option: string) => {
    const to = optionsFor(folder).find(({ value }) => value === option)?.label;
    return askAbout((held) => ({
      title: `Перенести папку «${name}»?`,
      body: `${cargo(held.skills)}: ${scopeName(scope)} → ${to}.${grantsWarning(held.grants)}`,
      confirmLabel: 'Перенести',
      step: () => run('skillFolderMove', { params, body: { scope: scopeRefOf(option) } }),
    }));
  };
  // The count decides the text, the button and the request together. With 5 skills the button says
  // «Удалить с навыками (5)» and the step deletes them too; with 0 the folder alone goes.
  const askDelete = () =>
    askAbout((held) => ({
      title: `Удалить папку «${name}»?`,
      body:
        held.skills === 0
          ? 'Папка пустая — пропадёт только она.'
          : `В папке ${held.skills} ${skillWord(held.skills)}. Их можно удалить вместе с ней — или сначала разложить по другим папкам.`,
      confirmLabel: held.skills === 0 ? 'Удалить' : `Удалить с навыками (${held.skills})`,
      destructive: true,
      // The operation follows the number that the person has read, not one counted again at the
      // time of the click.
      step: () => run(held.skills === 0 ? 'skillFolderDelete' : 'skillFolderDeleteWithSkills', { params }),
    }));

  return (
    <AdminRow
      staying='[aria-label^="Переименовать"]'
      title={
        isRenamed ? (
          <NewName
            label={`Название папки «${name}»`}
            name={name}
            busy={busy}
            onSave={(written) => run('skillFolderUpdate', { params, body: { name: written } }, () => onRename(false))}
            onClose={() => onRename(false)}
          />
        ) : (
          name
        )
      }
      subtitle={!isRenamed && [scopeName(scope), skills.value && `навыков: ${count}`].filter(Boolean).join(' · ')}
      actions={
        !isRenamed && (
          <>
            <OptionPicker
              quiet
              label={`Чья папка ${name}`}
              options={optionsFor(folder)}
              value={scopeOptionOf(scope)}
              disabled={busy || isPersonal}
              {...(isPersonal && { title: 'Личную папку переносит её владелец' })}
              onPick={askMove}
              className="w-44"
            />
            <AdminAction label="Переименовать" about={name} disabled={busy} onClick={() => onRename(true)} />
            <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={askDelete} />
          </>
        )
      }
    />
  );
}

/**
 * Anything that isn't a number counts as 0, and the question then speaks of an empty folder or of
 * no grants.
 */
const countIn = (value: unknown) => (typeof value === 'number' ? value : 0);

/**
 * Starts the sentence that `askMove` completes with the old and the new scope, hence no full stop.
 */
const cargo = (skills: number) =>
  skills === 0 ? 'Папка пустая — переедет только она' : `Папка и ${skills} ${skillWord(skills)} в ней переедут`;
