import { queryOptions, useQuery } from '@tanstack/react-query';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import { bridge } from '../../page-bridge.ts';
import { valueOrThrow } from '../../state/query-client.ts';

export const THREAD_GROUPS_KEY = ['thread-groups'] as const;

const NO_GROUPS: readonly ThreadGroupView[] = [];

export function byPosition(groups: readonly ThreadGroupView[]): readonly ThreadGroupView[] {
  return groups.toSorted((one, other) => one.position - other.position);
}

export const threadGroupsQuery = queryOptions({
  queryKey: THREAD_GROUPS_KEY,
  async queryFn() {
    return byPosition(valueOrThrow(await bridge().chat.threadGroups()));
  },
  refetchOnWindowFocus: false,
});

export interface ThreadGroups {
  readonly groups: readonly ThreadGroupView[];
  readonly loaded: boolean;
  /** They could not be read, and none are known from before. */
  readonly failed: boolean;
}

/** The person's groups of chats, in their order. */
export function useThreadGroups(): ThreadGroups {
  const { data, isLoadingError } = useQuery(threadGroupsQuery);
  return { groups: data ?? NO_GROUPS, loaded: data !== undefined, failed: isLoadingError };
}
