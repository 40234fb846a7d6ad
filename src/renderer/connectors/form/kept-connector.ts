import { z } from 'zod';
import { keepDraft, keptDraft } from '../../state/kept-drafts.ts';
import { type ConnectorChanges, connectorChangesSchema } from './connector-draft.ts';
import { hasCredentials } from './draft-problems.ts';

const keptSchema = z.object({ id: z.string().nullable(), changes: connectorChangesSchema });

function keptConnector(selfId: string) {
  const { data } = keptSchema.safeParse(keptDraft(selfId, 'connector'));
  return data;
}

/** Whose settings were being changed when the sign-in ended; null for a new connector, nothing where nothing waits. */
export const keptConnectorId = (selfId: string): string | null | undefined => keptConnector(selfId)?.id;

export function keptChanges(selfId: string | null, id: string | null): ConnectorChanges | null {
  const kept = selfId === null ? undefined : keptConnector(selfId);
  return kept?.id === id ? kept.changes : null;
}

/** Null once they are saved or given up. Only one connector is kept at a time, and never a secret. */
export function keepChanges(selfId: string, id: string | null, changes: ConnectorChanges | null): void {
  if (changes !== null) keepDraft(selfId, 'connector', { id, changes: withoutSecrets(changes) });
  else if (keptConnectorId(selfId) === id) keepDraft(selfId, 'connector', null);
}

export function withoutSecrets({
  secret: _,
  oauthClientSecret: __,
  url,
  ...changes
}: ConnectorChanges): ConnectorChanges {
  return url === undefined || hasCredentials(url) ? changes : { ...changes, url };
}
