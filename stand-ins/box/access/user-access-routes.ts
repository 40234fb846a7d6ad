/*
 * Answers an administrator's question about one person with the groups, skills, models and
 * connectors within that person's reach, each with the sources that give access. The person is
 * looked up first, and the access functions are then built for that id, not for the administrator
 * who asks. Skills come from the person's shelf, which already carries sources; models and
 * connectors are filtered from their whole catalogues.
 */
import { z } from 'zod';
import { GROUP_LEVELS } from '../../../src/contract/groups.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { openConnectors } from '../connectors/connector-catalogue.ts';
import { groupsOf } from '../groups/membership.ts';
import { openModels, workingProviders } from '../models/model-catalogue.ts';
import { shelfOf } from '../skills/shelf.ts';
import { accessOf, accessSourceSchema } from './access-of.ts';
import type { Entry } from './catalogue.ts';

/**
 * One shape serves all kinds of record; the optional fields are filled only where they apply, such
 * as shadowed for skills and blocked for models.
 */
const recordsSchema = z.array(
  z.object({
    id: z.string(),
    name: z.string(),
    kind: z.string().optional(),
    shadowed: z.boolean().optional(),
    blocked: z.literal('provider_off').optional(),
    sources: z.array(accessSourceSchema).readonly(),
  }),
);

const userAccessSchema = z.object({
  user: z.object({ id: z.string(), email: z.string(), name: z.string(), role: z.string(), banned: z.boolean() }),
  groups: z.array(z.object({ id: z.string(), name: z.string(), level: z.enum(GROUP_LEVELS) })),
  skills: recordsSchema,
  models: recordsSchema,
  /** The box has no catalogue of prompts. */
  prompts: recordsSchema,
  connectors: recordsSchema,
});

interface UserRow {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly role: string;
  readonly banned: number;
}

/** Tells an administrator what somebody can use, and why. */
export function userAccessRoutes({ database, routes }: BoxParts): Routes {
  return {
    [`GET /${WIRE_VERSION}/admin/users/{userId}/access`]: routes.forAdministrators(
      { answer: userAccessSchema },
      ({ params }) => {
        const user = database.first<UserRow>(
          'SELECT id, email, name, role, banned FROM people WHERE id = ?',
          params.userId ?? '',
        );
        if (!user) return refuse(404, 'not_found');
        const sourcesOf = accessOf(database, user.id);
        const isOn = workingProviders(database);
        // Attaches the sources to each entry and drops those without any, since no source means no
        // access. The optional second function adds fields of one collection, as the models do
        // with their kind. A model whose provider is off stays in the list, marked as blocked; for
        // one that is on, the key is absent.
        const seen = <Details>(entries: readonly Entry<Details>[], more = (_: Entry<Details>): object => ({})) =>
          entries
            .map((entry) => ({ id: entry.id, name: entry.name, sources: sourcesOf(entry), ...more(entry) }))
            .filter(({ sources }) => sources.length > 0);
        // The row's banned column is a number, so it is compared with 1 to give the boolean that
        // the schema asks for.
        return {
          user: { ...user, banned: user.banned === 1 },
          groups: groupsOf(database, user.id),
          skills: shelfOf(database, user.id).map(({ id, name, sources, shadowed }) => ({
            id,
            name,
            sources,
            shadowed,
          })),
          models: seen(openModels(database).all(), ({ details }) => ({
            kind: details.kind,
            ...(!isOn(details) && { blocked: 'provider_off' }),
          })),
          prompts: [],
          connectors: seen(openConnectors(database).all()),
        };
      },
    ),
  };
}
