import { useCallback, useEffect, useRef, useState } from 'react';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import { callAdmin } from './call-admin.ts';

interface AdminList<Value> {
  /** Null until it could be read once; one that can't be read anew stays. */
  readonly value: Value | null;
  /** Why the latest reading failed. */
  readonly failure: string | null;
  readonly reread: () => Promise<void>;
}

/** Something that the server lists, read as soon as a screen shows it. Of several readings the one begun last holds. */
export function useAdminList<Value>(operation: AdminOperation, read: (body: unknown) => Value): AdminList<Value> {
  const [known, setKnown] = useState<Pick<AdminList<Value>, 'value' | 'failure'>>({ value: null, failure: null });
  const reader = useRef(read);
  const tickets = useRef({ issued: 0, shown: 0 });
  const reread = useCallback(async () => {
    tickets.current.issued += 1;
    const ticket = tickets.current.issued;
    const result = await callAdmin(operation);
    if (ticket < tickets.current.shown) return;
    tickets.current.shown = ticket;
    if (result.ok) setKnown({ value: reader.current(result.value), failure: null });
    else setKnown(({ value }) => ({ value, failure: result.message }));
  }, [operation]);
  useEffect(() => void reread(), [reread]);
  return { ...known, reread };
}
