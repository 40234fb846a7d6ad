/*
 * Reads an untyped answer about one person's accesses, then searches it and puts its sources into
 * words. `readAccess` builds the whole view, with `readRecord` and `readSource` doing the inner
 * levels. What is malformed inside is dropped or given a plain value, so one bad entry doesn't
 * cost the rest. `sourceLabel` works on the result and needs the departments and people to turn
 * ids into names.
 */
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { personName, readList, readNamed, textOrNull, type UserRecord } from '../../organisation/catalogue-records.ts';
import { type Granted, grantedOn, readGranted } from '../../organisation/grants.ts';
import { COMPANY_WIDE } from '../../organisation/record-scope.ts';
import { type GroupLevel, readLevel } from '../departments/group-members.ts';

/** Through what somebody reaches a record. */
type AccessSource =
  | { readonly kind: 'box' | 'personal' | 'admin' | 'unknown' }
  | { readonly kind: 'group'; readonly groupId: string }
  /** Given to them, or to the department that is named. */
  | { readonly kind: 'grant'; readonly groupId: string | null };

/**
 * Who granted it and when stand beside the source, not within it, and are read for each kind,
 * though only a grant tells them.
 */
interface AccessEntry extends Granted {
  readonly source: AccessSource;
}

export interface AccessRecord {
  readonly id: string;
  readonly name: string;
  readonly kind: string | null;
  /** Another of the same name stands before it. */
  readonly shadowed: boolean;
  /**
   * Any other reason the server may give is read as null, so no badge is shown for it.
   */
  readonly blocked: 'provider_off' | null;
  readonly sources: readonly AccessEntry[];
}

interface AccessGroup {
  readonly id: string;
  readonly name: string;
  readonly level: GroupLevel;
}

type AccessSection = 'skills' | 'models' | 'prompts' | 'connectors';

/** All that one person can use. */
export interface UserAccess extends Readonly<Record<AccessSection, readonly AccessRecord[]>> {
  /**
   * The role is a plain string here, not a `Role`, so one that isn't known survives and can be
   * told as the server names it.
   */
  readonly user: Pick<UserRecord, 'id' | 'email' | 'name' | 'banned'> & { readonly role: string | null };
  readonly groups: readonly AccessGroup[];
}

/**
 * The order here is the order on the screen.
 */
export const SECTIONS: readonly (readonly [AccessSection, string])[] = [
  ['skills', 'Навыки'],
  ['models', 'Модели'],
  ['prompts', 'Промпты'],
  ['connectors', 'Коннекторы'],
];

export function readAccess(body: unknown): UserAccess | null {
  const { id, email, name, role, banned } = asJsonObject(asJsonObject(body).user);
  // The one thing that can't be done without. A missing email or name becomes an empty string, a
  // missing role null, and only `true` itself counts as banned.
  if (typeof id !== 'string') return null;
  const records = (section: AccessSection) => readList(body, section, readRecord);
  return {
    user: {
      ...{ id, email: textOrNull(email) ?? '', name: textOrNull(name) ?? '' },
      ...{ role: textOrNull(role), banned: banned === true },
    },
    groups: readList(body, 'groups', (entry) => {
      // An entry without what `readNamed` requires gives a falsy result and skips the level.
      const named = readNamed(entry);
      return named && { ...named, level: readLevel(entry.level) };
    }),
    skills: records('skills'),
    models: records('models'),
    prompts: records('prompts'),
    connectors: records('connectors'),
  };
}

/**
 * Null for an entry that `readNamed` can't take. An entry with a name but no sources is kept, with
 * an empty list.
 */
function readRecord(entry: JsonObject): AccessRecord | null {
  const { kind, shadowed, blocked } = entry;
  const named = readNamed(entry);
  return (
    named && {
      ...{ ...named, kind: textOrNull(kind), shadowed: shadowed === true },
      blocked: blocked === 'provider_off' ? blocked : null,
      sources: readList(entry, 'sources', (source) => ({ source: readSource(source), ...readGranted(source) })),
    }
  );
}

/**
 * An id is taken only where the kind needs one: a group, or a grant via a group, without a
 * `groupId` is 'unknown'. A grant via a user gets null, even if a group is named beside it.
 */
function readSource({ kind, via, groupId }: JsonObject): AccessSource {
  if (kind === 'box' || kind === 'personal' || kind === 'admin') return { kind };
  if (kind === 'group' && typeof groupId === 'string') return { kind, groupId };
  if (kind === 'grant' && via === 'user') return { kind, groupId: null };
  if (kind === 'grant' && via === 'group' && typeof groupId === 'string') return { kind, groupId };
  return { kind: 'unknown' };
}

/** Those whose name holds the text. */
export function matching(records: readonly AccessRecord[], search: string): readonly AccessRecord[] {
  // Every string includes the empty one, so a blank search keeps all the records.
  const wanted = search.trim().toLowerCase();
  return records.filter(({ name }) => name.toLowerCase().includes(wanted));
}

/**
 * Has a text for each kind that carries no id. A further kind of that sort needs one here, or
 * `sourceLabel` no longer compiles.
 */
const SOURCE_LABEL = {
  box: COMPANY_WIDE,
  personal: 'Своя полка',
  admin: 'Видит как админ сервера',
  unknown: 'Источник не распознан',
};

/**
 * The sources with an id need a lookup, the others return at once. A grant to 'sales' by Пётр
 * without a date becomes «Выдано отделу «Продажи» · Пётр».
 */
export function sourceLabel(entry: AccessEntry, groups: readonly AccessGroup[], users: readonly UserRecord[]): string {
  const { source } = entry;
  if (source.kind !== 'group' && source.kind !== 'grant') return SOURCE_LABEL[source.kind];
  const department = groups.find(({ id }) => id === source.groupId)?.name ?? 'отдел не из списка';
  if (source.kind === 'group') return `Отдел «${department}»`;
  const head = source.groupId === null ? 'Выдано лично' : `Выдано отделу «${department}»`;
  // Either part may be missing. Filtering before the join leaves no stray comma, and with both
  // gone the head stands alone.
  const tail = [whoGranted(entry, users), grantedOn(entry.grantedAt)].filter(Boolean).join(', ');
  return tail ? `${head} · ${tail}` : head;
}

/**
 * The name in the list comes before the label sent with the grant; the label serves when the
 * granter isn't listed. Null if there is neither.
 */
function whoGranted({ grantedBy, grantedByLabel }: AccessEntry, users: readonly UserRecord[]): string | null {
  const granter = users.find(({ id }) => id === grantedBy);
  return granter ? personName(granter) : grantedByLabel;
}
