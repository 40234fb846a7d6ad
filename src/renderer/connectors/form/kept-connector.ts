import { z } from 'zod';
import { keepDraft, keptDraft } from '../../state/kept-drafts.ts';
import { type ConnectorChanges, connectorChangesSchema } from './connector-draft.ts';
import { hasCredentials } from './draft-problems.ts';

const keptSchema = z.object({
  id: z.string().nullable(),
  changes: connectorChangesSchema,
  /** What stood in the changed fields before. */
  began: connectorChangesSchema.default({}),
});
type KeptConnector = z.infer<typeof keptSchema>;

function keptConnector(selfId: string) {
  const { data } = keptSchema.safeParse(keptDraft(selfId, 'connector'));
  return data;
}

/** Whose settings were being changed when the sign-in ended; null for a new connector, nothing where nothing waits. */
export const keptConnectorId = (selfId: string): string | null | undefined => keptConnector(selfId)?.id;

export function keptChanges(selfId: string | null, id: string | null): Omit<KeptConnector, 'id'> | null {
  const kept = selfId === null ? undefined : keptConnector(selfId);
  return kept?.id === id ? kept : null;
}

/** Null once they are saved or given up. Only one connector is kept at a time, and never a secret. */
export function keepChanges(
  selfId: string,
  id: string | null,
  changes: ConnectorChanges | null,
  began: ConnectorChanges = {},
): void {
  if (changes !== null) {
    const kept: KeptConnector = { id, changes: withoutSecrets(changes), began: withoutSecrets(began) };
    keepDraft(selfId, 'connector', kept);
  } else if (keptConnectorId(selfId) === id) keepDraft(selfId, 'connector', null);
}

export function withoutSecrets({
  secret: _,
  oauthClientSecret: __,
  url,
  ...changes
}: ConnectorChanges): ConnectorChanges {
  return url === undefined || hasCredentials(url) ? changes : { ...changes, url };
}
