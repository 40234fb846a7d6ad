/*
 * Draws the skills tab from two sources: the server's lists, read through the query cache, and the
 * observable screen that holds what the person is doing. Shelf and screen are made over that same
 * cache, so a switch written to the shelf redraws the rows that `useQuery` gives. The page of an
 * opened skill comes first, then the screen for adding, and otherwise the list. Presses go back as
 * calls of the screen's methods, and the question about a deletion is drawn beside whichever view
 * is open.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import type { SkillFolderRow, SkillRow } from '../../../shared/skill-row.ts';
import { AddButton } from '../../kit/add-button.tsx';
import { Button } from '../../kit/button.tsx';
import { ChoiceGroup } from '../../kit/choice-group.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { SearchField } from '../../kit/search-field.tsx';
import { AdminEmpty } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { canManageCatalog, type Role } from '../../organisation/catalogue-records.ts';
import type { OwnGroup } from '../../organisation/person.ts';
import { useSelected } from '../../state/observable.ts';
import { AddSkillScreen } from '../adding/add-skill-screen.tsx';
import { scopeChoices, scopeKeyOf, type WritableScope } from '../adding/writable-scope.ts';
import { SkillPage } from '../page/skill-page.tsx';
import { SkillsUpdatingNote } from '../skills-updating-note.tsx';
import { dropStateNotice, useKeptStateNotices } from '../state-notices.ts';
import { jumpPlans } from './jump-plans.ts';
import { emptyReason, FILTERS, screenView } from './screen-view.ts';
import { SkillGroups } from './skill-groups.tsx';
import { createSkillShelf, foldersQuery, shelfQuery } from './skill-shelf.ts';
import { createSkillsScreen, type SkillsScreen } from './skills-screen.ts';

interface SkillsTabProps {
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
}

/**
 * One array for good. A new `[]` at each drawing would make the memos that depend on the rows run
 * again every time.
 */
const NO_SKILLS: readonly SkillRow[] = [];
const NO_FOLDERS: readonly SkillFolderRow[] = [];

/** Every skill that the person can use, to be switched on and off, read, copied, deleted and added. */
export function SkillsTab({ role, ownGroups }: SkillsTabProps) {
  const cache = useQueryClient();
  // Made in `useState` so that shelf and screen stay the same objects for as long as the tab is
  // mounted; a new screen would lose the search, the open page and the highlights.
  const [shelf] = useState(() => createSkillShelf(cache));
  const [screen] = useState(() => createSkillsScreen(shelf));
  // The effect gives back what `show` returned, so leaving the tab marks the screen as unseen and
  // later failures are told by a toast.
  useEffect(() => screen.show(), [screen]);
  // Once there is data, `isError` tells that the latest reading failed. Without data each new try
  // puts the query back to pending, so the count of errors is used instead: it stays above 0 and
  // keeps the message from giving way to the loading text every time.
  const { data, isError, errorUpdateCount } = useQuery(shelfQuery);
  const rows = data ?? NO_SKILLS;
  const { data: folders = NO_FOLDERS } = useQuery(foldersQuery);
  const { query, filter, opened, adding, notice, busy } = useSelected(screen, (state) => state);
  // Depends on the search and the filter too, because a plan says whether they have to be cleared
  // for its target to be seen.
  const plans = useMemo(() => jumpPlans(rows, { query, filter }), [rows, query, filter]);
  const writable = useMemo(() => writableScopes(role, ownGroups), [role, ownGroups]);
  const root = useRef<HTMLDivElement>(null);
  // When the focused element disappears, as the row of a deleted skill does, the focus goes to the
  // search field of the list or to the back button of a page.
  useKeptFocus(root, 'input[type="search"], [aria-label^="Назад"]');

  // Looked up in the current rows at each drawing, so the page follows switches and rereads. If
  // the skill has left the list, nothing is found and the tab falls back to its other views, even
  // though `opened` still holds the id.
  const openedRow = rows.find(({ id }) => id === opened);
  const plan = openedRow && plans.get(openedRow.id);
  return (
    <div ref={root} className={mergeClasses('relative flex flex-col gap-4', openedRow ? 'h-full' : 'min-h-full')}>
      {/* Comes and goes with each press of a switch, and must not move the switches. */}
      <div className="absolute -top-4.5 right-0 flex gap-3">
        {busy && (
          <p role="status" className="animate-late text-caption text-muted-foreground">
            Сохраняем…
          </p>
        )}
        <SkillsUpdatingNote />
      </div>
      <KeptNotices />
      <AdminNotice message={notice} />
      {openedRow ? (
        <SkillPage
          key={openedRow.id}
          row={openedRow}
          busy={busy}
          onBack={screen.leavePage}
          onToggle={() => screen.toggle(openedRow)}
          onCopy={() => void screen.copy(openedRow)}
          onDelete={() => screen.askToDelete(openedRow)}
          onJump={plan && (() => screen.jump(plan))}
        />
      ) : adding ? (
        <AddSkillScreen
          writable={writable}
          folders={folders}
          preselected={adding.preselected}
          onDone={() => {
            // Adding may have changed both lists, and `changed` has only the skills read again, so
            // the folders are asked for separately.
            screen.changed();
            void shelf.rereadFolders();
          }}
          onBack={screen.leaveAdding}
          onFolderAdded={shelf.addFolder}
          onFoldersStale={() => void shelf.rereadFolders()}
        />
      ) : (
        <SkillList
          rows={data ?? null}
          // Each further try begins as if it were the first one.
          isUnavailable={data ? isError : errorUpdateCount > 0}
          {...{ plans, folders, writable, screen }}
        />
      )}
      <DeletionQuestion screen={screen} />
    </div>
  );
}

