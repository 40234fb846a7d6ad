/*
 * Puts the administration of skills on one screen: folders on top, then the catalogue with its
 * search and its filter by area. `useSkillAdministration` supplies the data, the requests and the
 * pending question, while this component keeps what concerns the view: query, chosen areas, folded
 * folders and the open row. On each render the areas are worked out from the skills, the choice
 * from the areas, and the shelf from both. Rows ask their questions through `ask`, and the one
 * dialog at the end shows whichever is pending. Long groups are cut into runs, which draw their
 * rows when seen.
 */
import { type ReactNode, useRef, useState } from 'react';
import { toggled } from '../../../shared/toggled.ts';
import { AddButton } from '../../kit/add-button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { SearchField } from '../../kit/search-field.tsx';
import { AdminEmpty, AdminList, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { useSeen } from '../../kit/use-seen.ts';
import { type CatalogRecord, canManageCatalog, type Role } from '../../organisation/catalogue-records.ts';
import type { OwnGroup } from '../../organisation/person.ts';
import { readStored, writeStored } from '../../state/stored-text.ts';
import { AddSkills } from './add-skills.tsx';
import { AreaFilter } from './area-filter.tsx';
import { areasOf, buildShelf, readSelection, restoreSelection } from './catalogue-shelf.ts';
import { CatalogueSkill } from './catalogue-skill.tsx';
import { SkillFoldersSection } from './skill-folders-section.tsx';
import { useSkillAdministration } from './use-skill-administration.ts';

const AREAS_KEY = 'orvanta.skills.areas';

interface SkillsAdminTabProps {
  readonly role: Role | null;
  readonly ownGroups: readonly OwnGroup[];
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

/** The skills that the person manages, by whose they are and by folder. */
export function SkillsAdminTab({ role, ownGroups, selfId }: SkillsAdminTabProps) {
  const administration = useSkillAdministration(ownGroups);
  const { isReady, skills, folders, departments, changes, question, ask } = administration;
  const [query, setQuery] = useState('');
  /** Null until the person changes it. */
  const [picked, setPicked] = useState<readonly string[] | null>(null);
  // Holds what is closed, not what is open, so a folder that appears later starts out open.
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  // Kept here and not in the rows: opening one closes another, and the open one is remembered
  // while its folder is folded and the row is gone.
  const [openId, setOpenId] = useState<string | null>(null);
  const [isAdding, setAdding] = useState(false);
  const tab = useRef<HTMLDivElement>(null);
  useKeptFocus(tab, 'input[type="search"]', 'li');

  // Stays null until everything is ready, so the screen says that it is loading or what failed,
  // and not that there are no skills.
  const list = isReady ? skills.value : null;
  const areas = areasOf(list ?? [], departments);
  // Worked out on each render until the person picks something. While the skills are loading there
  // are no areas to match the stored ids with; fixing the choice at that point would leave it
  // empty.
  const chosen = picked ?? restoreSelection(readSelection(readStored(AREAS_KEY)), areas);
  // Once set, the choice wins over the stored one for as long as the tab is mounted, even when it
  // is empty. It is stored as well, for the next visit.
  const choose = (next: readonly string[]) => {
    setPicked(next);
    writeStored(AREAS_KEY, JSON.stringify(next));
  };
  const shelf = buildShelf({ skills: list ?? [], folders: folders.value ?? [], areas, chosen, query });
  // A search opens folded folders, which could otherwise hide what it has found. `folded` isn't
  // touched, so they fold again when the query is cleared.
  const isSearching = query.trim() !== '';

  return (
    <div ref={tab} className="flex flex-col gap-7">
      <SkillFoldersSection administration={administration} />
      <AdminSection
        title={list ? `Навыки · ${list.length}` : 'Навыки'}
        action={<AddButton label="Добавить" off={changes.busy} onClick={() => setAdding(true)} />}
      >
        <div className="flex items-center gap-2">
          <SearchField
            label="Поиск навыков"
            placeholder="Поиск по названию и описанию"
            value={query}
            onChange={setQuery}
          />
          <AreaFilter areas={areas} chosen={chosen} onChange={choose} />
        </div>
        {list === null && skills.failure === null && <AdminEmpty>Загружаем…</AdminEmpty>}
        {list?.length === 0 && <AdminEmpty>Навыков пока нет</AdminEmpty>}
        {list !== null && list.length > 0 && shelf.sections.length === 0 && (
          <AdminEmpty>
            {shelf.elsewhere > 0 ? (
              <button
                type="button"
                onClick={() => choose(areas.map(({ id }) => id))}
                className="underline underline-offset-4 hover:text-foreground"
              >
                Ещё {shelf.elsewhere} в других областях
              </button>
            ) : (
              'Ничего не нашлось'
            )}
          </AdminEmpty>
        )}
        {shelf.sections.map(({ area, groups }) => (
          <section key={area.id} aria-label={area.name} className="mt-3">
            <h4 className="font-medium">
              {area.name} <span className="font-normal text-muted-foreground tabular-nums">{area.count}</span>
            </h4>
            {groups.map(({ folder, skills: own }) => {
              // A folder may hold skills of several areas and then appears under each. With the
              // area in the key, as in "sales:mail" and "box:mail", each appearance folds by
              // itself.
              const key = `${area.id}:${folder?.id}`;
              // Skills in no folder have no heading to click, so they must be open.
              const isOpen = folder === null || isSearching || !folded.has(key);
              return (
                <div key={key}>
                  {folder && (
                    <button
                      type="button"
                      aria-expanded={isOpen}
                      onClick={() => setFolded(toggled(folded, key))}
                      className="mt-2 flex h-8 items-center gap-1.5 rounded-control pr-2 text-small text-muted-foreground hover:text-foreground"
                    >
                      <Chevron open={isOpen} />
                      {folder.name} · {own.length}
                    </button>
                  )}
                  {isOpen &&
                    inRuns(own).map((run, index) => (
                      <SkillRun
                        // biome-ignore lint/suspicious/noArrayIndexKey: a place in the list, whatever is found for it
                        key={index}
                        skills={run}
                        draw={(skill) => (
                          <CatalogueSkill
                            key={skill.id}
                            skill={skill}
                            administration={administration}
                            selfId={selfId}
                            isOpen={skill.id === openId}
                            onOpen={(open) => setOpenId(open ? skill.id : null)}
                          />
                        )}
                      />
                    ))}
                </div>
              );
            })}
          </section>
        ))}
      </AdminSection>
      <AdminNotice message={changes.notice ?? skills.failure} />
      <AddSkills
        administration={administration}
        ownGroups={ownGroups}
        canWriteBox={canManageCatalog(role)}
        isOpen={isAdding}
        onClose={() => setAdding(false)}
      />
      {question && (
        <ConfirmDialog
          {...question}
          cancelLabel="Отмена"
          busy={changes.busy}
          onConfirm={() => {
            // Takes the question away before its step starts. `question` is still the one of this
            // render, so its step can be called after that.
            ask(null);
            question.step();
          }}
          onCancel={() => ask(null)}
        />
      )}
    </div>
  );
}

/**
 * How many rows are drawn or left out together.
 */
const RUN_LENGTH = 25;
/** Of a row that fits on one line. */
const ROW_HEIGHT_REM = 4.5625;

/**
 * 60 skills give three runs: 0 to 24, 25 to 49 and the last ten. The cut goes by place, so while a
 * search changes the skills, the runs stay and get new contents.
 */
const inRuns = (skills: readonly CatalogRecord[]) =>
  Array.from({ length: Math.ceil(skills.length / RUN_LENGTH) }, (_, index) =>
    skills.slice(index * RUN_LENGTH, (index + 1) * RUN_LENGTH),
  );

interface SkillRunProps {
  readonly skills: readonly CatalogRecord[];
  /**
   * Called for the rows of a run that is seen, so a run out of sight costs one empty list.
   */
  readonly draw: (skill: CatalogRecord) => ReactNode;
}

/** Rows that are far from the view only take about their room: each letter of a search would draw thousands anew. */
function SkillRun({ skills, draw }: SkillRunProps) {
  const place = useRef<HTMLUListElement>(null);
  // Until it is seen, the list is given the height its rows would take, about 114 rem for a full
  // run of 25. Without that, unseen runs would collapse, and the page would be too short to scroll
  // to them. Once drawn, the rows set the height themselves, as they may wrap or be opened.
  const isSeen = useSeen(place);
  return (
    <AdminList
      ref={place}
      style={isSeen ? undefined : { height: `${skills.length * ROW_HEIGHT_REM}rem` }}
      className="border-border not-last:border-b"
    >
      {isSeen && skills.map(draw)}
    </AdminList>
  );
}
