/*
 * Draws the groups and folders of the list and keeps long ones cheap. A running count of open rows
 * goes down through the sections, so that only about the first windowful is drawn at once. The
 * rest is cut into runs that hold their full height but draw their rows only when they are seen or
 * when the screen wants one of them. Which folders are open, and where a jump leads, comes from
 * the shared screen object.
 */
import Ellipsis from 'lucide-react/icons/ellipsis';
import Folder from 'lucide-react/icons/folder';
import Plus from 'lucide-react/icons/plus';
import { useRef } from 'react';
import { pluralRu } from '../../../shared/plural-ru.ts';
import type { SkillRow as Skill, SkillFolderRow } from '../../../shared/skill-row.ts';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { useSeen } from '../../kit/use-seen.ts';
import { useSelected } from '../../state/observable.ts';
import type { JumpPlan } from './jump-plans.ts';
import type { SkillSection, screenView } from './screen-view.ts';
import { ROW_HEIGHT_REM, SkillRow } from './shelf-row.tsx';
import type { SkillsScreen } from './skills-screen.ts';

const GROUP_TITLE = { mine: 'Ваши навыки', rest: 'Общие и групповые' };

interface SkillGroupsProps {
  /**
   * Taken from the return type, as the group type itself isn't exported.
   */
  readonly groups: ReturnType<typeof screenView>['groups'];
  readonly plans: ReadonlyMap<string, JumpPlan>;
  /** By their ids, those that the person may add skills to. */
  readonly writableFolders: ReadonlyMap<string, SkillFolderRow>;
  readonly screen: SkillsScreen;
}

/** The skills by their folders, the person's own first. */
export function SkillGroups({ groups, plans, writableFolders, screen }: SkillGroupsProps) {
  const expanded = useSelected(screen, (state) => state.expanded);
  // Counts the rows of open sections above the current one, across both groups. It starts from 0
  // on every draw and relies on the sections being mapped in the order in which they are shown.
  let drawn = 0;
  return groups.map(({ kind, total, titled, sections }) => (
    <section key={kind} aria-label={GROUP_TITLE[kind]} className="flex flex-col">
      {titled && (
        <h3 className="px-2 pb-1 text-caption font-medium tracking-wide text-muted-foreground uppercase">
          {GROUP_TITLE[kind]} · {total}
        </h3>
      )}
      {sections.map((section) => {
        const { folder, skills, found } = section;
        // A search opens every folder that it found something in, whatever the person has
        // expanded; skills without a folder have no header to close them by.
        const isOpen = folder === null || found !== null || expanded.has(folder.id);
        // Taken before the section adds its own rows. With open sections of 10 and 40 rows, the
        // second gets 10. Closed folders add nothing.
        const before = drawn;
        if (isOpen) drawn += skills.length;
        return (
          <div key={folder?.id ?? ''}>
            {folder && (
              <FolderHeader section={section} isOpen={isOpen} target={writableFolders.get(folder.id)} screen={screen} />
            )}
            {isOpen && (
              <SkillRows skills={skills} before={before} plans={plans} screen={screen} inFolder={folder !== null} />
            )}
          </div>
        );
      })}
    </section>
  ));
}

/** «2 навыка · 1 включён» */
const folderCount = (total: number, enabled: number) =>
  `${total} ${pluralRu(total, ['навык', 'навыка', 'навыков'])} · ${enabled} ${pluralRu(enabled, ['включён', 'включено', 'включено'])}`;

interface FolderHeaderProps {
  readonly section: SkillSection;
  readonly isOpen: boolean;
  /**
   * Undefined where the person may not add skills. The header then leaves an empty space as wide
   * as the menu button, so the counts of all folders stay in line.
   */
  readonly target: SkillFolderRow | undefined;
  readonly screen: SkillsScreen;
}

