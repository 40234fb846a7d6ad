/*
 * Turns shelf records into display rows. Records are grouped by name, the groups are sorted, and
 * each group is laid out with its marks, which depend on the whole group and so can't be worked
 * out record by record. Folder names missing from a record come from the lookup that the caller
 * passes in.
 */
import type { SkillRow } from '../../../shared/skill-row.ts';
import type { ShelfRecord } from './box-skills-reader.ts';

export type SwitchedRecord = ShelfRecord & { readonly enabled: boolean };

/**
 * One collator is built at load and reused for every comparison.
 */
const byName = new Intl.Collator('ru').compare;

/** Rows by name; within a name, the records in force stand before those that they override. */
export function shelfRows(
  records: readonly SwitchedRecord[],
  folderName: (id: string) => string | null,
): readonly SkillRow[] {
  const groups = new Map<string, SwitchedRecord[]>();
  for (const record of records) {
    const group = groups.get(record.name);
    if (group) group.push(record);
    else groups.set(record.name, [record]);
  }
  // Only the names are sorted; within a group, records keep the order in which they came.
  return [...groups].sort(([one], [other]) => byName(one, other)).flatMap(([, group]) => rowsOfName(group, folderName));
}

function rowsOfName(group: readonly SwitchedRecord[], folderName: (id: string) => string | null): SkillRow[] {
  const inForce = group.filter(({ shadowed }) => !shadowed);
  const overridden = group.filter(({ shadowed }) => shadowed);
  const own = group.find(({ mine }) => mine);
  // With an own record in force beside a shared one, the mark is shadows. A record alone, or an
  // own record that is itself overridden, leaves it null.
  const winnerMark = group.length > 1 && own && !own.shadowed ? 'shadows' : null;
  // When nothing is in force, inForce[0] is undefined and the mark falls to shadowed-by-nearer.
  const loserMark = inForce[0]?.mine ? 'shadowed-by-mine' : 'shadowed-by-nearer';
  return [
    ...inForce.map((record) => rowOf(record, winnerMark, folderName)),
    ...overridden.map((record) => rowOf(record, loserMark, folderName)),
  ];
}

function rowOf(record: SwitchedRecord, mark: SkillRow['mark'], folderName: (id: string) => string | null): SkillRow {
  const { id, name, description, enabled, updatedAt, scopeKey, scopeName = null, author = null } = record;
  // ownId is set only for an own record in force; an overridden own record gets null there but
  // keeps its id.
  return {
    id,
    name,
    description,
    folder: record.folder ?? namedFolder(record.folderId, folderName),
    enabled,
    updatedAt,
    scope: scopeKey === undefined ? null : { key: scopeKey, name: scopeName },
    author,
    ownId: record.mine && !record.shadowed ? id : null,
    mark,
  };
}

function namedFolder(id: string | null, folderName: (id: string) => string | null): SkillRow['folder'] {
  // The lookup knows names but no scope, so a folder found this way has a null scopeKey.
  const name = id === null ? null : folderName(id);
  return id === null || name === null ? null : { id, name, scopeKey: null };
}
