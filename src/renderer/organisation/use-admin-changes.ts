import { useRef, useState } from 'react';
import type { AdminOperation } from '../../shared/admin-operations.ts';
import { toast } from '../kit/toast-store.ts';
import { useShown } from '../state/use-shown.ts';
import { SESSION_GONE } from '../wording/catalogue-refusals.ts';
import { type AdminExtra, type AdminResult, callAdmin, lateFailure } from './call-admin.ts';

type Done = (result: AdminResult & { readonly ok: true }) => void;

export interface AdminChanges {
  /** A change is on its way: no other can begin. */
  readonly busy: boolean;
  /** What there is to say of the latest change. */
  readonly notice: string | null;
  readonly tell: (notice: string | null) => void;
  /** False when the change was refused, or none could begin. `done` comes before the lists are read anew. */
  readonly run: (operation: AdminOperation, extra?: AdminExtra, done?: Done) => Promise<boolean>;
  /** The same for a change that takes more than one request. `refused` names it to whoever has gone on elsewhere. */
  readonly work: (
    change: () => Promise<AdminResult>,
    told?: { readonly done?: Done | undefined; readonly refused?: string },
  ) => Promise<boolean>;
}

/** Lets a screen change what the server keeps, one thing after another, and has its lists read anew. */
export function useAdminChanges(reread: () => unknown): AdminChanges {
  const [busy, setBusy] = useState(false);
  const [notice, tell] = useState<string | null>(null);
  const isShown = useShown();
  const isBusy = useRef(false);
  const work: AdminChanges['work'] = async (change, { done, refused } = {}) => {
    if (isBusy.current) return false;
    isBusy.current = true;
    setBusy(true);
    tell(null);
    const result = await change();
    isBusy.current = false;
    setBusy(false);
    tell(result.ok ? null : result.message);
    // Whoever has gone on elsewhere, or is about to sign in anew, must not take the change for done.
    if (!result.ok && (!isShown.current || (refused && result.message === SESSION_GONE))) {
      const words = refused ? { title: refused, description: result.message } : { title: lateFailure(result) };
      toast({ variant: 'destructive', ...words });
    }
    if (result.ok) done?.(result);
    // A refusal may mean that somebody else was quicker; without an answer it may have been done all the same.
    reread();
    return result.ok;
  };
  return {
    busy,
    notice,
    tell,
    work,
    run: (operation, extra, done) => work(() => callAdmin(operation, extra), { done }),
  };
}