/** Where the person may put skills besides their own shelf. */
function writableScopes(role: Role | null, ownGroups: readonly OwnGroup[]): readonly WritableScope[] {
  // Groups come first and the whole company last. Of two groups of which the person manages one, a
  // role that can manage the catalogue gets that group and the company; a person with neither gets
  // an empty list.
  const managed = ownGroups.filter(({ manages }) => manages);
  return [
    ...managed.map(({ id, name }) => ({ kind: 'group', groupId: id, label: `Отделу «${name}»` }) as const),
    ...(canManageCatalog(role) ? [{ kind: 'box', label: 'Всей компании' } as const] : []),
  ];
}

/** What has changed in the person's skills without them, until they have read it. */
function KeptNotices() {
  // The button passes the notice itself and not its index, so it doesn't matter if others came or
  // went since the drawing.
  return useKeptStateNotices().map((notice, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: the same may be told twice
      key={index}
      role="status"
      className="flex items-center gap-4 rounded-card border border-border bg-muted/50 py-2.5 pr-2.5 pl-4 text-small"
    >
      <div className="min-w-0 flex-1">
        <p className="font-medium">{notice.title}</p>
        <p className="text-muted-foreground">{notice.body}</p>
      </div>
      <Button size="small" look="outline" onClick={() => dropStateNotice(notice)}>
        Понятно
      </Button>
    </div>
  ));
}

interface SkillListProps {
  /** Null until they were read once. */
  readonly rows: readonly SkillRow[] | null;
  /**
   * With rows it only adds a remark to the line of counts, and the earlier list stays usable.
   * Without rows its message takes the place of the loading text.
   */
  readonly isUnavailable: boolean;
  readonly plans: ReturnType<typeof jumpPlans>;
  /**
   * All folders that were read, including those that the person can't put skills into;
   * `foldersWithin` picks out the others.
   */
  readonly folders: readonly SkillFolderRow[];
  readonly writable: readonly WritableScope[];
  readonly screen: SkillsScreen;
}

const SEARCH = 'Поиск по названию и описанию';

/**
 * At most one message is drawn in place of the groups: unavailable or loading while `rows` is
 * null, no skills yet for an empty list, and nothing found when there are rows but the search and
 * the filter leave no group. The last one offers to show all only if there are matches elsewhere
 * and the filter isn't 'all' already.
 */
