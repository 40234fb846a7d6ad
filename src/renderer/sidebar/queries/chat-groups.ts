import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { bridge } from '../../page-bridge.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { valueOrThrow } from '../../state/query-client.ts';

export const THREAD_GROUPS_KEY = ['thread-groups'] as const;

type Groups = readonly ThreadGroupView[];

const NO_GROUPS: Groups = [];

export function byPosition(groups: Groups): Groups {
  return groups.toSorted((one, other) => one.position - other.position);
}

export const threadGroupsQuery = queryOptions({
  queryKey: THREAD_GROUPS_KEY,
  async queryFn() {
    return byPosition(valueOrThrow(await bridge().chat.threadGroups()));
  },
  refetchOnWindowFocus: false,
});

export type ChangeGroups = (groups: Groups) => Groups;

/** What the server has been asked for, the latest last. The list that was read knows nothing of it. */
const changes = createObservable<{ readonly underWay: readonly ChangeGroups[] }>({ underWay: [] });

/** Shows a change of the groups until the returned function is called. */
export function showGroupChange(change: ChangeGroups): () => void {
  changes.set({ underWay: [...changes.state.underWay, change] });
  return () => changes.set({ underWay: changes.state.underWay.filter((other) => other !== change) });
}

const changed = (groups: Groups, underWay: readonly ChangeGroups[]) =>
  underWay.reduce((before, change) => change(before), groups);

/** The groups as they are shown. */
export function cachedGroups(cache: QueryClient): Groups {
  return changed(cache.getQueryData<Groups>(THREAD_GROUPS_KEY) ?? NO_GROUPS, changes.state.underWay);
}

export interface ThreadGroups {
  readonly groups: Groups;
  readonly loaded: boolean;
  /** They could not be read, and none are known from before. */
  readonly failed: boolean;
}

/** The person's groups of chats, in their order. */
export function useThreadGroups(): ThreadGroups {
  const { data, isLoadingError } = useQuery(threadGroupsQuery);
  const underWay = useSelected(changes, (state) => state.underWay);
  const groups = useMemo(() => changed(data ?? NO_GROUPS, underWay), [data, underWay]);
  return { groups, loaded: data !== undefined, failed: isLoadingError };
}
