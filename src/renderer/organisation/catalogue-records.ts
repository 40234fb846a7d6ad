/*
 * Defines the records of the organisation's catalogues and reads them out of the server's untyped
 * answers. The list readers go through `readList`, which hands each entry to a small reader and
 * drops those that come back null, so one bad entry doesn't spoil the list. Fields that an entry
 * can do without get a default or null instead. The screens can therefore rely on the types
 * declared here without checking again.
 */
import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';

/** Whom a record is for. */
export type RecordScope =
  | { readonly kind: 'box' }
  | { readonly kind: 'group'; readonly groupId: string }
  | { readonly kind: 'personal'; readonly ownerUserId: string };

/** What every catalogue tells of its records. */
export interface CatalogRecord {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly enabled: boolean;
  readonly scope: RecordScope;
  readonly folderId: string | null;
}

export interface ModelRecord extends CatalogRecord {
  readonly providerId: string;
  readonly providerModelId: string;
  readonly kind: string;
  readonly isDefault: boolean;
  /** In tokens. */
  readonly contextWindow: number | null;
  readonly maxOutputTokens: number | null;
}

/** A folder of skills. */
export interface FolderRecord {
  readonly id: string;
  readonly name: string;
  readonly scope: RecordScope;
}

/** Opens a department's record to one more person, or to one more department. */
export interface AdminGrant {
  readonly id: string;
  /**
   * Either subject may be null, and `readGrants` lets through an entry where both are; the one
   * that is set tells whether a person or a department is meant.
   */
  readonly subjectUserId: string | null;
  readonly subjectGroupId: string | null;
}

/** A department. */
export interface GroupRecord {
  readonly id: string;
  readonly name: string;
  /** How many people it has. */
  readonly members: number;
}

/**
 * One list serves both the type and the check at run time in `readRoleValue`, so a new role is
 * added here alone.
 */
const ROLES = ['owner', 'admin', 'member'] as const;
export type Role = (typeof ROLES)[number];

export interface UserRecord {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  /**
   * Null where the server names a role that isn't in `ROLES`; such a person passes neither
   * `canManageCatalog` nor `canSetRole`.
   */
  readonly role: Role | null;
  readonly banned: boolean;
  readonly createdAt: string | null;
}

export const canManageCatalog = (role: Role | null) => role === 'admin' || role === 'owner';
export const canSetRole = (role: Role | null) => role === 'owner';

export const readRoleValue = (value: unknown): Role | null => ROLES.find((role) => role === value) ?? null;

export const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

/** The entries of a list in the server's answer that can be read. */
export function readList<Entry>(
  body: unknown,
  collection: string,
  read: (entry: JsonObject) => Entry | null,
): readonly Entry[] {
  const list = asJsonObject(body)[collection];
  // `flatMap` drops an empty array, so a null from `read` leaves no gap. An answer without the
  // list gives an empty one, which looks the same as a list with no entries.
  return Array.isArray(list) ? list.flatMap((entry) => read(asJsonObject(entry)) ?? []) : [];
}

/**
 * A `group` or `personal` scope comes out only together with its id, so users of the type needn't
 * check for one. Everything else reads as `box`.
 */
export function readScope(value: unknown): RecordScope {
  const { kind, groupId, ownerUserId } = asJsonObject(value);
  const group = firstText(groupId);
  const owner = firstText(ownerUserId);
  if (kind === 'group' && group !== null) return { kind, groupId: group };
  if (kind === 'personal' && owner !== null) return { kind, ownerUserId: owner };
  return { kind: 'box' };
}

/** Null without an id or a name: nobody could do anything with such an entry. */
export const readNamed = ({ id, name }: JsonObject) =>
  typeof id === 'string' && typeof name === 'string' ? { id, name } : null;

function readCatalogBase(entry: JsonObject): CatalogRecord | null {
  // `enabled` is off only where the server says `false` outright; a missing field counts as on.
  // `isDefault` and `banned` work the other way round and need an explicit `true`.
  const { description, enabled, scope, folderId } = entry;
  const named = readNamed(entry);
  return (
    named && {
      ...{ ...named, description: textOrNull(description), enabled: enabled !== false },
      ...{ scope: readScope(scope), folderId: textOrNull(folderId) },
    }
  );
}

export const readCatalog = (body: unknown, collection: string) => readList(body, collection, readCatalogBase);

export const readModels = (body: unknown) => readList(body, 'models', readModel);

/**
 * Builds on the common fields, so a model without an id or a name is dropped as well. Missing
 * provider ids become empty texts, and a missing kind becomes `chat`.
 */
function readModel(entry: JsonObject): ModelRecord | null {
  const base = readCatalogBase(entry);
  if (base === null) return null;
  return {
    ...base,
    providerId: textOrNull(entry.providerId) ?? '',
    providerModelId: textOrNull(entry.providerModelId) ?? '',
    kind: textOrNull(entry.kind) ?? 'chat',
    isDefault: entry.isDefault === true,
    contextWindow: tokenCount(entry.contextWindow),
    maxOutputTokens: tokenCount(entry.maxOutputTokens),
  };
}

/**
 * Only whole numbers above zero count as a limit: 8000 stays 8000, while 0, -1, 1.5 and the text
 * "8000" all give null.
 */
const tokenCount = (value: unknown) => (Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : null);

export const readFolders = (body: unknown) =>
  readList(body, 'folders', (entry): FolderRecord | null => {
    const named = readNamed(entry);
    return named && { ...named, scope: readScope(entry.scope) };
  });

/**
 * Needs only the id, which is what `GrantsEditor` passes on to withdraw a grant.
 */
export const readGrants = (body: unknown) =>
  readList(body, 'grants', ({ id, subjectUserId, subjectGroupId }): AdminGrant | null =>
    typeof id === 'string'
      ? { id, subjectUserId: textOrNull(subjectUserId), subjectGroupId: textOrNull(subjectGroupId) }
      : null,
  );

export const readGroups = (body: unknown) =>
  readList(body, 'groups', (entry): GroupRecord | null => {
    const named = readNamed(entry);
    // A missing count becomes 0, which `audienceOf` takes for a department with nobody in it.
    return named && { ...named, members: typeof entry.members === 'number' ? entry.members : 0 };
  });

/**
 * Unlike `readNamed`, asks only for an id: a person without a name stays in the list, and
 * `personName` then falls back on the email.
 */
export const readUsers = (body: unknown) =>
  readList(body, 'users', ({ id, email, name, role, banned, createdAt }): UserRecord | null =>
    typeof id === 'string'
      ? {
          ...{ id, email: textOrNull(email) ?? '', name: textOrNull(name) ?? '' },
          ...{ role: readRoleValue(role), banned: banned === true, createdAt: textOrNull(createdAt) },
        }
      : null,
  );

/** How many there are, also of those that the list leaves out. */
function readUserTotal(body: unknown): number | null {
  const { total } = asJsonObject(body);
  // Null means that the server gave no total, which is not the same as 0.
  return typeof total === 'number' ? total : null;
}

/** The people of the organisation, as far as the server lists them. */
export const readPeople = (body: unknown) => ({ list: readUsers(body), total: readUserTotal(body) });

/**
 * A name of blanks alone counts as none; otherwise the name is returned as it stands, with its
 * outer spaces.
 */
export const personName = ({ name, email }: Pick<UserRecord, 'name' | 'email'>) => (name.trim() ? name : email);
