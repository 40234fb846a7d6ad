import { useMemo, useState } from 'react';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import type { ConnectorRecord } from '../connector-records.ts';
import { type ConnectorChanges, type ConnectorDraft, draftFromRecord, emptyConnectorDraft } from './connector-draft.ts';
import { keepChanges, keptChanges, withoutSecrets } from './kept-connector.ts';

interface Unsaved {
  readonly changes: ConnectorChanges;
  /** The record as it was when the editing began: what others save meanwhile doesn't change the form. */
  readonly base: ConnectorRecord | null;
  /** What changed fields held still earlier: before the sign-in ended in the middle of the editing. */
  readonly began?: ConnectorChanges;
  /** The record that a save has made old: the form shows what was saved until it is read anew. */
  readonly outdated?: ConnectorRecord | null;
}

export interface UnsavedConnector {
  readonly draft: ConnectorDraft;
  /** Null while nobody edits it. */
  readonly unsaved: Unsaved | null;
  /** Something would be lost. */
  readonly isDirty: boolean;
  readonly change: (change: ConnectorChanges) => void;
  readonly drop: () => void;
  /** The same as soon as the record has been read anew; until then, the one given is what further changes begin from. */
  readonly saved: (record: ConnectorRecord) => void;
}

interface UnsavedConnectorOptions {
  /** Null for a new connector. */
  readonly id: string | null;
  readonly record: ConnectorRecord | null;
  readonly selfId: string | null;
}

/** What is typed about a connector. The same person finds it again after their sign-in has ended. */
export function useUnsavedConnector(options: UnsavedConnectorOptions): UnsavedConnector {
  const { id, record, selfId } = options;
  const kept = useMemo(() => keptChanges(selfId, id), [selfId, id]);
  const [made, setMade] = useState<Unsaved | null>();
  const isRead = made?.outdated !== undefined && made.outdated !== record;
  const unsaved: Unsaved | null = made === undefined ? kept && { ...kept, base: record } : isRead ? null : made;
  const base = unsaved?.base ?? record;
  const stored = base ? draftFromRecord(base) : emptyConnectorDraft();
  const isDirty = unsaved !== null && unsaved.outdated === undefined && differs(unsaved.changes, stored);

  const drop = () => {
    setMade(null);
    if (selfId !== null) keepChanges(selfId, id, null);
  };
  useUnsaved(isDirty, drop);

  return {
    draft: { ...stored, ...unsaved?.changes },
    unsaved,
    isDirty,
    change(change) {
      const changes = { ...unsaved?.changes, ...change };
      const began = unsaved?.began ?? {};
      setMade({ changes, base, began });
      const before = Object.fromEntries(Object.entries(stored).filter(([key]) => key in changes));
      if (selfId !== null) keepChanges(selfId, id, differs(changes, stored) ? changes : null, { ...before, ...began });
    },
    drop,
    saved(stored) {
      // A key that the server has now is neither kept here nor sent again.
      const sealed = { secretReplacing: false, oauthClientSecretReplacing: false };
      const changes = { ...withoutSecrets(unsaved?.changes ?? {}), ...sealed };
      setMade(unsaved && { changes, base: stored, outdated: record });
      if (selfId !== null) keepChanges(selfId, id, null);
    },
  };
}

const differs = (
  { secretReplacing: _, oauthClientSecretReplacing: __, ...changes }: ConnectorChanges,
  stored: ConnectorDraft,
) =>
  Object.entries(changes).some(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(stored[key as keyof ConnectorDraft]),
  );
