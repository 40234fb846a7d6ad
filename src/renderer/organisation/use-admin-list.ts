import { useCallback, useEffect, useRef, useState } from 'react';
import type { AdminOperation } from '../../shared/admin-operations.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import { bridge } from '../page-bridge.ts';
import { useAskedAgain } from '../state/use-asked-again.ts';
import { callAdmin } from './call-admin.ts';

export interface AdminList<Value> {
  /** Null until it could be read once; one that can't be read anew stays. */
  readonly value: Value | null;
  /** Why the latest reading failed. */
  readonly failure: string | null;
  readonly reread: () => Promise<void>;
  /** Takes what a change has answered for the newest reading; false when that can't be read. */
  readonly show: (body: unknown) => boolean;
}

interface ListOptions extends Pick<AdminRequest, 'params' | 'query'> {
  /** What to say when the reader has given null. */
  readonly unreadable?: string;
}

const UNREADABLE = 'Сервер ответил непонятно — возможно, он старше приложения';

/**
 * Something that the server lists, read as soon as a screen shows it, until that works, and when the server is back. What
 * it has forbidden isn't asked for again. Of several readings the one begun last holds. What is asked stays as it was at
 * first. Without an operation nothing is read: not everybody may.
 */
export function useAdminList<Value>(
  operation: AdminOperation | null,
  read: (body: unknown) => Value | null,
  options: ListOptions = {},
): AdminList<Value> {
  const [known, setKnown] = useState<Pick<AdminList<Value>, 'value' | 'failure'>>({ value: null, failure: null });
  const [isForbidden, setForbidden] = useState(false);
  const asked = useRef({ read, options });
  const tickets = useRef({ issued: 0, shown: 0 });

  const take = useCallback((ticket: number, body: unknown) => {
    const { read, options } = asked.current;
    tickets.current.shown = ticket;
    const value = read(body);
    if (value === null) setKnown((last) => ({ ...last, failure: options.unreadable ?? UNREADABLE }));
    else setKnown({ value, failure: null });
    return value !== null;
  }, []);
  const reread = useCallback(async () => {
    if (operation === null) return;
    const { params, query } = asked.current.options;
    const ticket = ++tickets.current.issued;
    const result = await callAdmin(operation, { params, query });
    if (ticket < tickets.current.shown) return;
    setForbidden(!result.ok && result.status === 403);
    if (result.ok) {
      take(ticket, result.value);
      return;
    }
    tickets.current.shown = ticket;
    setKnown(({ value }) => ({ value, failure: result.message }));
  }, [operation, take]);

  useEffect(() => void reread(), [reread]);
  useAskedAgain(known.failure !== null && !isForbidden, reread);
  useEffect(
    () => bridge().chat.onStateNotice(({ kind }) => kind === 'box-back' && !isForbidden && void reread()),
    [reread, isForbidden],
  );
  return { ...known, reread, show: (body) => take(++tickets.current.issued, body) };
}
