import { asJsonObject } from '../../../src/contract/json-object.ts';
import { type Result, refusal } from '../../../src/shared/result.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { connectionOf, enteredValues } from '../connectors/connections.ts';
import { type ConnectorDetails, connectorsOf } from '../connectors/connector-catalogue.ts';
import { isConnected, workingTools } from '../connectors/connector-tools.ts';
import { judgeCall, outsideServiceAt } from '../connectors/outside-services.ts';

/** Calls a tool by its published name. The application knows the first four refusals by their codes. */
export function callConnectorTool(
  parts: BoxParts,
  personId: string,
  published: string,
  args: unknown,
): Result<unknown> {
  const { database } = parts;
  const [, slug, name] = /^([^-]+)-(.+)$/.exec(published) ?? [];
  const connector = connectorsOf(database, personId).find(({ details }) => details.slug === slug);
  const tool = connector && workingTools(database, connector.id).find((each) => each.name === name);
  if (connector && !isConnected(database, connector, personId)) {
    return connectionOf(database, connector.id, personId)
      ? refusal(`unauthorized: the person has to connect "${connector.name}" anew.`)
      : refusal(`connector_not_connected: the person hasn't connected "${connector.name}".`);
  }
  if (!tool) return refusal(`tool_not_available: there is no tool "${published}". Look for another with search_tools.`);
  const access = accessFor(parts, connector, personId);
  if (access === 'key_rejected') return refusal(`unauthorized: "${connector.name}" rejected the key.`);
  if (access === 'limited_access' && tool.group !== 'read') {
    return refusal(`read_only_access: the key for "${connector.name}" only allows reading.`);
  }

  const given = asJsonObject(args);
  const wanted = Object.keys(asJsonObject(tool.inputSchema.properties));
  const missing = wanted.filter((field) => typeof given[field] !== 'string' || given[field].trim() === '');
  if (missing.length > 0) return refusal(`invalid_arguments: ${missing.join(', ')} must be given as text.`);
  const texts = Object.fromEntries(wanted.map((field) => [field, String(given[field])]));
  const offered = outsideServiceAt(connector.details.config.url)?.tools.find((each) => each.name === tool.name);
  return (
    offered?.run(texts, { database, personId }) ?? refusal(`service_unavailable: "${connector.name}" doesn't answer.`)
  );
}

/** What the service says to the access with which a person's call comes. */
function accessFor(parts: BoxParts, { id, details }: Entry<ConnectorDetails>, personId: string) {
  const { authMode, secret, personalAccess } = details;
  if (authMode === 'shared') return judgeCall(secret ? [parts.secrets.unseal(secret.sealed)] : []);
  return personalAccess ? judgeCall(enteredValues(parts, id, personId)) : 'ok';
}
