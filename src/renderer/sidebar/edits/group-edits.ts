/*
 * Creates, renames, recolors, reorders and deletes the chat groups of the sidebar, and holds the
 * request that opens the dialog for a new one. Changes to groups that exist go through
 * changeAtOnce, which shows the change at once, asks the main process, and then either writes it
 * into the query cache or takes it back with a toast. Creation waits for the answer instead,
 * because the id comes with it, and only then adds the group to the cache. Deletion also holds an
 * overlay on the group's chats until the answer is in.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import {
  THREAD_GROUP_NAME_MAX,
  THREAD_GROUPS_MAX,
  type ThreadGroupColor,
  threadGroupColors,
} from '../../../contract/thread-limits.ts';
import type { Result } from '../../../shared/result.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import {
  byPosition,
  type ChangeGroups,
  cachedGroups,
  showGroupChange,
  THREAD_GROUPS_KEY,
  threadGroupsQuery,
} from '../queries/chat-groups.ts';
import { pendingEditsOf } from '../queries/edit-overlays.ts';
import { refreshServerThreads } from '../queries/list-refresh.ts';
import { SERVER_THREADS_KEY, type ServerThreads } from '../queries/server-threads.ts';
import { holdOverlay } from './patch-threads.ts';

type Groups = readonly ThreadGroupView[];

/** Null for what can't be one. */
export function groupName(text: string): string | null {
  // The length is that of the trimmed text, so spaces around a name don't count, and a name of
  // exactly THREAD_GROUP_NAME_MAX passes.
  const name = text.trim();
  return name === '' || name.length > THREAD_GROUP_NAME_MAX ? null : name;
}

/** One that no group has yet. */
function freshColor(groups: Groups): ThreadGroupColor {
  const isFree = (color: ThreadGroupColor) => !groups.some((group) => group.color === color);
  // Once every color is taken they repeat by the number of groups: with six colors and seven
  // groups, 7 % 6 = 1 gives the second. 'gray' is reached only with an empty list of colors.
  return threadGroupColors.find(isFree) ?? threadGroupColors[groups.length % threadGroupColors.length] ?? 'gray';
}

/**
 * Keyed by the reason of a refusal. For a reason that isn't here, complain shows the text its
 * caller gave.
 */
const NOTICES: Readonly<Record<string, string>> = {
  group_limit_reached: `Не больше ${THREAD_GROUPS_MAX} групп`,
  unreachable: 'Нет связи с сервером',
  not_found: 'Группа уже удалена',
  group_not_found: 'Группа уже удалена',
};

function complain(reason: string, otherwise: string, again?: () => void): void {
  // Trying again can't help a group that is gone, so no retry is offered then.
  const isGone = reason === 'not_found' || reason === 'group_not_found';
  const action = again && !isGone && { label: 'Повторить', onClick: again };
  toast({ variant: 'destructive', title: NOTICES[reason] ?? otherwise, ...(action && { action }) });
}

interface NewGroup {
  readonly name: string;
  readonly color: ThreadGroupColor;
}

/** The groups that there were when the server was last asked for a new one and didn't say that it had made it. */
const unanswered = new WeakMap<QueryClient, ReadonlySet<string>>();

/** Null when there is none; the person has been told why. */
export async function createGroup(
  cache: QueryClient,
  { name: given, color }: NewGroup,
): Promise<ThreadGroupView | null> {
  const name = groupName(given);
  if (name === null) return null;
  // A try after a failure first looks for the group that the failed one may have made. Without
  // this, a lost answer would lead to two equal groups.
  const made = (await madeBefore(cache, { name, color })) ?? (await requestGroup(cache, { name, color }));
  if (!made) return null;
  // A read that began before the group was made could otherwise land later and overwrite the list
  // without it.
  await cache.cancelQueries({ queryKey: THREAD_GROUPS_KEY });
  // The group may be cached already, since madeBefore reads the list anew. Filtering by id keeps
  // it from being there twice.
  cache.setQueryData<Groups>(THREAD_GROUPS_KEY, (groups = []) =>
    byPosition([...groups.filter(({ id }) => id !== made.id), made]),
  );
  return made;
}

