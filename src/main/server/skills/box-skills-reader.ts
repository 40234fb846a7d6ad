/*
 * Reads the person's skills, folders and bundles from the server and turns loosely typed answers
 * into checked records. Requests go through one helper that throws without a session or a
 * connection; each reader then decides what a status means. The catalogue and the shelf throw on
 * anything but 200, folders fall back to an empty list with a warning, and a bundle's trouble
 * comes back as a value. Entries are narrowed to those with usable keys before they are mapped, so
 * one bad entry doesn't spoil the rest.
 */
import { pathSegment } from '../../../contract/box-requests.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import {
  CLIENT_FEATURES_HEADER,
  SKILL_BINARY_FEATURE,
  type SkillBundleView,
  skillBundleViewSchema,
} from '../../../contract/skill-bundle.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import type { Logger } from '../../log/logger.ts';
import { askBox, type BoxAccess, isPassingRefusal } from '../box-fetch.ts';
import type { FetchedBundle, OfferedSkill } from './skill-source.ts';

/** A skill of the catalogue: of several records of one name, the one that counts for the person. */
interface CatalogSkill {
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
  /**
   * May be set while folder is absent; the name then has to be looked up by this id.
   */
  readonly folderId: string | null;
  /**
   * Present only when the entry gave id, name and scopeKey as strings; a partial folder is left
   * out whole.
   */
  readonly folder?: { readonly id: string; readonly name: string; readonly scopeKey: string };
  readonly scopeKey?: string;
  readonly scopeName?: string;
  readonly author?: { readonly name: string };
  readonly updatedAt: string | null;
  /**
   * Either true or absent, so a plain truthiness check is enough. The same holds for shadowed.
   */
  readonly mine?: true;
  readonly shadowed?: true;
}

/** Nobody is signed in, or not any more: that says nothing about the skills. */
export class SessionMissing extends Error {
  override readonly name = 'SessionMissing';
}

/** The skills that the server offers the person. A list that it didn't give is a failure, never an empty one. */
export interface BoxSkillsReader {
  list(): Promise<readonly CatalogSkill[]>;
  /** The same skills as the engine needs them, for one request less. */
  listOffered(): Promise<readonly OfferedSkill[]>;
  shelf(): Promise<readonly ShelfRecord[]>;
  /** Folders only arrange skills: without an answer there are none. */
  folders(): Promise<readonly SkillFolderRow[]>;
  folderNames(): Promise<ReadonlyMap<string, string>>;
  /** The record of that name that counts for the person. Never fails. */
  fetchBundle(name: string): Promise<FetchedBundle>;
  /** That very record, even when it is overridden or switched off. A refusal is for the person. */
  fetchBundleById(id: string): Promise<Result<SkillBundleView | null>>;
}

/**
 * Shown for a passing failure and for an unusable bundle alike; the log tells the two apart.
 */
export const BUNDLE_WITHHELD = 'Сервер не отдал содержимое навыка. Попробуйте ещё раз чуть позже.';

