import { useMemo, useState } from 'react';
import type { ConnectorRecord } from '../connector-records.ts';
import type { ConnectorRow } from '../rows/connector-rows.ts';

interface Page {
  readonly row: ConnectorRow;
  /** Null where the administration didn't tell of it. */
  readonly record: ConnectorRecord | null;
}

interface OpenPageInputs {
  readonly rows: readonly ConnectorRow[];
  readonly records: readonly ConnectorRecord[] | null;
  /** The lists are there. */
  readonly isReady: boolean;
  /** Somebody has written on the page. */
  readonly isUnsaved: boolean;
}

/** The connector whose page is open, until it leaves the list; but nobody's writing goes with it. */
export function useOpenPage(first: () => string | null, { rows, records, isReady, isUnsaved }: OpenPageInputs) {
  const [id, choose] = useState(first);
  const found = useMemo((): Page | null => {
    const row = rows.find((known) => known.id === id);
    return row ? { row, record: records?.find((known) => known.id === id) ?? null } : null;
  }, [rows, records, id]);
  const [page, show] = useState(found);
  const isKept = found === null && isUnsaved && page?.row.id === id;
  if (isReady && !isKept && page !== found) show(found);
  if (isReady && !isKept && found === null && id !== null) choose(null);
  return { page, choose };
}
