import type { ScopeRef } from '../../../src/contract/scopes.ts';
import type { Person } from '../accounts/sessions.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { groupsOf } from '../groups/membership.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { type Catalogue, type Entry, type RecordScope, scopeKey } from './catalogue.ts';

const isAdministrator = ({ role }: Person) => role !== 'member';

/** Administrators manage everything, the managers of a group what lives in it, and everybody their own shelf. */
export function mayManage(database: BoxDatabase, person: Person, scope: RecordScope): boolean {
  if (isAdministrator(person)) return true;
  if (scope.kind === 'group') return managedGroups(database, person).includes(scope.groupId);
  return scope.kind === 'personal' && scope.ownerUserId === person.id;
}

/** The entry with that id, if it exists and is the person's to manage. */
export function managedEntry<Details>(
  database: BoxDatabase,
  person: Person,
  entries: Catalogue<Details>,
  id: string | undefined,
): Entry<Details> | ReadyReply {
  const entry = entries.find(id);
  if (!entry) return refuse(404, 'not_found');
  return mayManage(database, person, entry.scope) ? entry : refuse(403, 'forbidden');
}

/** The place that somebody names for an entry, if it exists and is theirs to fill. Without a name, the widest. */
export function placeFor(database: BoxDatabase, person: Person, named?: ScopeRef): RecordScope | ReadyReply {
  const scope = named ? scopeOf(named, person) : widestPlace(database, person);
  if (scope.kind === 'group' && !database.first('SELECT id FROM groups WHERE id = ?', scope.groupId)) {
    return refuse(400, 'unknown_group');
  }
  return mayManage(database, person, scope) ? scope : refuse(403, 'forbidden');
}

/** Where an entry of somebody's shelf or of a shared one may move to. Nothing moves onto a shelf: it is copied there. */
export function targetOfMove(
  database: BoxDatabase,
  person: Person,
  { scope: from }: Entry,
  named: ScopeRef,
): RecordScope | ReadyReply {
  const to = placeFor(database, person, named);
  if (to instanceof ReadyReply || scopeKey(to) === scopeKey(from)) return to;
  if (from.kind === 'personal' && from.ownerUserId !== person.id) return refuse(403, 'personal_shelf_belongs_to_owner');
  return to.kind === 'personal' ? refuse(400, 'personal_move_not_supported') : to;
}

/** For the collections in which nobody has a shelf of their own. */
export function sharedPlaceFor(database: BoxDatabase, person: Person, named?: ScopeRef): RecordScope | ReadyReply {
  return named?.kind === 'personal' ? refuse(400, 'personal_shelf_not_supported') : placeFor(database, person, named);
}

function scopeOf(named: ScopeRef, person: Person): RecordScope {
  return named.kind === 'personal' ? { kind: 'personal', ownerUserId: person.id } : named;
}

function widestPlace(database: BoxDatabase, person: Person): RecordScope {
  if (isAdministrator(person)) return { kind: 'box' };
  const [groupId] = managedGroups(database, person);
  return groupId ? { kind: 'group', groupId } : { kind: 'personal', ownerUserId: person.id };
}

function managedGroups(database: BoxDatabase, person: Person): string[] {
  return groupsOf(database, person.id)
    .filter(({ level }) => level === 'manager')
    .map(({ id }) => id);
}