function FolderHeader({ section, isOpen, target, screen }: FolderHeaderProps) {
  // Without a search `found` is null and the header tells total and enabled. During one it tells,
  // for example, that 1 of 2 was found, where 2 is still the whole folder.
  const { folder, total, enabled, found, areaLabel } = section;
  if (!folder) return null;
  const { id, name } = folder;
  return (
    <div data-folder-row={id} className="flex h-10 items-center rounded-control pr-1 hover:bg-muted/60">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => screen.toggleFolder(id)}
        className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-control px-2 text-left text-small -outline-offset-2"
      >
        <Chevron open={isOpen} />
        <Folder aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
        <span className="min-w-0 flex-1 truncate font-medium">
          {name || 'Папка без названия'}
          {areaLabel !== null && <span className="font-normal text-muted-foreground"> · {areaLabel}</span>}
        </span>
        <span className="shrink-0 text-caption text-muted-foreground tabular-nums">
          {found === null ? folderCount(total, enabled) : `найдено ${found} из ${total}`}
        </span>
      </button>
      {target?.scopeKey ? (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button
              size="icon"
              aria-label={`Что можно с папкой «${name || id}»`}
              className="size-7 text-muted-foreground hover:text-foreground"
            >
              <Ellipsis aria-hidden="true" size={16} />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem onSelect={() => screen.add({ scopeKey: target.scopeKey ?? '', folderId: id })}>
              <Plus />
              Добавить навык
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      ) : (
        <span className="w-7 shrink-0" />
      )}
    </div>
  );
}

/** More than a window shows. */
const DRAWN_AT_ONCE = 25;
/** Rows that come into view together: each letter makes all these runs anew. */
const RUN_LENGTH = 100;

interface SkillRowsProps extends Pick<SkillGroupsProps, 'plans' | 'screen'> {
  readonly skills: readonly Skill[];
  /** How many rows stand above these. */
  readonly before: number;
  readonly inFolder: boolean;
}

/**
 * Splits a section into a first run that is drawn at once and later runs that wait. For 20 rows
 * above and 230 skills here, 5 are drawn at once and the runs start at 5, 105 and 205; the last
 * holds 25.
 */
function SkillRows({ skills, before, ...rows }: SkillRowsProps) {
  // Sections that begin below the first 25 rows get 0, and so have no run that is drawn at once.
  const atOnce = Math.max(0, DRAWN_AT_ONCE - before);
  // A section shorter than its share gives no later run; `Math.max` below keeps the array length
  // from falling under 0.
  const later = Math.ceil((skills.length - atOnce) / RUN_LENGTH);
  const starts = Array.from({ length: Math.max(0, later) }, (_, index) => atOnce + index * RUN_LENGTH);
  return (
    <>
      {atOnce > 0 && <RowRun skills={skills.slice(0, atOnce)} isNear {...rows} />}
      {starts.map((start) => (
        <RowRun key={start} skills={skills.slice(start, start + RUN_LENGTH)} isNear={false} {...rows} />
      ))}
    </>
  );
}

interface RowRunProps extends Omit<SkillRowsProps, 'before'> {
  readonly isNear: boolean;
}

/** Rows that are far from the view only take their room: somebody may have thousands, and each letter draws them anew. */
function RowRun({ skills, isNear, plans, screen, inFolder }: RowRunProps) {
  const place = useRef<HTMLUListElement>(null);
  const isSeen = useSeen(place);
  // A jump or a new skill may concern a row far out of view. Its run has to be drawn first,
  // because the scrolling is done by an effect of the row itself.
  const isWanted = useSelected(screen, ({ spotlight, justAdded }) =>
    skills.some(({ id }) => id === spotlight?.id || id === justAdded),
  );
  // The height is the same before and after the rows are drawn, 250rem for a full run of 100, so
  // nothing below moves and the scroll bar stays true.
  return (
    <ul ref={place} style={{ height: `${skills.length * ROW_HEIGHT_REM}rem` }}>
      {(isNear || isSeen || isWanted) &&
        skills.map((row) => (
          <SkillRow key={row.id} row={row} plan={plans.get(row.id)} screen={screen} inFolder={inFolder} />
        ))}
    </ul>
  );
}
