/*
 * Keeps the grants of every listed model in one map and hands out a lookup by id. A new `models`
 * array starts a new read through `loadGrants`, and what comes back is merged with the map before
 * it. A model without an entry is told as loading.
 */
import { useEffect, useState } from 'react';
import { callAdmin } from '../administration/call-admin.ts';
import { type GrantsLoad, loadGrants } from '../administration/grants.ts';
import { type ModelRecord, readGrants } from '../administration/records.ts';

/** Tells the grants of a model. They are read as often as the models; what can't be read anew stays. */
export function useModelGrants(models: readonly ModelRecord[] | null): (modelId: string) => GrantsLoad {
  const [known, setKnown] = useState<ReadonlyMap<string, GrantsLoad>>(new Map());
  useEffect(() => {
    // Without this flag, a slow answer for an earlier list could overwrite that of a later one.
    let isLatest = true;
    void loadGrants(fetchGrants, models ?? []).then((read) => {
      // Only ids of this read are carried over, so a model that has left the list drops out of the
      // map.
      if (isLatest) setKnown((earlier) => new Map([...read].map(([id, load]) => [id, newest(load, earlier.get(id))])));
    });
    return () => {
      isLatest = false;
    };
  }, [models]);
  return (modelId) => known.get(modelId) ?? { state: 'loading' };
}

async function fetchGrants(id: string): Promise<GrantsLoad> {
  const result = await callAdmin('modelGrants', { params: { id } });
  return result.ok ? { state: 'ready', list: readGrants(result.value) } : { state: 'failed', reason: result.message };
}

/**
 * Ready, then failed: the ready list stays. Failed twice: the later reason is told.
 */
const newest = (read: GrantsLoad, earlier: GrantsLoad | undefined) =>
  read.state === 'failed' && earlier?.state === 'ready' ? earlier : read;
