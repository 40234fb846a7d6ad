import { type CallToolResult, ErrorCode, McpError } from '@modelcontextprotocol/sdk/types.js';
import { asJsonObject } from '../../../src/contract/json-object.ts';
import { type Result, refusal, success } from '../../../src/shared/result.ts';
import type { BoxParts } from '../box-parts.ts';
import { connectionOf } from '../connectors/connections.ts';
import { connectorsOf } from '../connectors/connector-catalogue.ts';
import { CALL_CHAIN_TIMEOUT_MS } from '../connectors/connector-routes.ts';
import { isConnected, workingTools } from '../connectors/connector-tools.ts';

/** The application gives up a little later. */
const LONGEST_CALL_MS = CALL_CHAIN_TIMEOUT_MS - 10_000;

/** Calls a tool by its published name. The application knows the first four refusals by their codes. */
export async function callConnectorTool(
  { database, services }: BoxParts,
  personId: string,
  published: string,
  args: unknown,
): Promise<Result<CallToolResult>> {
  const [, slug, name] = /^([^-]+)-(.+)$/.exec(published) ?? [];
  const connector = connectorsOf(database, personId).find(({ details }) => details.slug === slug);
  const tool = connector && workingTools(database, connector.id).find((each) => each.name === name);
  if (connector && !isConnected(database, connector, personId)) {
    return connectionOf(database, connector.id, personId)
      ? refusal(`unauthorized: the person has to connect "${connector.name}" anew.`)
      : refusal(`connector_not_connected: the person hasn't connected "${connector.name}".`);
  }
  if (!tool) return refusal(`tool_not_available: there is no tool "${published}". Look for another with search_tools.`);

  const call = { name: tool.name, arguments: { ...asJsonObject(args) } };
  const answer = await services.callFor(
    personId,
    connector,
    (client) => client.callTool(call, undefined, { timeout: LONGEST_CALL_MS }).catch(refusalInWords),
    LONGEST_CALL_MS,
  );
  if (answer.ok) return success(answer.value as CallToolResult);
  if (answer.reason === 'unauthorized') return refusal(`unauthorized: "${connector.name}" rejected the access.`);
  if (answer.reason === 'forbidden' && tool.group !== 'read') {
    return refusal(`read_only_access: the access to "${connector.name}" only allows reading.`);
  }
  return refusal(`service_unavailable: "${connector.name}" doesn't answer as it should (${answer.reason}).`);
}

/** What a service says against a call is for the model to read; without an answer there is nothing to read. */
function refusalInWords(error: unknown): CallToolResult {
  const isAnswer =
    error instanceof McpError && ![ErrorCode.RequestTimeout, ErrorCode.ConnectionClosed].includes(error.code);
  if (!isAnswer) throw error;
  return { content: [{ type: 'text', text: error.message }], isError: true };
}
