import { useEffect, useRef } from 'react';
import { type GroupRecord, readGroups, readUsers, type UserRecord } from '../../organisation/catalogue-records.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { useSelected } from '../../state/observable.ts';
import { useAskedAgain } from '../../state/use-asked-again.ts';
import type { ConnectorList, ConnectorView } from '../connector-list.ts';
import { type ConnectorRecord, readConnectorRecords } from '../connector-records.ts';

interface ConnectorLists {
  /** What the person may use. */
  readonly known: ConnectorList['state'];
  /** What the administration knows of; null for whoever doesn't manage connectors. */
  readonly records: Pick<ReturnType<typeof useAdminList<readonly ConnectorRecord[]>>, 'value' | 'failure'>;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  /** An administrator's rows come all at once. */
  readonly isReady: boolean;
  readonly reread: () => void;
}

/** All that the tab shows, read when it opens, and again and again while some of it can't be read. */
export function useConnectorLists(connectors: ConnectorList, canManage: boolean): ConnectorLists {
  const known = useSelected(connectors, (state) => state);
  const records = useAdminList(canManage ? 'connectorsList' : null, readConnectorRecords);
  const groups = useAdminList(canManage ? 'groupsList' : null, readGroups);
  const users = useAdminList(canManage ? 'usersList' : null, readUsers);
  const reread = () => {
    for (const list of [connectors, records, groups, users]) void list.reread();
  };

  useEffect(() => void connectors.reread(), [connectors]);
  // The server asks a service anew when the person has connected it.
  const connections = known.views.map(connectionOf).join();
  const latest = useRef(connections);
  const rereadRecords = records.reread;
  useEffect(() => {
    if (latest.current !== connections) void rereadRecords();
    latest.current = connections;
  }, [connections, rereadRecords]);
  // The administrator's lists do so themselves.
  useAskedAgain(known.failure !== null, connectors.reread);

  return {
    ...{ known, records, reread },
    groups: groups.value ?? [],
    users: users.value ?? [],
    isReady: known.isRead && (!canManage || records.value !== null || records.failure !== null),
  };
}

const connectionOf = ({ id, connection: { status, connectedAt } }: ConnectorView) => `${id} ${status} ${connectedAt}`;
