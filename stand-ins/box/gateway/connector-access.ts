import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { enteredValues } from '../connectors/connections.ts';
import type { ConnectorDetails } from '../connectors/connector-catalogue.ts';
import { judgeCredentials } from '../connectors/outside-services.ts';

/** What the service says to the access with which a person's call comes. */
export function accessFor(parts: BoxParts, { id, details }: Entry<ConnectorDetails>, personId: string) {
  const { authMode, secret, personalAccess } = details;
  if (authMode === 'shared') return judgeCredentials(secret ? [parts.secrets.unseal(secret.sealed)] : []);
  return personalAccess ? judgeCredentials(enteredValues(parts, id, personId)) : 'ok';
}
