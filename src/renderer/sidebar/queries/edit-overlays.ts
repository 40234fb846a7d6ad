import type { QueryClient } from '@tanstack/react-query';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import { lastFetchMark, pageMark } from './fetch-marks.ts';
import { findThreads, overwriteOlderPages } from './list-changes.ts';
import { SERVER_THREADS_KEY, type ServerThreads } from './server-threads.ts';

/** What lists show of an edit before the server's own lists do. */
export type ThreadOverlay = Partial<Pick<ThreadView, 'pinned_at' | 'archived_at' | 'group_id' | 'unread'>>;
type OverlayField = keyof ThreadOverlay;

/** What the person is told when an edit fails. One record for several requests: it is told once. */
export interface EditFailure {
  readonly title: string;
  /** In place of the title alone, each time that chats turn out to be unchanged: which they are. */
  tell?(unchanged: readonly string[]): void;
}

/** What somebody has to hear of a chat that wasn't changed. */
export interface LostEdit {
  readonly id: string;
  readonly failure: EditFailure;
}

/** Which edit a field shows: the latest that has touched it. */
interface Claim {
  /** Of two edits, the later one has the greater number. */
  readonly edit: number;
  /** What the edit asks the server to change; empty where it asks for nothing. */
  readonly patched: readonly (keyof ThreadPatch)[];
  readonly failure: EditFailure | null;
}

export interface PendingEntry {
  readonly overlay: ThreadOverlay;
  /** The chat as the server last told of it; null when it never did. */
  readonly row: ThreadView | null;
  /** What the edits before the latest have shown: lists may come to know of them first. */
  readonly earlier: readonly ThreadOverlay[];
  readonly claims: Partial<Readonly<Record<OverlayField, Claim>>>;
}

/** By chat. */
export type PendingEntries = ReadonlyMap<string, PendingEntry>;

export interface NewEdit extends Pick<Claim, 'patched' | 'failure'> {
  readonly ids: readonly string[];
  readonly overlay: ThreadOverlay;
  /** For chats that may be on no list any more. */
  readonly rows?: ReadonlyMap<string, ThreadView> | undefined;
}

/** The edits that are shown, and that the server's lists don't have yet. */
export interface PendingEdits extends Observable<{ readonly entries: PendingEntries }> {
  /** Shows an edit. Gives its number. */
  claim(edit: NewEdit): number;
  /** Ends the claims that are picked. Gives what has to be told of those that have changed something. */
  release(ids: readonly string[], pick: (claim: Claim) => boolean): readonly LostEdit[];
  /** The server has made these edits, up to this one: they end once all lists on show are newer. */
  settle(ids: readonly string[], upTo?: number): void;
  /** The chats that the server has moved, and that wait for lists to be read whole. */
  moved(): readonly string[];
}

interface Settled {
  readonly ids: readonly string[];
  readonly upTo: number;
  /** Whatever was fetched later knows of the edit. */
  readonly since: number;
  /** A chat that has moved may be on any page. */
  readonly moved: boolean;
}

let lastEdit = 0;

