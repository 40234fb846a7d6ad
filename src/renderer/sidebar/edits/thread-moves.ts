/*
 * Turns moves of a chat between sidebar sections into patches for patchThreads. placedThread tells
 * where lists show the chat, moveInto compares that with the wanted section, and moveThreadInto
 * sends the resulting patch, if there is one.
 */
import type { QueryClient } from '@tanstack/react-query';
import { THREAD_SECTION_GROUP_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import type { ThreadPatch } from '../../../contract/threads.ts';
import { pendingEditsOf } from '../queries/edit-overlays.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { patchThreads } from './patch-threads.ts';

/** A chat, and where lists have it. */
export interface PlacedThread {
  readonly id: string;
  readonly pinned: boolean;
  readonly groupId: string | null;
}

/**
 * A pending edit is spread last and so wins over the server's row: a chat being moved counts as
 * already there. With neither, it is unpinned and in no group.
 */
export function placedThread(cache: QueryClient, { id, server }: SidebarRow): PlacedThread {
  // The server may not know the chat yet.
  const { pinned_at = null, group_id = null } = { ...server, ...pendingEditsOf(cache).state.entries.get(id)?.overlay };
  return { id, pinned: pinned_at !== null, groupId: group_id };
}

/** What brings a chat into a section; null when it is there. */
export function moveInto({ pinned, groupId }: PlacedThread, section: string): ThreadPatch | null {
  if (section === 'pinned') return pinned ? null : { pinned: true };
  if (section === 'ungrouped') {
    if (!pinned && groupId === null) return null;
    // Names only what has to change: a pinned chat of a group gets both fields, an unpinned one
    // just group_id: null.
    return { ...(groupId !== null && { group_id: null }), ...(pinned && { pinned: false }) };
  }
  const group = groupOfSection(section);
  // A pinned chat gets a patch even for its own group, because joining a group is what unpins it.
  return group === null || (!pinned && groupId === group) ? null : { group_id: group };
}

function groupOfSection(section: string): string | null {
  // Null for a section that isn't a group's, which moveInto turns into no move.
  return section.startsWith(THREAD_SECTION_GROUP_PREFIX) ? section.slice(THREAD_SECTION_GROUP_PREFIX.length) : null;
}

export function moveThreadInto(cache: QueryClient, thread: PlacedThread, section: string): void {
  const patch = moveInto(thread, section);
  const title = section === 'pinned' ? 'Не удалось закрепить чат' : 'Не удалось переместить чат';
  if (patch) void patchThreads(cache, { ids: [thread.id], patch, failure: { title } });
}

export function takeOutOfGroup(cache: QueryClient, { id, groupId }: PlacedThread): void {
  if (groupId === null) return;
  void patchThreads(cache, {
    ids: [id],
    patch: { group_id: null },
    failure: { title: 'Не удалось убрать чат из группы' },
  });
}

export function setPinned(cache: QueryClient, id: string, pinned: boolean): void {
  void patchThreads(cache, {
    ids: [id],
    patch: { pinned },
    failure: { title: pinned ? 'Не удалось закрепить чат' : 'Не удалось открепить чат' },
  });
}
