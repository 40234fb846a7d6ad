import type { QueryClient } from '@tanstack/react-query';
import { THREAD_SECTION_GROUP_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import { pendingEditsOf } from '../queries/pending-edits.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { patchThreads, type ThreadPatchRequest } from './patch-threads.ts';

/** A chat, and where lists have it. */
export interface PlacedThread {
  readonly id: string;
  readonly pinned: boolean;
  readonly groupId: string | null;
}

type Move = Pick<ThreadPatchRequest, 'patch' | 'overlay'>;

export function placedThread(cache: QueryClient, { id, server }: SidebarRow): PlacedThread {
  // The server may not know the chat yet.
  const { pinned_at = null, group_id = null } = { ...server, ...pendingEditsOf(cache).state.entries.get(id)?.overlay };
  return { id, pinned: pinned_at !== null, groupId: group_id };
}

/** What brings a chat into a section; null when it is there. Lists show what the server does besides: it unpins what joins a group. */
export function moveInto({ pinned, groupId }: PlacedThread, section: string): Move | null {
  if (section === 'pinned') {
    return pinned ? null : { patch: { pinned: true }, overlay: { pinned_at: Date.now(), archived_at: null } };
  }
  if (section === 'ungrouped') {
    if (!pinned && groupId === null) return null;
    return {
      patch: { ...(groupId !== null && { group_id: null }), ...(pinned && { pinned: false }) },
      overlay: { ...(groupId !== null && { group_id: null }), ...(pinned && { pinned_at: null }) },
    };
  }
  const group = groupOfSection(section);
  return group === null || (!pinned && groupId === group) ? null : groupMove(group);
}

/** Null takes chats out of their groups. */
export function groupMove(group: string | null): Move {
  if (group === null) return { patch: { group_id: null }, overlay: { group_id: null } };
  return { patch: { group_id: group }, overlay: { group_id: group, pinned_at: null } };
}

function groupOfSection(section: string): string | null {
  return section.startsWith(THREAD_SECTION_GROUP_PREFIX) ? section.slice(THREAD_SECTION_GROUP_PREFIX.length) : null;
}

export function moveThreadInto(cache: QueryClient, thread: PlacedThread, section: string): void {
  const move = moveInto(thread, section);
  const title = section === 'pinned' ? 'Не удалось закрепить чат' : 'Не удалось переместить чат';
  if (move) void patchThreads(cache, { ids: [thread.id], ...move, failure: { title } });
}

export function takeOutOfGroup(cache: QueryClient, { id, groupId }: PlacedThread): void {
  if (groupId === null) return;
  void patchThreads(cache, { ids: [id], ...groupMove(null), failure: { title: 'Не удалось убрать чат из группы' } });
}

export function setPinned(cache: QueryClient, id: string, pinned: boolean): void {
  void patchThreads(cache, {
    ids: [id],
    patch: { pinned },
    overlay: pinned ? { pinned_at: Date.now(), archived_at: null } : { pinned_at: null },
    failure: { title: pinned ? 'Не удалось закрепить чат' : 'Не удалось открепить чат' },
  });
}