function createPendingEdits(cache: QueryClient): PendingEdits {
  const store = createObservable<{ readonly entries: PendingEntries }>({ entries: new Map() });
  let settled: readonly Settled[] = [];
  let stopWatching: (() => void) | null = null;

  function change(
    ids: readonly string[],
    changed: (entry: PendingEntry | undefined, id: string) => PendingEntry | null,
  ) {
    const entries = new Map(store.state.entries);
    for (const id of ids) {
      const entry = changed(entries.get(id), id);
      if (entry) entries.set(id, entry);
      else entries.delete(id);
    }
    store.set({ entries });
  }

  function release(ids: readonly string[], pick: (claim: Claim) => boolean): readonly LostEdit[] {
    const lost: LostEdit[] = [];
    const touched = ids.filter((id) => claimsOf(store.state.entries.get(id)).some(([, claim]) => pick(claim)));
    if (touched.length === 0) return lost;
    change(touched, (entry, id) => {
      if (!entry) return null;
      const all = claimsOf(entry);
      const kept = all.filter(([, claim]) => !pick(claim));
      const changes = ([field, claim]: [OverlayField, Claim]) =>
        pick(claim) && entry.row?.[field] !== entry.overlay[field];
      const failures = new Set(all.filter(changes).map(([, { failure }]) => failure));
      for (const failure of failures) if (failure) lost.push({ id, failure });
      if (kept.length === 0) return null;
      const overlay = Object.fromEntries(kept.map(([field]) => [field, entry.overlay[field]]));
      return { ...entry, overlay, claims: Object.fromEntries(kept) };
    });
    return lost;
  }

  /** Ends what the lists on show know of by now. */
  function look(): void {
    const known = listsKnow(cache);
    const isKnown = ({ since, moved }: Settled) => since < (moved ? known.everywhere : known.atTop);
    const done = settled.filter(isKnown);
    if (done.length === 0) return;
    settled = settled.filter((waiting) => !isKnown(waiting));
    if (settled.length === 0) {
      stopWatching?.();
      stopWatching = null;
    }
    for (const { ids, upTo, since } of done) {
      const { entries } = store.state;
      const overlays = new Map(ids.map((id) => [id, overlayUpTo(entries.get(id), upTo)]));
      overwriteOlderPages(cache, overlays, since);
      release(ids, ({ edit }) => edit <= upTo);
    }
  }

  return Object.assign(store, {
    release,
    claim({ ids, overlay, rows, ...claimed }: NewEdit) {
      lastEdit += 1;
      const claim: Claim = { edit: lastEdit, ...claimed };
      const claims = Object.fromEntries(Object.keys(overlay).map((field) => [field, claim]));
      const listed = findThreads(cache, new Set(ids));
      change(ids, (entry, id) => ({
        overlay: { ...entry?.overlay, ...overlay },
        row: listed.get(id) ?? entry?.row ?? rows?.get(id) ?? null,
        earlier: entry ? [...entry.earlier, entry.overlay] : [],
        claims: { ...entry?.claims, ...claims },
      }));
      return lastEdit;
    },
    settle(ids: readonly string[], upTo = lastEdit) {
      const fields = ids.flatMap((id) => Object.keys(overlayUpTo(store.state.entries.get(id), upTo)));
      if (fields.length === 0) return;
      const moved = fields.some((field) => field !== 'unread');
      settled = [...settled, { ids, upTo, since: lastFetchMark(), moved }];
      stopWatching ??= cache.getQueryCache().subscribe(look);
      look();
    },
    moved: () => settled.flatMap(({ ids, moved }) => (moved ? ids : [])),
  });
}

function claimsOf(entry: PendingEntry | undefined): readonly [OverlayField, Claim][] {
  return Object.entries(entry?.claims ?? {}) as [OverlayField, Claim][];
}

function overlayUpTo(entry: PendingEntry | undefined, upTo: number): ThreadOverlay {
  const fields = claimsOf(entry).filter(([, { edit }]) => edit <= upTo);
  return Object.fromEntries(fields.map(([field]) => [field, entry?.overlay[field]]));
}

/** What was known at the server before these fetches is in all lists on show: on their first pages, and on all of them. */
function listsKnow(cache: QueryClient): { readonly atTop: number; readonly everywhere: number } {
  const shown = cache.getQueryCache().findAll({ queryKey: SERVER_THREADS_KEY, type: 'active' });
  const marks = shown.map(({ state }) => {
    const { pages } = (state.data as ServerThreads | undefined) ?? { pages: [] };
    const isAtRest = state.status === 'success' && state.fetchStatus === 'idle';
    return isAtRest ? pages.map(pageMark) : [0];
  });
  return { atTop: Math.min(...marks.map(([first = 0]) => first)), everywhere: Math.min(...marks.flat()) };
}

const byCache = new WeakMap<QueryClient, PendingEdits>();

export function pendingEditsOf(cache: QueryClient): PendingEdits {
  const known = byCache.get(cache) ?? createPendingEdits(cache);
  byCache.set(cache, known);
  return known;
}

/** A chat as lists show it, from whichever list has it. */
export function cachedRow(cache: QueryClient, id: string): ThreadView | null {
  return cachedRows(cache, [id]).get(id) ?? null;
}

export function cachedRows(cache: QueryClient, ids: readonly string[]): ReadonlyMap<string, ThreadView> {
  const { entries } = pendingEditsOf(cache).state;
  const listed = findThreads(cache, new Set(ids));
  return new Map(
    ids.flatMap((id) => {
      const row = listed.get(id) ?? entries.get(id)?.row;
      return row ? [[id, { ...row, ...entries.get(id)?.overlay }]] : [];
    }),
  );
}
