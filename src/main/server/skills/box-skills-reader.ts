import { pathSegment } from '../../../contract/box-requests.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import {
  CLIENT_FEATURES_HEADER,
  SKILL_BINARY_FEATURE,
  type SkillBundleView,
  skillBundleViewSchema,
} from '../../../contract/skill-bundle.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { SkillFolderRow } from '../../../shared/skill-row.ts';
import type { Logger } from '../../log/logger.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';
import {
  type CatalogSkill,
  readCatalogSkills,
  readFolders,
  readOfferedSkills,
  readShelf,
  type ShelfRecord,
} from './skill-entries.ts';
import type { OfferedSkill } from './skill-source.ts';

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
  fetchBundle(name: string): Promise<SkillBundleView | null>;
  /** That very record, even when it is overridden or switched off. Never fails. */
  fetchBundleById(id: string): Promise<SkillBundleView | null>;
}

export function boxSkillsReader(access: BoxAccess, logger: Logger): BoxSkillsReader {
  const get = async (path: string) => {
    const answer = await askBox(access, { path, headers: { [CLIENT_FEATURES_HEADER]: SKILL_BINARY_FEATURE } });
    if (answer.outcome === 'no_session') throw new Error('Skill provisioning needs a session; sign in first');
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    return answer;
  };

  const readCatalog = async (): Promise<readonly unknown[]> => {
    const { status, body } = await get('/v1/skills');
    if (status !== 200) throw new Error(`Skill catalog answered with status ${status}`);
    const { skills } = asJsonObject(body);
    if (!Array.isArray(skills)) throw new Error('Skill catalog answered with an unexpected shape');
    return skills;
  };

  const folders = async () => {
    const answer = await get('/v1/skill-folders').catch(() => null);
    if (answer?.status !== 200) {
      const trouble = answer ? `answered with status ${answer.status}` : 'did not answer';
      logger.warn(`Skill folders ${trouble}; showing a flat list`);
      return [];
    }
    const { folders: entries } = asJsonObject(answer.body);
    return Array.isArray(entries) ? readFolders(entries) : [];
  };

  const folderNames = async () => new Map((await folders()).map(({ id, name }) => [id, name]));

  const fetchBundle = async (subject: string, collection: string, key: string) => {
    try {
      const { status, body } = await get(`${collection}/${pathSegment(key)}/bundle`);
      if (status === 404) return null;
      const bundle = status === 200 ? skillBundleViewSchema.safeParse(body) : null;
      if (bundle?.success) return bundle.data;
      const trouble = bundle ? 'has an unexpected shape' : `answered with status ${status}`;
      logger.warn(`${subject} ${trouble}; skipping it`);
    } catch (error) {
      logger.warn(`${subject} did not reach the box: ${messageOf(error)}`);
    }
    return null;
  };

  return {
    async list() {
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
    fetchBundle: (name) => fetchBundle(`Skill bundle "${name}"`, '/v1/skills', name),
    fetchBundleById: (id) => fetchBundle(`Skill bundle by id "${id}"`, '/v1/skills/by-id', id),
  };
}
