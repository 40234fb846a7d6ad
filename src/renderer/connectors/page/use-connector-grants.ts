/*
 * Reads the grants of a connector whose scope is a group, and hands them out with a function to
 * read them again. Reading happens on mount, when the connector or its group changes, and on a
 * `box-back` notice.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { bridge } from '../../page-bridge.ts';
import { callAdmin } from '../../settings/administration/call-admin.ts';
import type { GrantsLoad } from '../../settings/administration/grants.ts';
import { readGrants } from '../../settings/administration/records.ts';
import type { ConnectorRecord } from '../connector-records.ts';

const LOADING: GrantsLoad = { state: 'loading' };

/** Who else may use a department's connector; nothing is read of one that everybody has. */
export function useConnectorGrants(record: ConnectorRecord | null): {
  readonly grants: GrantsLoad;
  readonly reread: () => Promise<void>;
} {
  const id = record?.id;
  const groupId = record?.scope.kind === 'group' ? record.scope.groupId : null;
  const [known, setKnown] = useState<{ readonly groupId: string | null; readonly grants: GrantsLoad } | null>(null);
  // Numbers the requests, so that a slow earlier answer can't replace a later one: if 1 arrives
  // after 2 was sent, it is dropped.
  const asked = useRef(0);
  const reread = useCallback(async () => {
    if (id === undefined || groupId === null) return;
    asked.current += 1;
    const mine = asked.current;
    const result = await callAdmin('connectorGrants', { params: { id } });
    if (mine !== asked.current) return;
    const grants: GrantsLoad = result.ok
      ? { state: 'ready', list: readGrants(result.value) }
      : { state: 'failed', reason: `Выданные доступы не приехали: ${result.message}` };
    setKnown({ groupId, grants });
  }, [id, groupId]);
  useEffect(() => void reread(), [reread]);
  // The effect returns what `onStateNotice` gives back, which React runs as the cleanup.
  useEffect(() => bridge().chat.onStateNotice(({ kind }) => kind === 'box-back' && void reread()), [reread]);
  // Grants kept for another group are not shown. With no group nothing is read, and the state
  // stays `loading`.
  return { grants: known?.groupId === groupId ? known.grants : LOADING, reread };
}
