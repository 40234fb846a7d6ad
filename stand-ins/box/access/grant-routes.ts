/*
 * Lists, adds and removes the grants of one entry in a given collection. Every handler first asks
 * managedEntry for the entry, which gives either the entry or a finished refusal that is passed on
 * as it is. Only then are the grants read or written, so somebody who may not manage the entry
 * learns nothing about them.
 */
import { z } from 'zod';
import { accessGrantSchema } from '../../../src/contract/connectors.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, type RouteMaker, refuse } from '../checked-routes.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { type Collection, openCatalogue } from './catalogue.ts';
import { managedEntry } from './managing.ts';

const grantSchema = z.object({
  id: z.string(),
  subjectUserId: z.string().nullable(),
  subjectGroupId: z.string().nullable(),
});

/** How the entries of a group are given to further people and groups. */
export function grantRoutes({ database }: BoxParts, collection: Collection, admitted: RouteMaker['forPeople']): Routes {
  const path = `/${WIRE_VERSION}/admin/${collection}/{id}/grants`;
  const entries = openCatalogue(database, collection);
  // The aliases turn the column names into those of the answer's schema. Oldest grant first.
  const grantsOf = (entryId: string) =>
    database.all<z.infer<typeof grantSchema>>(
      `SELECT id, person_id AS subjectUserId, group_id AS subjectGroupId FROM grants
       WHERE entry_id = ? ORDER BY rowid`,
      entryId,
    );

  return {
    [`GET ${path}`]: admitted({ answer: z.object({ grants: z.array(grantSchema) }) }, ({ person, params }) => {
      const entry = managedEntry(database, person, entries, params.id);
      return entry instanceof ReadyReply ? entry : { grants: grantsOf(entry.id) };
    }),

    [`POST ${path}`]: admitted(
      { body: accessGrantSchema, answer: grantSchema, status: 201 },
      ({ person, params, body }) => {
        // A subject left out becomes null, the same value the table holds, so the comparisons
        // below need only one notion of absence.
        const { subjectUserId = null, subjectGroupId = null } = body;
        const entry = managedEntry(database, person, entries, params.id);
        if (entry instanceof ReadyReply) return entry;
        if (entry.scope.kind === 'personal') return refuse(400, 'personal_scope_not_grantable');
        if (entry.scope.kind === 'box') return refuse(400, 'invalid_request', { message: 'everybody sees it already' });
        // Refuses when both are null or both are set: with only a user the comparison is false ===
        // true, and the request goes on.
        if ((subjectUserId === null) === (subjectGroupId === null)) return refuse(400, 'exactly_one_subject');
        const subject = subjectUserId
          ? database.first('SELECT id FROM people WHERE id = ?', subjectUserId)
          : database.first('SELECT id FROM groups WHERE id = ?', subjectGroupId);
        if (!subject) return refuse(400, 'unknown_subject');
        // Both ids are compared, and the unused one matches as null. A grant to user u1 is thus a
        // duplicate only of another grant to u1, not of one to a group that u1 belongs to.
        const isGiven = grantsOf(entry.id).some(
          (grant) => grant.subjectUserId === subjectUserId && grant.subjectGroupId === subjectGroupId,
        );
        if (isGiven) return refuse(409, 'conflict');
        const grant = { id: newIdentifier(), subjectUserId, subjectGroupId };
        database.run(
          'INSERT INTO grants VALUES (?, ?, ?, ?, ?, ?)',
          grant.id,
          entry.id,
          subjectUserId,
          subjectGroupId,
          person.id,
          Date.now(),
        );
        return grant;
      },
    ),

    [`DELETE ${path}/{grantId}`]: admitted({ status: 204 }, ({ person, params }) => {
      const entry = managedEntry(database, person, entries, params.id);
      if (entry instanceof ReadyReply) return entry;
      // The entry's id is part of the condition, so a grant of another entry can't be removed
      // through this path; it gives 404 like an unknown one.
      const removed = database.run('DELETE FROM grants WHERE id = ? AND entry_id = ?', params.grantId ?? '', entry.id);
      return removed > 0 ? undefined : refuse(404, 'not_found');
    }),
  };
}
