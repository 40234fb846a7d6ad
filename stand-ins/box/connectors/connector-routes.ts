/*
 * Answers people's requests about connectors: which ones they have, with the tools that work and
 * the state of their connection, and what they decided about single tools. Each list is put
 * together from the database on request, and nothing is kept between requests. Decisions are
 * stored by tool name, so a choice made for a whole group is first resolved into the tools that it
 * covers at that moment.
 */
import { z } from 'zod';
import { jsonObjectSchema } from '../../../src/contract/canonical-json.ts';
import { connectorAuthModes, connectorConnectionStatuses } from '../../../src/contract/connector-states.ts';
import { connectorToolGroups, toolDecisionInputSchema, toolDecisions } from '../../../src/contract/connectors.ts';
import { countSchema } from '../../../src/contract/fields.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { searchableSkills } from '../skills/shelf.ts';
import { connectionOf } from './connections.ts';
import { type ConnectorDetails, connectorsOf } from './connector-catalogue.ts';
import { connectedTools, workingTools } from './connector-tools.ts';

/** The longest that a call of a tool may take, with everything on its way. */
export const CALL_CHAIN_TIMEOUT_MS = 120_000;

/**
 * What a person's app gets to see of a connector. A tool has neither id, hash nor approval here,
 * as only working tools are listed and a decision refers to them by name.
 */
const connectorViewSchema = z.object({
  id: z.string(),
  name: z.string(),
  slug: z.string(),
  description: z.string().nullable(),
  transport: z.enum(['http', 'sse']),
  authMode: z.enum(connectorAuthModes),
  tools: z.array(
    z.object({
      name: z.string(),
      description: z.string().nullable(),
      inputSchema: jsonObjectSchema,
      alwaysAsk: z.boolean(),
      group: z.enum(connectorToolGroups),
    }),
  ),
  personalAccess: z
    .object({
      fields: z.array(
        z.object({
          id: z.string(),
          label: z.string(),
          secret: z.boolean(),
          hint: z.string(),
          /** The query parameter that holds this value in a link that the service hands out. */
          linkParam: z.string().optional(),
        }),
      ),
    })
    .nullable(),
  connection: z.object({
    status: z.enum([...connectorConnectionStatuses, 'not_connected']),
    connectedAt: z.string().nullable(),
    expiresAt: z.string().nullable(),
    valuesSet: z.boolean(),
  }),
});

/** One record for the person's list, the limit of a call and what the assistant can search. */
const connectorsSchema = z.object({
  connectors: z.array(connectorViewSchema),
  callChainTimeoutMs: z.int().positive(),
  searchableTools: countSchema,
  searchableSkills: countSchema,
});

/**
 * Shared by the route that lists decisions and the one that stores them. The first answers with
 * all that the person has stored, the second only with those it has just written.
 */
const decisionsSchema = z.object({
  decisions: z.array(z.object({ connectorId: z.string(), tool: z.string(), decision: z.enum(toolDecisions) })),
});
/**
 * Taken from the schema so that the column aliases in the query have to match what the answer
 * promises.
 */
type StoredDecision = z.infer<typeof decisionsSchema>['decisions'][number];

export function connectorRoutes({ database, routes }: BoxParts): Routes {
  // Combines three sources: the catalogue entry, the connector's working tools and this person's
  // own connection. The same connector can therefore look different to two people.
  const viewOf = ({ id, name, details }: Entry<ConnectorDetails>, personId: string) => {
    const { slug, description, transport, authMode, personalAccess } = details;
    // Stays undefined for a connector without personal fields, and both personalAccess and
    // valuesSet below depend on that. The destination is taken out here, so where a value is sent
    // doesn't reach the app.
    const fields = personalAccess?.fields.map(({ destination, ...field }) => {
      const { id: fieldId, label, secret, hint } = field;
      // Only a value sent in the query can be picked out of a link. A destination { kind: 'query',
      // name: 'token' } gives linkParam 'token', while for a bearer destination the property is
      // left out altogether.
      const linkParam = destination.kind === 'query' ? { linkParam: destination.name } : {};
      return { id: fieldId, label, secret, hint, ...linkParam };
    });
    // Null when the person has no connection, which the view shows as 'not_connected'.
    const connection = connectionOf(database, id, personId);
    // A transport other than 'sse' is shown as 'http'. The valuesSet flag needs both a connection
    // and personal fields, so a connection made by signing in at the service has it false.
    return {
      id,
      name,
      slug,
      description,
      transport: transport === 'sse' ? ('sse' as const) : ('http' as const),
      authMode,
      tools: workingTools(database, id).map(({ name, description, inputSchema, alwaysAsk, group }) => {
        // Copies just these five properties, which keeps the hash and the approval state out of
        // the answer.
        return { name, description, inputSchema, alwaysAsk, group };
      }),
      personalAccess: fields ? { fields } : null,
      connection: {
        status: connection?.status ?? ('not_connected' as const),
        connectedAt: connection?.connectedAt ?? null,
        expiresAt: null,
        valuesSet: connection !== null && fields !== undefined,
      },
    };
  };

  // The list of decisions is read without a look at the tools, so one for a tool that has gone
  // missing is still in it.
  return {
    [`GET /${WIRE_VERSION}/connectors`]: routes.forPeople({ answer: connectorsSchema }, ({ person }) => ({
      connectors: connectorsOf(database, person.id).map((connector) => viewOf(connector, person.id)),
      callChainTimeoutMs: CALL_CHAIN_TIMEOUT_MS,
      searchableTools: connectedTools(database, person.id).length,
      searchableSkills: searchableSkills(database, person.id).length,
    })),

    [`GET /${WIRE_VERSION}/connectors/tool-decisions`]: routes.forPeople({ answer: decisionsSchema }, ({ person }) => ({
      decisions: database.all<StoredDecision>(
        'SELECT connector_id AS connectorId, tool, decision FROM tool_decisions WHERE person_id = ?',
        person.id,
      ),
    })),

    [`PUT /${WIRE_VERSION}/connectors/{id}/tool-decisions`]: routes.forPeople(
      { body: toolDecisionInputSchema, answer: decisionsSchema },
      ({ person, params, body }) => {
        // Searching the person's own list gives a connector outside it the same 404 as one that
        // doesn't exist.
        const connector = connectorsOf(database, person.id).find(({ id }) => id === params.id);
        if (!connector) return refuse(404, 'not_found');
        // The body names either one tool or a group. A group covers the tools working now: one
        // approved later gets no decision from this call.
        const meant = workingTools(database, connector.id).filter((tool) =>
          'tool' in body ? tool.name === body.tool : tool.group === body.group,
        );
        // An unknown, unapproved or missing tool is an error when named, whereas a group without
        // working tools succeeds with an empty list.
        if ('tool' in body && meant.length === 0) return refuse(404, 'not_found');
        const decisions = meant.map(({ name }) => ({
          connectorId: connector.id,
          tool: name,
          decision: body.decision,
        }));
        // A group's decisions belong together, so they are written as one unit.
        database.atomically(() => {
          for (const { connectorId, tool, decision } of decisions) {
            // The values go by position and must follow the column order of tool_decisions. An
            // earlier decision for the same person, connector and tool is replaced.
            database.run(
              'INSERT OR REPLACE INTO tool_decisions VALUES (?, ?, ?, ?)',
              person.id,
              connectorId,
              tool,
              decision,
            );
          }
        });
        return { decisions };
      },
    ),
  };
}
