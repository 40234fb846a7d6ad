/*
 * Lets administrators see a connector's tools, decide on each and confirm all their groups at
 * once. The list also tells how many tools a person may face at worst, compared with a limit. An
 * approval first asks the service for its current tools and takes them over, then checks that the
 * tool is still the one the administrator saw. Only after that is the decision stored.
 */
import { z } from 'zod';
import { connectorToolGroups, toolPatchSchema } from '../../../src/contract/connectors.ts';
import { countSchema } from '../../../src/contract/fields.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { connectorsOf, openConnectors } from './connector-catalogue.ts';
import { takeOverTools, toolsOf, workingTools } from './connector-tools.ts';
import { connectedPeople, isSame, tryConnector } from './probe-connector.ts';

const PATH = `/${WIRE_VERSION}/admin/connectors/{id}/tools`;
/** Among more tools than this the assistant no longer chooses well. */
const APPROVED_LIMIT = 60;
/** An approval doesn't wait long for a service that is slow to say what it approves. */
const LOOK_TIMEOUT_MS = 3000;

const toolSchema = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string().nullable(),
  approved: z.boolean(),
  decidedAt: z.string().nullable(),
  missingSince: z.string().nullable(),
  contentHash: z.string(),
  alwaysAsk: z.boolean(),
  group: z.enum(connectorToolGroups),
  groupConfirmed: z.boolean(),
});

/**
 * Going over the limit is only reported here; it doesn't stop an approval.
 */
const toolListSchema = z.object({
  tools: z.array(toolSchema),
  approvedWorstCase: countSchema,
  approvedLimit: countSchema,
  overLimit: z.boolean(),
});

/** Which of a connector's tools people get. */
export function toolAdministration(parts: BoxParts): Routes {
  const { database, routes } = parts;
  const connectors = openConnectors(database);

  /** What whoever can use the most connectors has to choose from. */
  const worstCase = () => {
    // Counted for each person who isn't banned, over the connectors found for them. If three
    // people come to 12, 40 and 61 tools, the answer is 61, which is over the limit of 60.
    const people = database.all<{ id: string }>('SELECT id FROM people WHERE NOT banned');
    const counts = people.map(({ id }) =>
      connectorsOf(database, id).reduce((sum, connector) => sum + workingTools(database, connector.id).length, 0),
    );
    // The 0 is for when there is nobody to count: the maximum of nothing would be -Infinity.
    return Math.max(0, ...counts);
  };

  /** What the service says of its tools may have changed since it was last asked. */
  const lookAgain = async (id: string) => {
    const connector = connectors.find(id);
    if (!connector) return;
    const { tools } = await tryConnector(parts, connector, connectedPeople(parts, id), LOOK_TIMEOUT_MS);
    // The connector may have been changed or removed while the service was answering. Its tools
    // are taken over only if it is still the same; without an answer the stored ones stay.
    const now = connectors.find(id);
    if (tools && now && isSame(connector, now)) takeOverTools(database, id, tools);
  };

  return {
    [`GET ${PATH}`]: routes.forAdministrators({ answer: toolListSchema }, ({ params }) => {
      const connector = connectors.find(params.id);
      if (!connector) return refuse(404, 'not_found');
      const approvedWorstCase = worstCase();
      return {
        tools: toolsOf(database, connector.id).map(({ inputSchema: _, ...tool }) => tool),
        approvedWorstCase,
        approvedLimit: APPROVED_LIMIT,
        overLimit: approvedWorstCase > APPROVED_LIMIT,
      };
    }),

    [`PATCH ${PATH}/{toolId}`]: routes.forAdministrators(
      { body: toolPatchSchema, answer: toolSchema },
      async ({ params, body }) => {
        const { id = '', toolId } = params;
        // Searches only within the connector of the path, so a tool's id under another connector
        // isn't found.
        const find = () => toolsOf(database, id).find((tool) => tool.id === toolId);
        // Only an approval waits for the service; withdrawing one or changing a group works on
        // what is stored.
        if (body.approved) await lookAgain(id);
        // Must come after the look at the service, which may have changed the stored tool or
        // marked it as missing.
        const tool = find();
        if (!tool) return refuse(404, 'not_found');
        // A hash that wasn't sent defaults to the stored one, so the comparison below then passes.
        // A sent hash ties the decision to the content the administrator had before them.
        const { contentHash = tool.contentHash, approved, alwaysAsk = tool.alwaysAsk, group } = body;
        if (contentHash !== tool.contentHash) return refuse(409, 'tool_changed');
        // Only approving is refused for a missing tool; its approval can still be withdrawn.
        if (approved && tool.missingSince) return refuse(409, 'tool_missing');
        // What wasn't sent keeps its value. The time of decision moves only when approved was
        // sent, even if it stays the same. Sending a group also confirms it, and nothing here
        // takes that back.
        database.run(
          `UPDATE connector_tools SET approved = ?, always_ask = ?, tool_group = ?, group_confirmed = ?,
             decided_ms = CASE WHEN ? THEN ? ELSE decided_ms END
           WHERE id = ?`,
          Number(approved ?? tool.approved),
          Number(alwaysAsk),
          group ?? tool.group,
          Number(group !== undefined || tool.groupConfirmed),
          Number(approved !== undefined),
          Date.now(),
          tool.id,
        );
        // Read again to answer with what is now stored. Nothing is awaited since the tool was
        // found, so it is still there.
        return find()!;
      },
    ),

    [`POST ${PATH}/confirm-groups`]: routes.forAdministrators({ status: 204 }, ({ params }) => {
      const connector = connectors.find(params.id);
      if (!connector) return refuse(404, 'not_found');
      // Confirms the groups as they stand, for all the connector's tools, approved or not.
      database.run('UPDATE connector_tools SET group_confirmed = 1 WHERE connector_id = ?', connector.id);
      return undefined;
    }),
  };
}