async function requestGroup(cache: QueryClient, group: NewGroup): Promise<ThreadGroupView | null> {
  if (groupLimitReached(cache)) return null;
  // Taken before the call: a group that is missing here but listed later must have appeared since.
  const known = new Set(cachedGroups(cache).map(({ id }) => id));
  const made = await bridge().chat.createThreadGroup(group).catch(refusalOf);
  if (made.ok) return made.value;
  unanswered.set(cache, known);
  complain(made.reason, 'Не удалось создать группу');
  return null;
}

/** The server may have made the group although its answer never came. */
async function madeBefore(cache: QueryClient, { name, color }: NewGroup): Promise<ThreadGroupView | null> {
  const known = unanswered.get(cache);
  if (!known) return null;
  // If the list can't be read, the note in unanswered stays and createGroup goes on to ask for the
  // group.
  const groups = await cache.fetchQuery(threadGroupsQuery).catch(() => null);
  if (!groups) return null;
  unanswered.delete(cache);
  // With known ids {a} and a list of a and b, b is taken for the lost group only if its name and
  // color are those asked for now.
  return groups.find((group) => !known.has(group.id) && group.name === name && group.color === color) ?? null;
}

function groupLimitReached(cache: QueryClient): boolean {
  const reached = cachedGroups(cache).length >= THREAD_GROUPS_MAX;
  if (reached) complain('group_limit_reached', '');
  return reached;
}

export function renameGroup(cache: QueryClient, id: string, text: string): void {
  const name = groupName(text);
  const group = cachedGroups(cache).find((known) => known.id === id);
  // An invalid name, an unknown group and an unchanged name all end here, without a call or a
  // toast.
  if (name === null || !group || group.name === name) return;
  // Looks the group up again when pressed, so it does nothing if the group has left the list by
  // then.
  const again = () => renameGroup(cache, id, name);
  void updateGroup(cache, group, { name }, { failure: 'Не удалось переименовать группу', again });
}

export function recolorGroup(cache: QueryClient, id: string, color: ThreadGroupColor): void {
  const group = cachedGroups(cache).find((known) => known.id === id);
  if (group && group.color !== color)
    void updateGroup(cache, group, { color }, { failure: 'Не удалось сменить цвет группы' });
}

function updateGroup(
  cache: QueryClient,
  { id }: ThreadGroupView,
  change: Partial<NewGroup>,
  onFailure: Pick<GroupChange, 'failure' | 'again'>,
) {
  return changeAtOnce(cache, {
    // Touches only the changed fields of the one group, so it can be applied to a newer list
    // without undoing what else changed there.
    change: (groups) => groups.map((group) => (group.id === id ? { ...group, ...change } : group)),
    call: () => bridge().chat.updateThreadGroup(id, change),
    ...onFailure,
  });
}

/** Up by a negative number of places. */
export function shiftGroupBy(cache: QueryClient, id: string, places: number): void {
  const groups = cachedGroups(cache);
  const from = groups.findIndex((group) => group.id === id);
  // An unknown id gives -1, and a step past either end gives an index outside the list. Both read
  // undefined, and nothing moves.
  const [moved, other] = [groups[from], groups[from + places]];
  if (!moved || !other) return;
  // The two groups swap places: for a, b, c, moving c by -1 gives from = 2 and the order a, c, b.
  const order = groups
    .with(from, other)
    .with(from + places, moved)
    .map((group) => group.id);
  const placeOf = (group: ThreadGroupView) => {
    const place = order.indexOf(group.id);
    // A group that was added after the order was worked out isn't in it and goes behind the rest:
    // with three ids in the order, it gets position 3.
    return place === -1 ? order.length : place;
  };
  void changeAtOnce(cache, {
    change: (known) => byPosition(known.map((group) => ({ ...group, position: placeOf(group) }))),
    call: () => bridge().chat.reorderThreadGroups(order),
    failure: 'Не удалось изменить порядок групп',
  });
}

interface GroupChange {
  /** Done again to each list that is read meanwhile. */
  readonly change: ChangeGroups;
  call(): Promise<Result<unknown>>;
  readonly failure: string;
  /** Offered after a failure, where the person would have to write something again. */
  readonly again?: () => void;
}

