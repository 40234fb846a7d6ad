/*
 * Keeps the tools that each connector's service offers and works out which of them a person's
 * assistant may use. What a service says is hashed and stored, and an approval lasts as long as
 * that hash does. A tool that is no longer offered keeps its row with a missing time, so it can
 * come back as it was. Reading goes from the stored rows to the approved and present tools, and
 * from there to those of the connectors that a person is connected to.
 */
import { createHash } from 'node:crypto';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { canonicalize, describeJsonDefect } from '../../../src/contract/canonical-json.ts';
import type { ConnectorToolGroup } from '../../../src/contract/connectors.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { connectionOf } from './connections.ts';
import { type ConnectorDetails, connectorsOf } from './connector-catalogue.ts';

/**
 * A row of connector_tools in the form the rest of the box works with: flags as booleans, times as
 * ISO text and the schema parsed.
 */
interface ConnectorTool {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly inputSchema: Record<string, unknown>;
  /** Of what the service says of the tool: an approval holds for this and nothing else. */
  readonly contentHash: string;
  readonly group: ConnectorToolGroup;
  /** Before that, the group is what the service proposes. */
  readonly groupConfirmed: boolean;
  readonly approved: boolean;
  readonly alwaysAsk: boolean;
  readonly decidedAt: string | null;
  /** Since when the service no longer offers it. */
  readonly missingSince: string | null;
}

/**
 * Has the column names as they are in the table, since the query selects everything without
 * aliases.
 */
interface Row {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly input_schema: string;
  readonly content_hash: string;
  readonly tool_group: ConnectorToolGroup;
  readonly group_confirmed: number;
  readonly approved: number;
  readonly always_ask: number;
  readonly decided_ms: number | null;
  readonly missing_ms: number | null;
}

/**
 * Keeps null apart from a time: new Date(null) would give the start of 1970 instead.
 */
const timeOf = (ms: number | null) => (ms === null ? null : new Date(ms).toISOString());

/**
 * Includes unapproved and missing tools, which takeOverTools needs in order to recognise them.
 * Ordering by rowid keeps the list in a steady order, and an update of a tool doesn't move it.
 */
export function toolsOf(database: BoxDatabase, connectorId: string): readonly ConnectorTool[] {
  return database
    .all<Row>('SELECT * FROM connector_tools WHERE connector_id = ? ORDER BY rowid', connectorId)
    .map((row) => ({
      id: row.id,
      name: row.name,
      description: row.description,
      inputSchema: JSON.parse(row.input_schema),
      contentHash: row.content_hash,
      group: row.tool_group,
      groupConfirmed: row.group_confirmed === 1,
      approved: row.approved === 1,
      alwaysAsk: row.always_ask === 1,
      decidedAt: timeOf(row.decided_ms),
      missingSince: timeOf(row.missing_ms),
    }));
}

/** What the assistant may be given. */
export function workingTools(database: BoxDatabase, connectorId: string): readonly ConnectorTool[] {
  return toolsOf(database, connectorId).filter(({ approved, missingSince }) => approved && missingSince === null);
}

/** Takes over what the service offers now. A tool that says something new of itself has to be approved again. */
export function takeOverTools(database: BoxDatabase, connectorId: string, offered: readonly Tool[]): void {
  // Read before anything is marked, and with the missing tools among them, so that a returning
  // tool is matched with its old row.
  const known = new Map(toolsOf(database, connectorId).map((tool) => [tool.name, tool]));
  // A tool that isn't proper JSON is skipped rather than failing the rest. If it was known before,
  // it counts as missing from now on.
  const tools = offered.filter((tool) => describeJsonDefect(tool) === null).map(saidOf);
  database.atomically(() => {
    // Marks everything missing first, and the loop then clears the mark for what is offered. Rows
    // already marked are left alone, so missingSince stays the time when the tool was first found
    // gone.
    database.run(
      'UPDATE connector_tools SET missing_ms = ? WHERE connector_id = ? AND missing_ms IS NULL',
      Date.now(),
      connectorId,
    );
    for (const { name, description, inputSchema, group, contentHash } of tools) {
      // A known tool keeps its id even when its content changed. For a new one `before` is
      // undefined, which equals no hash, so it goes on to the insert.
      const { id = newIdentifier(), contentHash: before } = known.get(name) ?? {};
      // Nothing new was said, so approval, confirmed group and decision time all stay, even if the
      // tool had been missing in between.
      if (before === contentHash) {
        database.run('UPDATE connector_tools SET missing_ms = NULL WHERE id = ?', id);
        continue;
      }
      // A changed tool loses its approval and confirmed group, and the proposed group takes over
      // again. Since always_ask isn't in the update, that setting survives.
      database.run(
        `INSERT INTO connector_tools (id, connector_id, name, description, input_schema, content_hash, tool_group)
         VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (connector_id, name) DO UPDATE SET description = excluded.description,
           input_schema = excluded.input_schema, content_hash = excluded.content_hash, tool_group = excluded.tool_group,
           group_confirmed = 0, approved = 0, decided_ms = NULL, missing_ms = NULL`,
        id,
        connectorId,
        name,
        description,
        JSON.stringify(inputSchema),
        contentHash,
        group,
      );
    }
  });
}

/**
 * Reduces a tool to what an approval is about. A missing description becomes empty text, as the
 * column doesn't allow null.
 */
function saidOf({ name, description = '', inputSchema, annotations = {} }: Tool) {
  const { readOnlyHint, destructiveHint } = annotations;
  // The read-only hint wins if both are set, and a tool without hints counts as 'write'.
  const group: ConnectorToolGroup = readOnlyHint ? 'read' : destructiveHint ? 'destructive' : 'write';
  const said = { name, description, inputSchema, group };
  // Covers the name, description, schema and proposed group. A new description therefore changes
  // the hash, while a change to the tool's title doesn't.
  return { ...said, contentHash: createHash('sha256').update(canonicalize(said)).digest('hex') };
}

/** A shared connector serves everybody; any other whoever has connected it. */
export const isConnected = (database: BoxDatabase, { id, details }: Entry<ConnectorDetails>, personId: string) =>
  details.authMode === 'shared' || connectionOf(database, id, personId)?.status === 'active';

/** Every tool that the person's assistant can call. */
export const connectedTools = (database: BoxDatabase, personId: string) =>
  connectorsOf(database, personId)
    .filter((connector) => isConnected(database, connector, personId))
    .flatMap((connector) => workingTools(database, connector.id).map((tool) => ({ connector, tool })));
