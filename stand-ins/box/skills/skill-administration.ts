/*
 * Builds the routes by which people list, upload, import, edit, move and delete the skills that
 * they may manage. Helpers such as `placeFor`, `managedEntry` and `targetOfMove` settle whether
 * the person may act there; they answer either a value or a finished `ReadyReply`, which the
 * handler returns at once. Folder and name checks come next, and records are written only after
 * them, through `saveSkill` or the catalogue. `recordOf` then shapes an entry into the answer.
 */
import { z } from 'zod';
import { folderField, skillEntryUpdateSchema, skillFolderNameSchema } from '../../../src/contract/catalogue-entries.ts';
import { type ScopeRef, scopeChangeSchema, scopeRefSchema } from '../../../src/contract/scopes.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { type Entry, recordScopeSchema, scopeKey } from '../access/catalogue.ts';
import { grantRoutes } from '../access/grant-routes.ts';
import { managedEntry, mayManage, placeFor, targetOfMove } from '../access/managing.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, ReadyReply, refuse } from '../checked-routes.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { readSkillArchive, readSkillUpload } from './skill-archive.ts';
import {
  openSkillFolders,
  openSkills,
  type SkillDetails,
  type SkillPlace,
  saveSkill,
  skillsIn,
} from './skill-catalogue.ts';

const PATH = `/${WIRE_VERSION}/admin/skills`;

const skillRecordSchema = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string(),
  enabled: z.boolean(),
  folderId: z.string().nullable(),
  scope: recordScopeSchema,
  updatedAt: z.string(),
});

/**
 * Loose because the keys that are not named here are the bundle itself: the handler splits them
 * off and hands them to `readSkillUpload`. A plain object schema would strip `skillMd` and
 * `references`.
 */
const uploadSchema = z.looseObject({
  scope: scopeRefSchema.optional(),
  folderId: folderField,
  /** Only a plain no keeps what is there: a copy to one's own shelf says nothing, and replaces. */
  replace: z.boolean().optional(),
});

/**
 * Query values are text, so `replace` is the word `true` or absent; `replace=false` does not pass
 * the schema. The default is the reverse of the single upload's: without `replace`, a taken name
 * is refused.
 */
const archiveQuerySchema = z.object({
  area: z.string().min(1),
  folder: skillFolderNameSchema.optional(),
  replace: z.literal('true').optional(),
});