/** Shows a change of the groups before the server has answered. Tells whether it has agreed. */
async function changeAtOnce(cache: QueryClient, { change, call, failure, again }: GroupChange): Promise<boolean> {
  // With no list in the cache there is nothing to show the change on, so the server isn't asked
  // either.
  if (!cache.getQueryData(THREAD_GROUPS_KEY)) return false;
  const end = showGroupChange(change);
  const answer = await call().catch(refusalOf);
  // It may have begun before the change.
  const isBeingRead = cache.isFetching({ queryKey: THREAD_GROUPS_KEY }) > 0;
  if (isBeingRead) await cache.cancelQueries({ queryKey: THREAD_GROUPS_KEY });
  // Written before end() takes the shown change away; the other way round, lists would fall back
  // to the old state for a moment.
  if (answer.ok) cache.setQueryData<Groups>(THREAD_GROUPS_KEY, (groups) => groups && change(groups));
  end();
  // Makes up for the read cancelled above. After a refusal, the list here may differ from the
  // server's, so it is read again too.
  if (isBeingRead || !answer.ok) void cache.invalidateQueries({ queryKey: THREAD_GROUPS_KEY });
  if (!answer.ok) complain(answer.reason, failure, again);
  return answer.ok;
}

/**
 * Replaced with a new Set at each change; the one in place is never altered.
 */
const beingDeleted = createObservable<{ readonly ids: ReadonlySet<string> }>({ ids: new Set() });

/** The groups whose deletion is under way: they may come back. */
export function useGroupsBeingDeleted(): ReadonlySet<string> {
  return useSelected(beingDeleted, ({ ids }) => ids);
}

/** Its chats stay, in no group. */
export async function deleteGroup(cache: QueryClient, id: string): Promise<void> {
  beingDeleted.set({ ids: new Set([...beingDeleted.state.ids, id]) });
  // The chats are collected before the group goes, and show as ungrouped from now on. Only
  // group_id is overlaid, so a pin stays.
  const overlay = holdOverlay(cache, threadsInGroup(cache, id), { group_id: null });
  const deleted = await changeAtOnce(cache, {
    change: (groups) => groups.filter((group) => group.id !== id),
    call: () => bridge().chat.deleteThreadGroup(id),
    failure: 'Не удалось удалить группу',
  });
  if (deleted) {
    overlay.settle();
    // The overlay has only stood in for what the server did to the chats, so their lists have to
    // be read again.
    refreshServerThreads(cache);
  } else {
    overlay.drop();
  }
  // Starts from the present state, since other deletions may have begun or ended during the wait:
  // if a ends while b is under way, {a, b} becomes {b}.
  beingDeleted.set({ ids: new Set([...beingDeleted.state.ids].filter((other) => other !== id)) });
}

/** With those that are on their way there. */
function threadsInGroup(cache: QueryClient, group: string): readonly string[] {
  // Matches each cached query whose key begins with this one. Those without data yet count as
  // empty.
  const lists = cache.getQueriesData<ServerThreads>({ queryKey: SERVER_THREADS_KEY });
  const threads = lists.flatMap(([, list]) => list?.pages.flatMap(({ items }) => items) ?? []);
  const listed = threads.flatMap(({ id, group_id }) => (group_id === group ? id : []));
  const arriving = [...pendingEditsOf(cache).state.entries].flatMap(([id, { overlay }]) =>
    overlay.group_id === group ? id : [],
  );
  // A chat can be on several lists, or both listed and arriving, but its id is wanted once.
  return [...new Set([...listed, ...arriving])];
}

export interface NewGroupRequest {
  /** Proposed first. */
  readonly color: ThreadGroupColor;
  then?(group: ThreadGroupView): void;
}

const asked = createObservable<{ readonly request: NewGroupRequest | null }>({ request: null });

/** What the dialog for a new group is open for. */
export function useNewGroupRequest(): NewGroupRequest | null {
  return useSelected(asked, ({ request }) => request);
}

export const closeNewGroup = () => asked.set({ request: null });

/** Opens the dialog for a new group. `then` runs once there is one. */
export function askNewGroup(cache: QueryClient, then?: NewGroupRequest['then']): void {
  // Checked again in requestGroup, as the number of groups may grow while the dialog is open.
  if (groupLimitReached(cache)) return;
  asked.set({ request: { color: freshColor(cachedGroups(cache)), ...(then && { then }) } });
}
