import type { SkillFolderRow } from '../../../shared/skill-row.ts';

export const FOLDER_NAME_LIMIT = 200;

interface FolderCheck {
  /** Whether the folder may be made, perhaps with a warning. */
  readonly kind: 'ok' | 'empty' | 'taken' | 'warn';
  readonly message: string | null;
}

const INVISIBLE = /[\u200B\u200C\uFEFF]/g;

const trimmed = (text: string) => text.normalize('NFKC').replace(INVISIBLE, '').replace(/\s+/g, ' ').trim();
const folded = (text: string) => trimmed(text).toLocaleLowerCase('ru');

/** Where a folder is, as the person who sees it would say; nearest first. */
const PLACES = [
  ['personal', 'ваша папка'],
  ['group:', 'папка отдела'],
  ['box', 'общая папка'],
] as const;

const placeOf = ({ scopeKey }: SkillFolderRow) => PLACES.findIndex(([start]) => scopeKey?.startsWith(start));

/** Whether a new folder may have this name, among those that the person sees. */
export function folderCheck(name: string, scopeKey: string, folders: readonly SkillFolderRow[]): FolderCheck {
  const wanted = trimmed(name);
  if (wanted === '') return { kind: 'empty', message: null };
  if (wanted.length > FOLDER_NAME_LIMIT) {
    return { kind: 'taken', message: `Название длиннее ${FOLDER_NAME_LIMIT} символов сервер не примет.` };
  }
  if (folders.some((folder) => folder.scopeKey === scopeKey && trimmed(folder.name) === wanted)) {
    return { kind: 'taken', message: 'Папка с таким именем в этой области уже есть.' };
  }
  const [nearest, ...more] = folders
    .filter((folder) => folder.scopeKey !== scopeKey && placeOf(folder) !== -1 && folded(folder.name) === folded(name))
    .toSorted((one, other) => placeOf(one) - placeOf(other));
  if (!nearest) return { kind: 'ok', message: null };
  const [, place] = PLACES[placeOf(nearest)]!;
  return {
    kind: 'warn',
    message: `Вам уже видна ${place} «${trimmed(nearest.name)}»${elsewhere(more.length)}. Эта будет отдельной, вашей.`,
  };
}

function elsewhere(count: number): string {
  if (count === 0) return '';
  return count === 1 ? ' и ещё в одной области' : ` и ещё в ${count} областях`;
}
