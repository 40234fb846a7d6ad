/*
 * Lets people list, add, rename, move and delete the skill folders that they may manage. Each
 * route that writes first settles the person's right to the folder or place, then looks for
 * conflicts, and only then changes anything. The helpers for rights give back either what was
 * asked for or a `ReadyReply`, which is passed on at once as the answer. Folders and skills are
 * separate entries joined by `folderId`, so moving or deleting touches both, within one
 * transaction.
 */
import { z } from 'zod';
import { skillFolderCreateSchema, skillFolderRenameSchema } from '../../../src/contract/catalogue-entries.ts';
import { countSchema } from '../../../src/contract/fields.ts';
import { scopeChangeSchema } from '../../../src/contract/scopes.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { type Entry, type RecordScope, recordScopeSchema, scopeKey } from '../access/catalogue.ts';
import { managedEntry, mayManage, placeFor, targetOfMove } from '../access/managing.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { openSkillFolders, openSkills, skillsIn } from './skill-catalogue.ts';

const PATH = `/${WIRE_VERSION}/admin/skill-folders`;

const folderSchema = z.object({ id: z.string(), name: z.string(), scope: recordScopeSchema });

/** A folder and its skills live in one place and move together. */
export function folderAdministration({ database, routes }: BoxParts): Routes {
  const folders = openSkillFolders(database);
  const skills = openSkills(database);
  const skillsOf = (folderId: string) => skills.all().filter(({ details }) => details.folderId === folderId);
  // The same name may be used again in another scope. Scopes are compared by key because they are
  // objects. `except` leaves out the folder that is being renamed.
  const nameIsTaken = (name: string, scope: RecordScope, except?: string) =>
    folders
      .all()
      .some((folder) => folder.id !== except && folder.name === name && scopeKey(folder.scope) === scopeKey(scope));

  return {
    [`GET ${PATH}`]: routes.forPeople({ answer: z.object({ folders: z.array(folderSchema) }) }, ({ person }) => ({
      folders: folders
        .all()
        .filter(({ scope }) => mayManage(database, person, scope))
        .map(recordOf),
    })),

    [`POST ${PATH}`]: routes.forPeople(
      { body: skillFolderCreateSchema, answer: folderSchema, status: 201 },
      ({ person, body }) => {
        const { name } = body;
        const scope = placeFor(database, person, body.scope);
        if (scope instanceof ReadyReply) return scope;
        if (nameIsTaken(name, scope)) return refuse(409, 'conflict');
        return recordOf(folders.add({ name, enabled: true, scope, details: null }, person.id));
      },
    ),

    [`PATCH ${PATH}/{id}`]: routes.forPeople(
      { body: skillFolderRenameSchema, answer: folderSchema },
      ({ person, params, body }) => {
        const folder = managedEntry(database, person, folders, params.id);
        if (folder instanceof ReadyReply) return folder;
        // Its own id is passed, so renaming a folder to the name it already has is no conflict.
        if (nameIsTaken(body.name, folder.scope, folder.id)) return refuse(409, 'conflict');
        return recordOf(folders.change(folder.id, { name: body.name }));
      },
    ),

    [`GET ${PATH}/{id}/scope`]: routes.forPeople(
      { answer: z.object({ skills: countSchema, grants: countSchema }) },
      ({ person, params }) => {
        const folder = managedEntry(database, person, folders, params.id);
        if (folder instanceof ReadyReply) return folder;
        const grants = skillsOf(folder.id).map(({ id }) =>
          database.first<{ count: number }>('SELECT count(*) AS count FROM grants WHERE entry_id = ?', id),
        );
        // There is one row for each skill, so the length counts skills: three of them with 2, 0
        // and 3 grants give `{ skills: 3, grants: 5 }`.
        return { skills: grants.length, grants: grants.reduce((sum, row) => sum + (row?.count ?? 0), 0) };
      },
    ),

    [`PUT ${PATH}/{id}/scope`]: routes.forPeople(
      { body: scopeChangeSchema, answer: folderSchema },
      ({ person, params, body }) => {
        const folder = managedEntry(database, person, folders, params.id);
        if (folder instanceof ReadyReply) return folder;
        const { id, name } = folder;
        const scope = targetOfMove(database, person, folder, body.scope);
        if (scope instanceof ReadyReply) return scope;
        // Has to come before the check of the name, which would otherwise find this very folder in
        // its own place and refuse.
        if (scopeKey(scope) === scopeKey(folder.scope)) return recordOf(folder);
        if (nameIsTaken(name, scope)) return refuse(409, 'folder_name_taken', { details: { name } });
        const there = new Set(skillsIn(database, scope).map((skill) => skill.name));
        // One clashing skill stops the whole move, and the answer names all that clash.
        const taken = skillsOf(id).filter((skill) => there.has(skill.name));
        if (taken.length > 0) {
          return refuse(409, 'skill_names_taken', { details: { skills: taken.map((skill) => skill.name) } });
        }
        // Together or not at all, so no skill is left in another scope than its folder. The folder
        // is read again for the answer, as `folder` still has the old scope.
        return database.atomically(() => {
          for (const skill of skillsOf(id)) skills.move(skill.id, scope);
          folders.move(id, scope);
          return recordOf(folders.find(id)!);
        });
      },
    ),

    [`DELETE ${PATH}/{id}`]: routes.forPeople(
      { query: z.object({ withSkills: z.literal('true').optional() }), status: 204 },
      ({ person, params, query }) => {
        const folder = managedEntry(database, person, folders, params.id);
        if (folder instanceof ReadyReply) return folder;
        const held = skillsOf(folder.id);
        // A folder with skills is deleted only when the query says `withSkills=true`. Otherwise
        // the answer tells how many there are; an empty folder needs no such word.
        if (held.length > 0 && !query.withSkills) {
          return refuse(409, 'folder_not_empty', { details: { skills: held.length } });
        }
        return database.atomically(() => {
          for (const { id } of held) skills.remove(id);
          folders.remove(folder.id);
          return undefined;
        });
      },
    ),
  };
}

/**
 * Keeps just the fields of `folderSchema`; `enabled` and `details` stay inside.
 */
const recordOf = ({ id, name, scope }: Entry) => ({ id, name, scope });
