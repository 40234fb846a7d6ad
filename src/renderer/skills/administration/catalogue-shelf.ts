/*
 * Turns the flat lists of skills, folders and departments into what the catalogue shows: areas,
 * and within them groups by folder. `areasOf` comes first, as both restoring a stored choice and
 * building the shelf work from its result. `buildShelf` then narrows the skills by the query, by
 * the chosen areas, and at last splits them by area and folder. The functions keep no state and
 * leave the lists they are given unchanged.
 */
import type { CatalogRecord, FolderRecord, GroupRecord } from '../../organisation/catalogue-records.ts';
import {
  BOX_SCOPE_OPTION,
  COMPANY_WIDE,
  PERSONAL_SCOPE_OPTION,
  scopeOptionOf,
} from '../../organisation/record-scope.ts';

/** Whose skills they are: everybody's, a department's, or those of all personal shelves together. */
export interface Area {
  /** As among the options of a scope. */
  readonly id: string;
  readonly name: string;
  readonly count: number;
}

interface FolderGroup {
  /** Null for what lies in no folder. */
  readonly folder: Pick<FolderRecord, 'id' | 'name'> | null;
  readonly skills: readonly CatalogRecord[];
}

interface Shelf {
  readonly sections: readonly { readonly area: Area; readonly groups: readonly FolderGroup[] }[];
  /** How many more are found in areas that aren't chosen. */
  readonly elsewhere: number;
}

/**
 * `compare` is bound to its collator, so it can be taken out and called alone.
 */
const { compare } = new Intl.Collator('ru');

const countOf = (skills: readonly CatalogRecord[], area: string) =>
  skills.filter(({ scope }) => scopeOptionOf(scope) === area).length;

/** Those that hold a skill, the company's first. */
export function areasOf(skills: readonly CatalogRecord[], departments: readonly GroupRecord[]): readonly Area[] {
  const nameOf = (id: string) => {
    if (id === BOX_SCOPE_OPTION) return COMPANY_WIDE;
    if (id === PERSONAL_SCOPE_OPTION) return 'Личные полки';
    return departments.find((department) => department.id === id)?.name ?? 'Отдел не из списка';
  };
  // As a number, so that two areas can be subtracted: 1 for the company's, 0 for others. A
  // difference of 0 leaves the order to the names.
  const isShared = ({ id }: Area) => Number(id === BOX_SCOPE_OPTION);
  return [...new Set(skills.map(({ scope }) => scopeOptionOf(scope)))]
    .map((id) => ({ id, name: nameOf(id), count: countOf(skills, id) }))
    .sort((one, other) => isShared(other) - isShared(one) || compare(one.name, other.name));
}

/** What was chosen at an earlier visit; null for nothing that can be read. */
export function readSelection(stored: string | null): readonly string[] | null {
  try {
    // Nothing stored is parsed as the JSON null, which then fails the array check like any other
    // value that isn't a list.
    const list: unknown = JSON.parse(stored ?? 'null');
    return Array.isArray(list) ? list.filter((entry) => typeof entry === 'string') : null;
  } catch {
    return null;
  }
}

export function restoreSelection(stored: readonly string[] | null, areas: readonly Area[]): readonly string[] {
  const all = areas.map(({ id }) => id);
  // An area may have lost its last skill since the choice was stored, and its id then matches
  // nothing.
  const left = (stored ?? []).filter((id) => all.includes(id));
  // A stored empty list also comes back as all areas, so a visit doesn't begin with nothing
  // chosen.
  return left.length > 0 ? left : all;
}

interface ShelfSearch {
  readonly skills: readonly CatalogRecord[];
  readonly folders: readonly FolderRecord[];
  readonly areas: readonly Area[];
  readonly chosen: readonly string[];
  readonly query: string;
}

export function buildShelf({ skills, folders, areas, chosen, query }: ShelfSearch): Shelf {
  // A blank query is trimmed to nothing, which every text includes, so all skills are found.
  const wanted = query.trim().toLowerCase();
  const found = skills.filter(({ name, description }) =>
    [name, description ?? ''].some((text) => text.toLowerCase().includes(wanted)),
  );
  const inside = found.filter(({ scope }) => chosen.includes(scopeOptionOf(scope)));
  // The sections keep the order of `areas`, and those with nothing found drop out. The count is
  // replaced by that of the skills found: an area of 3 with one match shows 1.
  const sections = areas
    .map((area) => ({ area, own: inside.filter(({ scope }) => scopeOptionOf(scope) === area.id) }))
    .filter(({ own }) => own.length > 0)
    .map(({ area, own }) => ({ area: { ...area, count: own.length }, groups: foldersOf(own, folders) }));
  return { sections, elsewhere: found.length - inside.length };
}

function foldersOf(skills: readonly CatalogRecord[], folders: readonly FolderRecord[]): readonly FolderGroup[] {
  const nameOf = (id: string) => folders.find((folder) => folder.id === id)?.name ?? 'Папка не из списка';
  // Groups come from the skills, not from the list of folders, so an empty folder gets none and an
  // unlisted one still shows its skills.
  return [...new Set(skills.map(({ folderId }) => folderId))]
    .map((id) => ({
      folder: id === null ? null : { id, name: nameOf(id) },
      skills: skills.filter(({ folderId }) => folderId === id),
    }))
    .sort((one, other) => compare(one.folder?.name ?? '', other.folder?.name ?? ''));
}