/** The skills that a person manages: everybody their own shelf, and some a group's or the organisation's. */
export function skillAdministration(parts: BoxParts): Routes {
  const { database, routes } = parts;
  const skills = openSkills(database);

  return {
    ...grantRoutes(parts, 'skills', routes.forPeople),

    [`GET ${PATH}`]: routes.forPeople({ answer: z.object({ skills: z.array(skillRecordSchema) }) }, ({ person }) => ({
      skills: skills
        .all()
        .filter(({ scope }) => mayManage(database, person, scope))
        .map(recordOf),
    })),

    [`POST ${PATH}`]: routes.forPeople(
      { body: uploadSchema, answer: skillRecordSchema, status: 201 },
      ({ person, body }) => {
        const { scope: named, folderId, replace, ...bundle } = body;
        const upload = readSkillUpload(bundle);
        if (!upload.ok) return refuse(400, 'invalid_request', { details: { rejected: upload.rejected } });
        const scope = placeFor(database, person, named);
        if (scope instanceof ReadyReply) return scope;
        const place: SkillPlace = { scope, folderId };
        // The folder is checked before the names, so a request wrong in both ways hears of the
        // folder. Names are looked up only for `replace: false`; when it is left out, `saveSkill`
        // replaces the skill of that name.
        const refusal =
          folderRefusal(database, place) ?? (replace === false ? takenNames(database, [upload.skill], place) : null);
        if (refusal) return refusal;
        const { skill, isNew } = saveSkill(parts, upload.skill, place, person.id);
        // The route's own status of 201 suits a new skill only, so a replaced one needs a ready
        // reply with 200.
        return isNew ? recordOf(skill) : new ReadyReply({ status: 200, body: recordOf(skill) });
      },
    ),

    [`POST ${PATH}/archive`]: routes.forPeople(
      {
        body: bytesBody,
        query: archiveQuerySchema,
        answer: z.object({ skills: z.array(skillRecordSchema) }),
        status: 201,
      },
      ({ person, body, query }) => {
        const { area, folder = '', replace } = query;
        const scope = placeFor(database, person, areaOf(area));
        if (scope instanceof ReadyReply) return scope;
        const archive = readSkillArchive(body);
        if (!archive.ok) return refuse(400, archive.error, archive.details && { details: archive.details });
        // A single skill may arrive without a folder, but two or more need one to hold them
        // together.
        if (archive.skills.length > 1 && folder === '') return refuse(400, 'folder_required');
        const taken = replace ? null : takenNames(database, archive.skills, { scope });
        if (taken) return taken;
        // The folder and the skill records are written as one unit, so a failure halfway leaves
        // neither a new empty folder nor part of the set.
        return database.atomically(() => {
          // With no folder named this is `undefined`, not null: `saveSkill` then leaves a replaced
          // skill in its folder, where null would take it out.
          const folderId = folder === '' ? undefined : folderNamed(database, folder, { scope }, person.id);
          return {
            skills: archive.skills.map((skill) =>
              recordOf(saveSkill(parts, skill, { scope, folderId }, person.id).skill),
            ),
          };
        });
      },
    ),

    [`PATCH ${PATH}/{id}`]: routes.forPeople(
      { body: skillEntryUpdateSchema, answer: skillRecordSchema },
      ({ person, params, body }) => {
        const skill = managedEntry(database, person, skills, params.id);
        if (skill instanceof ReadyReply) return skill;
        // A field left out keeps its present value. The default applies to `undefined` only, so a
        // `folderId` of null gets through and takes the skill out of its folder.
        const { name, description, scope, enabled = skill.enabled, folderId = skill.details.folderId } = body;
        // Both are read from the skill's own text on upload; changing them here would part the
        // record from its stored bundle.
        if (name !== undefined || description !== undefined) return refuse(400, 'skill_front_matter_field');
        if (scope) return refuse(400, 'scope_move_is_separate');
        const refusal = folderRefusal(database, { scope: skill.scope, folderId });
        return refusal ?? recordOf(skills.change(skill.id, { enabled, details: { ...skill.details, folderId } }));
      },
    ),

    [`PUT ${PATH}/{id}/scope`]: routes.forPeople(
      { body: scopeChangeSchema, answer: skillRecordSchema },
      ({ person, params, body }) => {
        const skill = managedEntry(database, person, skills, params.id);
        if (skill instanceof ReadyReply) return skill;
        const scope = targetOfMove(database, person, skill, body.scope);
        if (scope instanceof ReadyReply) return scope;
        // This must come before the name check, which would otherwise find the skill itself in its
        // own scope and answer 409.
        if (scopeKey(scope) === scopeKey(skill.scope)) return recordOf(skill);
        // `saveSkill` finds a skill by its name within a scope, so two of one name there would
        // leave the next upload to replace whichever comes first.
        if (skillsIn(database, scope).some(({ name }) => name === skill.name))
          return refuse(409, 'name_taken_in_target');
        // A folder belongs to one scope, so the skill leaves its folder as it moves. Both writes
        // go together; otherwise a failure between them could leave the skill pointing to a folder
        // of its former scope.
        return database.atomically(() => {
          skills.move(skill.id, scope);
          return recordOf(skills.change(skill.id, { details: { ...skill.details, folderId: null } }));
        });
      },
    ),

    [`DELETE ${PATH}/{id}`]: routes.forPeople({ status: 204 }, ({ person, params }) => {
      const skill = managedEntry(database, person, skills, params.id);
      if (skill instanceof ReadyReply) return skill;
      skills.remove(skill.id);
      return undefined;
    }),
  };
}

/**
 * Lifts `description` and `folderId` out of the details and leaves `contentHash` behind, as the
 * answer has no field for it.
 */
function recordOf({ id, name, enabled, scope, updatedAt, details }: Entry<SkillDetails>) {
  const { description, folderId } = details;
  return { id, name, description, enabled, folderId, scope, updatedAt };
}

/**
 * Any word but the two fixed ones is taken for a group's id: `personal` gives `{ kind: 'personal'
 * }`, `g7` gives `{ kind: 'group', groupId: 'g7' }`. Whether there is such a group is not looked
 * up here.
 */
const areaOf = (area: string): ScopeRef =>
  area === 'box' || area === 'personal' ? { kind: area } : { kind: 'group', groupId: area };

/**
 * Null means that the folder is acceptable, which includes having none. A folder must exist and be
 * of the same scope as the skill.
 */
function folderRefusal(database: BoxDatabase, { scope, folderId }: SkillPlace): ReadyReply | null {
  if (!folderId) return null;
  const folder = openSkillFolders(database).find(folderId);
  if (!folder) return refuse(400, 'unknown_folder');
  return scopeKey(folder.scope) === scopeKey(scope) ? null : refuse(400, 'folder_in_other_scope');
}

/**
 * Answers the whole list of clashing names at once, in the order of the upload: for `a`, `b`, `c`
 * with `b` and `c` there, the details hold `b` and `c`.
 */
function takenNames(
  database: BoxDatabase,
  uploaded: readonly { readonly name: string }[],
  { scope }: SkillPlace,
): ReadyReply | null {
  const there = new Set(skillsIn(database, scope).map(({ name }) => name));
  const taken = uploaded.map(({ name }) => name).filter((name) => there.has(name));
  return taken.length > 0 ? refuse(409, 'names_taken', { details: { skills: taken } }) : null;
}

/**
 * Takes the folder of that name in the same scope or adds one, so a second import under one name
 * does not make a second folder. The same name in another scope does not count.
 */
function folderNamed(database: BoxDatabase, name: string, { scope }: SkillPlace, authorId: string): string {
  const folders = openSkillFolders(database);
  const known = folders.all().find((folder) => folder.name === name && scopeKey(folder.scope) === scopeKey(scope));
  return (known ?? folders.add({ name, enabled: true, scope, details: null }, authorId)).id;
}
