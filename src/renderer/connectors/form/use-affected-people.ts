/*
 * Asks the server, once typing has paused, how many people a connector change would affect, and
 * hands the number to the form.
 */
import { useEffect, useState } from 'react';
import type { ConnectorUpdate } from '../../../contract/connectors.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import { callAdmin } from '../../organisation/call-admin.ts';
import type { ConnectorRecord } from '../connector-records.ts';

const ASK_AFTER_MS = 300;

/** How many connected people a change would have type in their data again; 0 where that can't be told. */
export function useAffectedPeople(record: ConnectorRecord | null, patch: ConnectorUpdate | null): number {
  const [affected, setAffected] = useState(0);
  const due = record?.personalAccess && (patch?.personalAccess !== undefined || patch?.config !== undefined);
  const id = due ? record.id : null;
  // A string lets the effect compare by content: a new patch object with the same values doesn't
  // restart the wait.
  const body = JSON.stringify({
    personalAccess: patch?.personalAccess,
    config: patch?.config,
    authMode: patch?.authMode,
  });
  useEffect(() => {
    if (id === null) return;
    // Clearing the timer can't stop a request already sent; this flag keeps its late answer from
    // overwriting a newer one.
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const result = await callAdmin('connectorImpact', { params: { id }, body: JSON.parse(body) });
      const { affected: count } = asJsonObject(result.ok && result.value);
      if (isCurrent) setAffected(typeof count === 'number' ? count : 0);
    }, ASK_AFTER_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [id, body]);
  // The state may still hold the count of an earlier change.
  return id === null ? 0 : affected;
}
