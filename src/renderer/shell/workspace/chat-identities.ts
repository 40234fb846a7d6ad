import type { ActiveChat } from './active-chat.ts';

/** Null while there is no chat that others could know. */
export function sessionIdOf(chat: ActiveChat | null): string | null {
  return chat === null || chat.draft ? null : chat.id;
}

/** The chat that lists show as the open one: they know nothing of temporary ones. */
export function sidebarActiveId(chat: ActiveChat | null): string | null {
  return chat?.temporary ? null : sessionIdOf(chat);
}

/** The chat's view is built anew whenever this changes. */
export function viewIdentity({ viewKey, id, reading = 0 }: ActiveChat): string {
  return `${viewKey ?? id}#${reading}`;
}
