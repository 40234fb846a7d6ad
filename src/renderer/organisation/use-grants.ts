/*
 * Loads the grants of the department-owned records in a list and returns a function that looks
 * them up by record id. Each new list or operation starts a fresh round of requests, whose answers
 * are stored together once the last has come.
 */
import { useEffect, useState } from 'react';
import { callAdmin } from './call-admin.ts';
import { type CatalogRecord, readGrants } from './catalogue-records.ts';
import type { GrantsLoad } from './grants.ts';

type GrantsOperation = 'modelGrants' | 'skillGrants' | 'connectorGrants';

/** Tells the grants of a record. They are read as often as the records; what can't be read anew stays. */
export function useGrants(
  operation: GrantsOperation,
  records: readonly Pick<CatalogRecord, 'id' | 'scope'>[] | null,
): (recordId: string) => GrantsLoad {
  const [known, setKnown] = useState<ReadonlyMap<string, GrantsLoad>>(new Map());
  // Runs again whenever the records array is a different object, even with equal contents. An
  // array built anew on each render would therefore keep the requests going without end.
  useEffect(() => {
    let isLatest = true;
    // No other record than a department's can be granted.
    const owned = (records ?? []).filter(({ scope }) => scope.kind === 'group');
    // The new map holds only the ids of this round, so records that have left the list are
    // forgotten.
    void Promise.all(owned.map(async ({ id }) => [id, await loadGrants(operation, id)] as const)).then((read) => {
      if (isLatest) setKnown((earlier) => new Map(read.map(([id, load]) => [id, newest(load, earlier.get(id))])));
    });
    // Answers of a round that has been replaced, or that outlives the component, are ignored.
    return () => {
      isLatest = false;
    };
  }, [operation, records]);
  // Also the answer for a record that isn't a department's.
  return (recordId) => known.get(recordId) ?? { state: 'loading' };
}

/**
 * A refusal becomes a value, not a rejection, so it doesn't cost the other records in Promise.all
 * their grants.
 */
async function loadGrants(operation: GrantsOperation, id: string): Promise<GrantsLoad> {
  const result = await callAdmin(operation, { params: { id } });
  return result.ok
    ? { state: 'ready', list: readGrants(result.value) }
    : { state: 'failed', reason: `Выданные доступы не приехали: ${result.message}` };
}

/**
 * Ready and then failed keeps the old list; failed and then failed takes the new reason.
 */
const newest = (read: GrantsLoad, earlier: GrantsLoad | undefined) =>
  read.state === 'failed' && earlier?.state === 'ready' ? earlier : read;
