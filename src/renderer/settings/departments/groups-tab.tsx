/*
 * Draws the departments tab: an entry that creates a department, a list whose rows can be opened,
 * renamed or deleted, and a question before a deletion. Departments and people are each read as a
 * list; the people only pass through to the members panel inside a row. Creating, renaming,
 * deleting and the panel's member changes share one `changes` object, so a single `busy` and a
 * single `notice` serve the tab and its panels. Which row is open, which is being renamed and
 * which is about to be deleted is kept here, and the rows only report what was asked of them.
 */
import { useRef, useState } from 'react';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { AdminEmpty, AdminList, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { NewEntry } from '../../kit/settings/new-entry.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { type GroupRecord, readGroups, readPeople } from '../../organisation/catalogue-records.ts';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { useNewRecord } from '../use-new-record.ts';
import { GroupRow } from './group-row.tsx';
import { MembersPanel } from './members-panel.tsx';

const EMPTY_DRAFT = { name: '' };

interface GroupsTabProps {
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

/** The organisation's departments, with the people of each. */
export function GroupsTab({ selfId }: GroupsTabProps) {
  const groups = useAdminList('groupsList', readGroups);
  const people = useAdminList('usersList', readPeople);
  const changes = useAdminChanges(groups.reread);
  const { busy, notice, run } = changes;
  const { texts, write, end } = useNewRecord({ form: 'department', selfId, empty: EMPTY_DRAFT });
  // One id rather than a flag in each row, so at most one department is open: opening another
  // replaces it.
  const [openId, setOpenId] = useState<string | null>(null);
  // Apart from `openId`, so renaming a row neither opens nor closes one.
  const [renamedId, setRenamedId] = useState<string | null>(null);
  // The whole record, since the dialog needs its name and number of members. It stays as it was
  // when the deletion was asked for, even if the list is read again meanwhile.
  const [leaving, setLeaving] = useState<GroupRecord | null>(null);
  const tab = useRef<HTMLDivElement>(null);
  useKeptFocus(tab, 'input', 'li');

  // The question goes away before the request is sent. The callback compares with the id that is
  // open by then: if B was opened while A was being deleted, B stays open.
  const remove = ({ id }: GroupRecord) => {
    setLeaving(null);
    void run('groupDelete', { params: { id } }, () => setOpenId((open) => (open === id ? null : open)));
  };
  // Null means not read, which differs from empty: with null the title has no count, with an empty
  // list it ends in 0 and the invitation to add the first one appears.
  const list = groups.value;

  return (
    <div ref={tab} className="flex flex-col gap-6">
      <AdminSection title={list ? `Отделы · ${list.length}` : 'Отделы'}>
        <NewEntry
          label="Название нового отдела"
          name={texts.name}
          busy={busy}
          onWrite={(name) => write({ name })}
          onCreate={() => void run('groupCreate', { body: { name: texts.name.trim() } }, end)}
        />
        {!list && groups.failure === null && <AdminEmpty>Загружаем…</AdminEmpty>}
        {list?.length === 0 && <AdminEmpty>Отделов пока нет. Заведите первый — например, «Маркетинг».</AdminEmpty>}
        <AdminList>
          {list?.map((group) => (
            <GroupRow
              key={group.id}
              group={group}
              busy={busy}
              isOpen={group.id === openId}
              onOpen={(open) => setOpenId(open ? group.id : null)}
              isRenamed={group.id === renamedId}
              onRename={(renamed) => setRenamedId(renamed ? group.id : null)}
              onNewName={(newName) =>
                void run('groupUpdate', { params: { id: group.id }, body: { name: newName } }, () => setRenamedId(null))
              }
              onDelete={() => setLeaving(group)}
            >
              <MembersPanel groupId={group.id} people={people} changes={changes} />
            </GroupRow>
          ))}
        </AdminList>
      </AdminSection>
      <AdminNotice message={notice ?? groups.failure ?? people.failure} />
      {leaving && (
        <ConfirmDialog
          title={`Удалить отдел «${leaving.name}»?`}
          body={
            leaving.members === 0
              ? 'В отделе никого нет — пропадёт только он.'
              : `В отделе ${leaving.members} человек. Сами люди останутся, пропадёт членство.`
          }
          confirmLabel="Удалить"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => remove(leaving)}
          onCancel={() => setLeaving(null)}
        />
      )}
    </div>
  );
}
