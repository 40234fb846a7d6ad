/*
 * Keeps the entries of several collections in one table and gives a caller a typed view of a
 * single collection. Rows are flat, with two nullable columns for the scope, and are rebuilt as
 * entries on reading. Adding and changing write a row and then read it again, so the caller gets
 * what was stored. Moving is separate from changing because it also drops the entry's grants.
 */
import { z } from 'zod';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';

/** Where an entry of the catalogue lives, as the box tells it. */
export const recordScopeSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('box') }),
  z.object({ kind: z.literal('group'), groupId: z.string() }),
  z.object({ kind: z.literal('personal'), ownerUserId: z.string() }),
]);
export type RecordScope = z.infer<typeof recordScopeSchema>;

/** Equal for two entries that live in one place. */
export function scopeKey(scope: RecordScope): string {
  // The prefix keeps a group and a person apart even if their ids were equal: group g1 gives
  // group:g1, the shelf of person g1 gives personal:g1.
  if (scope.kind === 'group') return `group:${scope.groupId}`;
  return scope.kind === 'personal' ? `personal:${scope.ownerUserId}` : 'box';
}

export type Collection = 'skills' | 'skill-folders' | 'connectors' | 'models' | 'presets';

/** An entry of the organisation's catalogue; `details` is what only its own collection knows of. */
export interface Entry<Details = unknown> {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly scope: RecordScope;
  readonly author: { readonly name: string } | null;
  readonly updatedAt: string;
  readonly details: Details;
}

/**
 * What a caller supplies; the id and the time of change are set by the catalogue itself.
 */
type Content<Details> = Pick<Entry<Details>, 'name' | 'enabled' | 'scope' | 'details'>;

export interface Catalogue<Details> {
  /** Oldest first. */
  all(): readonly Entry<Details>[];
  find(id: string | undefined): Entry<Details> | null;
  add(content: Content<Details>, authorId?: string): Entry<Details>;
  change(id: string, changes: Partial<Omit<Content<Details>, 'scope'>>): Entry<Details>;
  /** Whom the entry was given to in its old place no longer counts. */
  move(id: string, scope: RecordScope): void;
  remove(id: string): void;
}

interface Row {
  readonly id: string;
  readonly name: string;
  readonly enabled: number;
  readonly group_id: string | null;
  readonly owner_id: string | null;
  readonly author: string | null;
  readonly updated_ms: number;
  readonly details: string;
}

/**
 * Both tables have an id and a name, hence the prefixes. The left join keeps entries without a
 * known author. The collection is the first parameter, and further conditions are appended after
 * it.
 */
const SELECT = `
  SELECT catalogue.id, catalogue.name, enabled, group_id, owner_id, people.name AS author, updated_ms, details
  FROM catalogue LEFT JOIN people ON people.id = author_id WHERE collection = ?`;

export function openCatalogue<Details>(database: BoxDatabase, collection: Collection): Catalogue<Details> {
  const find = (id = '') => {
    const row = database.first<Row>(`${SELECT} AND catalogue.id = ?`, collection, id);
    return row ? entryOf<Details>(row) : null;
  };
  return {
    all: () => database.all<Row>(`${SELECT} ORDER BY catalogue.rowid`, collection).map(entryOf<Details>),
    find,
    add({ name, enabled, scope, details }, authorId) {
      const id = newIdentifier();
      // The statement names no columns, so the nine values must follow the table's order;
      // columnsOf fills two of them, group before owner.
      database.run(
        'INSERT INTO catalogue VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
        id,
        collection,
        name,
        Number(enabled),
        ...columnsOf(scope),
        authorId ?? null,
        Date.now(),
        JSON.stringify(details),
      );
      return find(id)!;
    },
    change(id, changes) {
      // The id must exist in this collection. Fields absent from the changes keep their stored
      // value, but the time of change is renewed even if nothing differs.
      const { name, enabled, details } = { ...find(id)!, ...changes };
      database.run(
        'UPDATE catalogue SET name = ?, enabled = ?, details = ?, updated_ms = ? WHERE id = ?',
        name,
        Number(enabled),
        JSON.stringify(details),
        Date.now(),
        id,
      );
      return find(id)!;
    },
    move(id, scope) {
      // Staying in the same place keeps the grants and the time of change.
      if (scopeKey(find(id)!.scope) === scopeKey(scope)) return;
      database.atomically(() => {
        database.run('DELETE FROM grants WHERE entry_id = ?', id);
        database.run(
          'UPDATE catalogue SET group_id = ?, owner_id = ?, updated_ms = ? WHERE id = ?',
          ...columnsOf(scope),
          Date.now(),
          id,
        );
      });
    },
    remove: (id) => void database.run('DELETE FROM catalogue WHERE collection = ? AND id = ?', collection, id),
  };
}

function entryOf<Details>(row: Row): Entry<Details> {
  const { id, name, author, group_id: groupId, owner_id: ownerUserId } = row;
  // A group id wins over an owner id, and a row with neither belongs to the box, so columnsOf has
  // to write null for whatever doesn't apply.
  return {
    id,
    name,
    enabled: row.enabled === 1,
    scope: groupId ? { kind: 'group', groupId } : ownerUserId ? { kind: 'personal', ownerUserId } : { kind: 'box' },
    author: author === null ? null : { name: author },
    updatedAt: new Date(row.updated_ms).toISOString(),
    details: JSON.parse(row.details),
  };
}

const columnsOf = (scope: RecordScope) =>
  [scope.kind === 'group' ? scope.groupId : null, scope.kind === 'personal' ? scope.ownerUserId : null] as const;
