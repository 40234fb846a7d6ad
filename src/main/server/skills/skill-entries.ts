/*
 * Turns untyped entries of server lists into typed skills, shelf records and folders, without any
 * requests of its own. Each reader first drops entries that lack the keys it relies on, then
 * copies the known fields one by one, so unknown fields never pass through. A wrong type costs the
 * field and not the entry, and the order of the entries is kept.
 */
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import type { OfferedSkill } from './skill-source.ts';

/** A skill of the catalogue: of several records of one name, the one that counts for the person. */
export interface CatalogSkill {
  readonly name: string;
  readonly description: string | null;
  /** The folder's name. */
  readonly folder: string | null;
}

/** One record of the person's shelf, which also holds those that another of the same name overrides. */
export interface ShelfRecord {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly folderId: string | null;
  /**
   * All three parts or nothing: a folder without a scopeKey, for example, is left out and folderId
   * is read on its own.
   */
  readonly folder?: { readonly id: string; readonly name: string; readonly scopeKey: string };
  readonly scopeKey?: string;
  readonly scopeName?: string;
  readonly author?: { readonly name: string };
  readonly updatedAt: string | null;
  /**
   * Never false: a mine of false or of any other value leaves the key out.
   */
  readonly mine?: true;
  readonly shadowed?: true;
}

const isText = (value: unknown): value is string => typeof value === 'string';
const textOrNull = (value: unknown): string | null => (isText(value) ? value : null);

/** Entries without a name are left out. */
export function readCatalogSkills(
  entries: readonly unknown[],
  folderNames: ReadonlyMap<string, string>,
): readonly CatalogSkill[] {
  // The lookup is tried only for a text id; a miss gives undefined, which the || turns into null.
  return named(entries).map(({ name, description, folderId }) => ({
    name,
    description: textOrNull(description),
    folder: (isText(folderId) && folderNames.get(folderId)) || null,
  }));
}

export function readOfferedSkills(entries: readonly unknown[]): readonly OfferedSkill[] {
  // A contentHash of 7 becomes null, yet the skill stays in the list. orvanta is copied for both
  // true and false, and is missing otherwise.
  return named(entries).map(({ name, contentHash, orvanta }) => ({
    name,
    contentHash: textOrNull(contentHash),
    ...(typeof orvanta === 'boolean' && { orvanta }),
  }));
}

export function readShelf(entries: readonly unknown[]): readonly ShelfRecord[] {
  return identified(entries).map((entry) => {
    const { id, name, scopeKey, scopeName } = entry;
    // A folder or an author that is no object, such as a bare string, leaves no fields to read and
    // is dropped without a check of its own.
    const folder = asJsonObject(entry.folder);
    const author = asJsonObject(entry.author);
    return {
      id,
      name,
      description: textOrNull(entry.description),
      folderId: textOrNull(entry.folderId),
      ...(isText(folder.id) &&
        isText(folder.name) &&
        isText(folder.scopeKey) && { folder: { id: folder.id, name: folder.name, scopeKey: folder.scopeKey } }),
      ...(isText(scopeKey) && { scopeKey }),
      ...(isText(scopeName) && { scopeName }),
      ...(isText(author.name) && { author: { name: author.name } }),
      updatedAt: textOrNull(entry.updatedAt),
      ...(entry.mine === true && { mine: true }),
      ...(entry.shadowed === true && { shadowed: true }),
    };
  });
}

export function readFolders(entries: readonly unknown[]): readonly SkillFolderRow[] {
  return identified(entries).map(({ id, name, scope }) => ({ id, name, scopeKey: scopeKeyOf(asJsonObject(scope)) }));
}

/** A folder without a scope belongs to the whole organisation. */
function scopeKeyOf({ kind, groupId }: JsonObject): string {
  // The prefix keeps a group's key apart from the two fixed ones: a groupId of box gives
  // group:box.
  if (kind === 'group' && isText(groupId)) return `group:${groupId}`;
  return kind === 'personal' ? 'personal' : 'box';
}

/**
 * An empty name counts as none here, because catalogue skills carry no id to tell them apart.
 */
function named(entries: readonly unknown[]) {
  return entries
    .map(asJsonObject)
    .filter((entry): entry is JsonObject & { name: string } => isText(entry.name) && entry.name !== '');
}

/**
 * Checks types only, so an empty id or name passes.
 */
function identified(entries: readonly unknown[]) {
  return entries
    .map(asJsonObject)
    .filter((entry): entry is JsonObject & { id: string; name: string } => isText(entry.id) && isText(entry.name));
}
