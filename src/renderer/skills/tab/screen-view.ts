/*
 * Turns all skill rows, the search words and the filter into what the list draws, without keeping
 * any state. The rows are narrowed first by the words and then by the filter, split into the
 * person's own and the rest, and sorted into folders. The full rows of each group travel beside
 * the visible ones, so that totals and area labels don't change with what is hidden. When nothing
 * is left, the count of matches under any filter goes into the sentence that explains the empty
 * list.
 */
import { groupBy } from '../../../shared/group-by.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { isOwn, working } from '../row-state.ts';

export const FILTERS = [
  ['all', 'Все'],
  ['enabled', 'Включённые'],
  ['mine', 'Мои'],
] as const;

/**
 * The union of the first items of `FILTERS`. A filter added there doesn't compile until `PASSES`
 * and `NOTHING_HERE` have an entry for it.
 */
export type SkillFilter = (typeof FILTERS)[number][0];

const PASSES: Readonly<Record<SkillFilter, (row: SkillRow) => boolean>> = {
  all: () => true,
  enabled: working,
  mine: isOwn,
};

export const passesFilter = (row: SkillRow, filter: SkillFilter): boolean => PASSES[filter](row);

/**
 * Blank words match every row, because each string includes the empty one; a jump therefore never
 * asks to clear a blank search. Folder names are not searched.
 */
export function matchesSkillQuery({ name, description }: SkillRow, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  return name.toLowerCase().includes(wanted) || (description?.toLowerCase().includes(wanted) ?? false);
}

type Folder = NonNullable<SkillRow['folder']>;

export interface SkillSection {
  /** Null for skills that lie in none. */
  readonly folder: Folder | null;
  readonly skills: readonly SkillRow[];
  /** Of the whole folder, whatever is shown of it. */
  readonly total: number;
  readonly enabled: number;
  /** Null while nobody searches. */
  readonly found: number | null;
  /** Where the folder lives, if another one has the same name. */
  readonly areaLabel: string | null;
}

interface SkillGroup {
  readonly kind: 'mine' | 'rest';
  readonly total: number;
  /** A group that is alone needs no title. */
  readonly titled: boolean;
  readonly sections: readonly SkillSection[];
}

interface ScreenView {
  readonly groups: readonly SkillGroup[];
  readonly counts: { readonly enabled: number; readonly total: number };
  /** While nothing is shown: how many skills the same words find under any filter. */
  readonly elsewhere: number;
}

/** What the list of skills shows of all that there are. */
export function screenView(rows: readonly SkillRow[], query: string, filter: SkillFilter): ScreenView {
  const searching = query.trim() !== '';
  // The search goes before the filter, as `elsewhere` needs the matches that the filter then
  // drops.
  const found = searching ? rows.filter((row) => matchesSkillQuery(row, query)) : rows;
  const visible = found.filter((row) => passesFilter(row, filter));
  const parts = (['mine', 'rest'] as const).flatMap((kind) => {
    // One test serves both kinds, so each row falls into exactly one group.
    const belongs = (row: SkillRow) => isOwn(row) === (kind === 'mine');
    const shown = visible.filter(belongs);
    // An empty array vanishes in `flatMap`, so a group with nothing to show leaves no part behind,
    // and the other one loses its title.
    return shown.length > 0 ? { kind, all: rows.filter(belongs), shown } : [];
  });
  return {
    groups: parts.map(({ kind, all, shown }) => ({
      kind,
      total: shown.length,
      titled: parts.length > 1,
      sections: sectionsOf(all, shown, searching),
    })),
    counts: { enabled: rows.filter(working).length, total: rows.length },
    elsewhere: parts.length === 0 ? found.length : 0,
  };
}

/** The visible skills by their folders, and then those that lie in none. */
function sectionsOf(
  rows: readonly SkillRow[],
  visible: readonly SkillRow[],
  searching: boolean,
): readonly SkillSection[] {
  const whole = byFolder(rows);
  // One entry for each folder id, taken from its first row. Rows without a folder add nothing. Two
  // entries of one name are thus two different folders, not two skills of the same one.
  const folders = [...whole.values()].flatMap(([first]) => first?.folder ?? []);
  const sameName = groupBy(folders, ({ name }) => name);
  const sections = [...byFolder(visible)].map(([id, skills]): SkillSection => {
    const all = whole.get(id) ?? skills;
    const folder = skills[0]?.folder ?? null;
    // Nameless folders get no area label, however many there are.
    const isAmbiguous = folder !== null && folder.name !== '' && (sameName.get(folder.name)?.length ?? 0) > 1;
    return {
      ...{ folder, skills, total: all.length, enabled: all.filter(working).length },
      found: searching ? skills.length : null,
      areaLabel: isAmbiguous ? areaWords(folder, all) : null,
    };
  });
  return sections.sort((one, other) => compareFolders(one.folder, other.folder));
}

const byFolder = (rows: readonly SkillRow[]) => groupBy(rows, ({ folder }) => folder?.id ?? null);

const byName = new Intl.Collator('ru').compare;

function compareFolders(one: Folder | null, other: Folder | null): number {
  // `Number(true)` is 1, so the section without a folder sorts last. The next line puts nameless
  // folders behind the named ones in the same way.
  if (!one || !other) return Number(!one) - Number(!other);
  if (!one.name || !other.name) return Number(!one.name) - Number(!other.name) || compareIds(one, other);
  return byName(one.name, other.name) || areaRank(one) - areaRank(other) || compareIds(one, other);
}

/**
 * The last resort for folders with equal name and area: it keeps their order the same whatever
 * order the rows come in.
 */
const compareIds = (one: Folder, other: Folder) => (one.id < other.id ? -1 : Number(one.id > other.id));

/** From the person's own shelf outwards. */
function areaRank({ scopeKey }: Folder): number {
  if (scopeKey === 'personal') return 0;
  if (scopeKey?.startsWith('group:')) return 1;
  return scopeKey === 'box' ? 2 : 3;
}

function areaWords({ scopeKey }: Folder, rows: readonly SkillRow[]): string {
  if (scopeKey === null) return 'область неизвестна';
  if (scopeKey === 'personal') return 'ваша';
  if (scopeKey === 'box') return 'общая';
  // Searches all rows of the folder, hidden ones too, for one whose scope has the same key and a
  // name. Without it the label is just «отдел».
  const name = rows.find(({ scope }) => scope?.key === scopeKey && scope.name)?.scope?.name;
  return name ? `отдел «${name}»` : 'отдел';
}

const NOTHING_HERE: Readonly<Record<SkillFilter, string>> = {
  all: 'Навыков нет.',
  enabled: 'Среди включённых навыков пусто.',
  mine: 'Своих навыков у вас пока нет.',
};

/** Why the list shows none of the skills that there are. */
export function emptyReason(query: string, filter: SkillFilter, elsewhere: number): string {
  const wanted = query.trim();
  if (wanted === '') return NOTHING_HERE[filter];
  // Under "all" there is no wider list to point to, and with 0 elsewhere the hint would help
  // nobody. For " q ", "mine" and 2 the sentence goes on to name the 2 matches among all.
  if (filter === 'all' || elsewhere === 0) return `По запросу «${wanted}» совпадений нет.`;
  const among = filter === 'enabled' ? 'включённых' : 'ваших';
  return `По запросу «${wanted}» среди ${among} совпадений нет. Среди всех — ${elsewhere}.`;
}