export function boxSkillsReader(access: BoxAccess, logger: Logger): BoxSkillsReader {
  // Statuses are not judged here: a 404 or a 500 comes back as an ordinary answer for the caller
  // to read.
  const get = async (path: string) => {
    const answer = await askBox(access, { path, headers: { [CLIENT_FEATURES_HEADER]: SKILL_BINARY_FEATURE } });
    // Its own error class lets callers tell a missing session from a server that failed.
    if (answer.outcome === 'no_session') throw new SessionMissing('Skill provisioning needs a session; sign in first');
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    return answer;
  };

  const readCatalog = async (): Promise<readonly unknown[]> => {
    const { status, body } = await get('/v1/skills');
    if (status !== 200) {
      // A 401 means the session was turned down, which is the same case as having none; a 500,
      // say, stays a plain Error.
      const Failure = status === 401 ? SessionMissing : Error;
      throw new Failure(`Skill catalog answered with status ${status}`);
    }
    const { skills } = asJsonObject(body);
    if (!Array.isArray(skills)) throw new Error('Skill catalog answered with an unexpected shape');
    return skills;
  };

  const folders = async () => {
    // The catch covers a missing session as well as a lost connection. The null it leaves has no
    // status, so the check below takes it as a failure too.
    const answer = await get('/v1/skill-folders').catch(() => null);
    if (answer?.status !== 200) {
      const trouble = answer ? `answered with status ${answer.status}` : 'did not answer';
      logger.warn(`Skill folders ${trouble}; showing a flat list`);
      return [];
    }
    const { folders: entries } = asJsonObject(answer.body);
    return Array.isArray(entries) ? readFolders(entries) : [];
  };

  // Inherits the fallback of folders: when they can't be read, the map is empty and skills appear
  // without folder names.
  const folderNames = async () => new Map((await folders()).map(({ id, name }) => [id, name]));

  // Has four outcomes: the bundle, null when the server has none, later when another try may work,
  // and unusable when the answer itself is no good. The subject is used for log lines only.
  const fetchBundle = async (subject: string, collection: string, key: string): Promise<FetchedBundle | 'unusable'> => {
    try {
      // The path is built inside the try, so a key that pathSegment refuses ends in the log and
      // not as a rejection.
      const { status, body } = await get(`${collection}/${pathSegment(key)}/bundle`);
      if (status === 404) return null;
      // Stays null when the status wasn't 200. That is how the wording below tells a bad status
      // from a bad shape.
      const bundle = status === 200 ? skillBundleViewSchema.safeParse(body) : null;
      if (bundle?.success) return bundle.data;
      const trouble = bundle ? 'has an unexpected shape' : `answered with status ${status}`;
      logger.warn(`${subject} ${trouble}; skipping it`);
      // A 503 gives later, while a 200 with a wrong shape gives unusable, since asking again
      // wouldn't mend it.
      return isPassingRefusal(status) ? 'later' : 'unusable';
    } catch (error) {
      logger.warn(`${subject} did not reach the box: ${messageOf(error)}`);
      return 'later';
    }
  };

  return {
    async list() {
      // The catalogue comes first: if it throws, no request for folders is made.
      const entries = await readCatalog();
      return readCatalogSkills(entries, await folderNames());
    },
    listOffered: async () => readOfferedSkills(await readCatalog()),
    async shelf() {
      const { status, body } = await get('/v1/me/skills');
      if (status !== 200) throw new Error(`Own shelf answered with status ${status}`);
      const { skills } = asJsonObject(body);
      return Array.isArray(skills) ? readShelf(skills) : [];
    },
    folders,
    folderNames,
    async fetchBundle(name) {
      const bundle = await fetchBundle(`Skill bundle "${name}"`, '/v1/skills', name);
      // For a caller by name, an unusable bundle is the same as none; later passes through, so
      // that it can be tried again.
      return bundle === 'unusable' ? null : bundle;
    },
    async fetchBundleById(id) {
      const bundle = await fetchBundle(`Skill bundle by id "${id}"`, '/v1/skills/by-id', id);
      // Both string outcomes become a refusal. A null is still a success and means that there is
      // no such record.
      return typeof bundle === 'string' ? refusal(BUNDLE_WITHHELD) : success(bundle);
    },
  };
}

/** Entries without a name are left out. */
function readCatalogSkills(
  entries: readonly unknown[],
  folderNames: ReadonlyMap<string, string>,
): readonly CatalogSkill[] {
  // An unknown folder id and an empty folder name both end as null.
  return named(entries).map(({ name, description, folderId }) => ({
    name,
    description: textOrNull(description),
    folder: (isText(folderId) && folderNames.get(folderId)) || null,
  }));
}

function readOfferedSkills(entries: readonly unknown[]): readonly OfferedSkill[] {
  // Spreading false adds nothing, so orvanta appears only when the server sent a boolean; a
  // missing value stays distinct from false.
  return named(entries).map(({ name, contentHash, orvanta }) => ({
    name,
    contentHash: textOrNull(contentHash),
    ...(typeof orvanta === 'boolean' && { orvanta }),
  }));
}

function readShelf(entries: readonly unknown[]): readonly ShelfRecord[] {
  // Required fields fall back to null, while optional ones are left out. An updatedAt of 5 becomes
  // null, but a scopeKey of 5 leaves no key.
  return identified(entries).map((entry) => {
    const { id, name, scopeKey, scopeName } = entry;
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

function readFolders(entries: readonly unknown[]): readonly SkillFolderRow[] {
  return identified(entries).map(({ id, name, scope }) => ({ id, name, scopeKey: scopeKeyOf(asJsonObject(scope)) }));
}

/** A folder without a scope belongs to the whole organisation. */
function scopeKeyOf({ kind, groupId }: JsonObject): string {
  // Kind group with groupId sales gives group:sales. Without a text groupId it falls through to
  // box, as does an unknown kind.
  if (kind === 'group' && isText(groupId)) return `group:${groupId}`;
  return kind === 'personal' ? 'personal' : 'box';
}

function named(entries: readonly unknown[]) {
  // A null entry goes through asJsonObject too and then drops out for want of a name, so the
  // filter needs no null check.
  return entries
    .map(asJsonObject)
    .filter((entry): entry is JsonObject & { name: string } => isText(entry.name) && entry.name !== '');
}

/**
 * Asks for an id as well as a name, because shelf records and folders are addressed by id.
 */
function identified(entries: readonly unknown[]) {
  return entries
    .map(asJsonObject)
    .filter((entry): entry is JsonObject & { id: string; name: string } => isText(entry.id) && isText(entry.name));
}

/**
 * Placed below the functions that use them, which works because those run only after the module
 * has loaded.
 */
const isText = (value: unknown): value is string => typeof value === 'string';
const textOrNull = (value: unknown): string | null => (isText(value) ? value : null);
