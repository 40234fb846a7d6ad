/*
 * Answers people's requests about their skills: what is on offer, the whole shelf, the folders
 * they may see, a skill's bundle and the skills they have switched off. Two views of a person's
 * skills run through it: workingSkills feeds the offered list and the lookup by name, while
 * shelfOf feeds the person's own page and the lookup by id. Both lookups end in bundleOf, which
 * turns a skill that wasn't found into a 404. The preferences are read and written as one whole
 * list for a person.
 */
import { z } from 'zod';
import { skillPreferencesSchema } from '../../../src/contract/catalogue-entries.ts';
import { skillBundleViewSchema } from '../../../src/contract/skill-bundle.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import { accessOf } from '../access/access-of.ts';
import { recordScopeSchema } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { type ShelfSkill, shelfOf, switchedOff, workingSkills } from './shelf.ts';
import { openSkillFolders, storedBundle } from './skill-catalogue.ts';

const offeredSkillsSchema = z.object({
  skills: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      description: z.string(),
      folderId: z.string().nullable(),
      contentHash: z.string(),
      orvanta: z.boolean(),
    }),
  ),
});

/** They teach the application's own tools: an assistant that searches for skills is told of these all the same. */
const OWN_SKILLS: ReadonlySet<string> = new Set(['dashboard']);

/**
 * Nullable fields here aren't optional: a skill without a folder, group or author has to carry
 * null, as undefined doesn't match.
 */
const shelfSchema = z.object({
  skills: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      description: z.string(),
      folderId: z.string().nullable(),
      folder: z.object({ id: z.string(), name: z.string(), scopeKey: z.string() }).nullable(),
      scopeKey: z.string(),
      scopeName: z.string().nullable(),
      author: z.object({ name: z.string() }).nullable(),
      updatedAt: z.string(),
      mine: z.boolean(),
      shadowed: z.boolean(),
    }),
  ),
});

const foldersSchema = z.object({
  folders: z.array(z.object({ id: z.string(), name: z.string(), scope: recordScopeSchema })),
});

/**
 * Reading and writing share this path, so the two can't drift apart.
 */
const PREFERENCES_PATH = `/${WIRE_VERSION}/me/skill-prefs`;

/** The skills that a person has. */
export function skillRoutes({ blobs, database, routes }: BoxParts): Routes {
  const folders = openSkillFolders(database);
  // A group without a row gives null rather than undefined, since scopeName is nullable but not
  // optional.
  const groupName = (id: string) =>
    database.first<{ name: string }>('SELECT name FROM groups WHERE id = ?', id)?.name ?? null;

  // Takes undefined because both callers pass on what find gave them. The content hash goes out
  // with the answer and is also the key by which the stored bundle is looked up.
  const bundleOf = (skill: ShelfSkill | undefined) => {
    if (!skill) return refuse(404, 'not_found');
    const { name, details } = skill;
    const { description, contentHash } = details;
    return { name, description, content_hash: contentHash, ...storedBundle(blobs, contentHash) };
  };

  return {
    [`GET /${WIRE_VERSION}/skills`]: routes.forPeople({ answer: offeredSkillsSchema }, ({ person }) => ({
      skills: workingSkills(database, person.id).map(({ id, name, details }) => ({
        ...{ id, name, ...details },
        orvanta: OWN_SKILLS.has(name),
      })),
    })),

    [`GET /${WIRE_VERSION}/me/skills`]: routes.forPeople({ answer: shelfSchema }, ({ person }) => ({
      skills: shelfOf(database, person.id).map(({ id, name, scope, author, updatedAt, shadowed, details }) => {
        // A group's key carries its id, so two groups stay apart: groupId "g1" gives "group:g1",
        // while a personal skill gives just "personal".
        const scopeKey = scope.kind === 'group' ? `group:${scope.groupId}` : scope.kind;
        // A skill outside any folder has null here, which is handed to the lookup as undefined.
        const folder = folders.find(details.folderId ?? undefined);
        return {
          id,
          name,
          description: details.description,
          folderId: details.folderId,
          // A folder lives where its skills live.
          folder: folder && { id: folder.id, name: folder.name, scopeKey },
          scopeKey,
          scopeName: scope.kind === 'group' ? groupName(scope.groupId) : null,
          author,
          updatedAt,
          mine: scope.kind === 'personal',
          shadowed,
        };
      }),
    })),

    [`GET /${WIRE_VERSION}/skill-folders`]: routes.forPeople({ answer: foldersSchema }, ({ person }) => {
      // Called once for the person; the function it gives is then asked about each folder.
      const sourcesOf = accessOf(database, person.id);
      // One source of access is enough for a folder to be shown; a folder with none is left out
      // rather than refused.
      const seen = folders.all().filter((folder) => sourcesOf(folder).length > 0);
      return { folders: seen.map(({ id, name, scope }) => ({ id, name, scope })) };
    }),

    [`GET /${WIRE_VERSION}/skills/{name}/bundle`]: routes.forPeople(
      { answer: skillBundleViewSchema },
      ({ person, params }) => bundleOf(workingSkills(database, person.id).find(({ name }) => name === params.name)),
    ),
    [`GET /${WIRE_VERSION}/skills/by-id/{id}/bundle`]: routes.forPeople(
      { answer: skillBundleViewSchema },
      ({ person, params }) => bundleOf(shelfOf(database, person.id).find(({ id }) => id === params.id)),
    ),

    [`GET ${PREFERENCES_PATH}`]: routes.forPeople({ answer: skillPreferencesSchema }, ({ person }) => ({
      disabled: [...switchedOff(database, person.id)],
    })),
    [`PUT ${PREFERENCES_PATH}`]: routes.forPeople(
      { body: skillPreferencesSchema, answer: skillPreferencesSchema },
      ({ person, body }) => {
        // Repeats go and the first places stay: ["a", "b", "a"] is both stored and answered as
        // ["a", "b"].
        const disabled = [...new Set(body.disabled)];
        // The person is the primary key, so the new list takes the place of the old one and isn't
        // added to it. An empty list is stored as "[]" and switches everything back on.
        database.run('INSERT OR REPLACE INTO skill_choices VALUES (?, ?)', person.id, JSON.stringify(disabled));
        return { disabled };
      },
    ),
  };
}