function SkillList({ rows, isUnavailable, plans, folders, writable, screen }: SkillListProps) {
  const { query, filter, busy } = useSelected(screen, (state) => state);
  // The search and the filter work on the rows at hand and ask nothing of the server, so they go
  // on working while it is away.
  const view = useMemo(() => screenView(rows ?? NO_SKILLS, query, filter), [rows, query, filter]);
  const writableFolders = useMemo(() => foldersWithin(folders, writable), [folders, writable]);
  return (
    <>
      <div className="flex flex-col gap-2">
        <div className="flex flex-wrap items-center gap-2">
          <div className="flex min-w-72 flex-1">
            <SearchField
              label={SEARCH}
              placeholder={SEARCH}
              value={query}
              onChange={(text) => screen.search({ query: text })}
            />
          </div>
          <ChoiceGroup
            label="Какие навыки показать"
            choices={FILTERS}
            value={filter}
            onChange={(next) => screen.search({ filter: next })}
          />
          <AddButton label="Добавить навык" size="normal" off={busy} onClick={() => screen.add()} />
        </div>
        <p className="px-2 text-small text-muted-foreground tabular-nums">
          Работает {view.counts.enabled} из {view.counts.total}
          {isUnavailable && rows && ` · ${EARLIER_LIST}`}
        </p>
      </div>
      {isUnavailable && !rows && <AdminEmpty>{UNAVAILABLE}</AdminEmpty>}
      {rows === null && !isUnavailable && <AdminEmpty className="animate-late">Загрузка…</AdminEmpty>}
      {rows?.length === 0 && (
        <Nothing title="Навыков пока нет" reason="Загрузите свой или попросите администратора открыть доступ к общим.">
          <AddButton label="Добавить навык" size="normal" onClick={() => screen.add()} />
        </Nothing>
      )}
      {rows && rows.length > 0 && view.groups.length === 0 && (
        <Nothing title="Ничего не нашлось" reason={emptyReason(query, filter, view.elsewhere)}>
          {view.elsewhere > 0 && filter !== 'all' && (
            <Button look="outline" onClick={() => screen.search({ filter: 'all' })}>
              Показать все
            </Button>
          )}
        </Nothing>
      )}
      {/* What was scrolled to in the search before needn't be drawn for this one. */}
      <SkillGroups key={query} groups={view.groups} plans={plans} writableFolders={writableFolders} screen={screen} />
    </>
  );
}

/**
 * Stands below its use, which works because `SkillList` reads it only when drawn, after the whole
 * module has run.
 */
const EARLIER_LIST = 'Сервер недоступен. Показан прежний список навыков.';
const UNAVAILABLE =
  'Сервер недоступен. Локальные чаты продолжают работать; список навыков появится, когда соединение восстановится.';

interface NothingProps {
  readonly title: string;
  readonly reason: string;
  /**
   * May be false, as when a search has no matches elsewhere; then only the title and the reason
   * are drawn.
   */
  readonly children: ReactNode;
}

function Nothing({ title, reason, children }: NothingProps) {
  return (
    <div className="flex flex-col items-center gap-4 py-8 text-center text-balance">
      <div>
        <h3 className="font-medium">{title}</h3>
        <p className="text-muted-foreground">{reason}</p>
      </div>
      {children}
    </div>
  );
}

/** Those that the person may put skills into, by their ids. */
function foldersWithin(folders: readonly SkillFolderRow[], writable: readonly WritableScope[]) {
  // Scopes are compared by their keys, because a folder carries only the key of its scope and not
  // the scope itself.
  const keys = scopeChoices(writable).map(scopeKeyOf);
  // `flatMap` takes off one level of array, so the pair is wrapped twice to reach the `Map` whole,
  // and an empty array drops the folder. If 'box' is among the keys, a folder with that `scopeKey`
  // is kept under its id.
  return new Map(folders.flatMap((folder) => (keys.includes(folder.scopeKey ?? '') ? [[folder.id, folder]] : [])));
}

/**
 * Shown for as long as `deleting` holds a row. Either answer clears it at once, before a deletion
 * sets `busy`, so `busy` can only come from work that was begun earlier.
 */
function DeletionQuestion({ screen }: Pick<SkillListProps, 'screen'>) {
  const { deleting, busy } = useSelected(screen, (state) => state);
  if (!deleting) return null;
  // An own skill marked 'shadows' hides a shared one of the same name, which comes back into use
  // after the deletion, so the person is told so.
  const { name, mark } = deleting;
  return (
    <ConfirmDialog
      title={`Удалить «${name}»?`}
      body={mark === 'shadows' ? 'Навык пропадёт у вас, а вместо него вернётся общий.' : 'Навык пропадёт только у вас.'}
      confirmLabel="Удалить"
      cancelLabel="Отмена"
      busy={busy}
      destructive
      onConfirm={() => screen.answerDeletion(true)}
      onCancel={() => screen.answerDeletion(false)}
    />
  );
}
