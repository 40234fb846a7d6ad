import type { ChatTarget } from '../chat-target.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/** A chat that is on this device and on the server opens from here. */
export function openTargetOf({ id, title, local }: SidebarRow): ChatTarget {
  return local ? { kind: 'local', session: local } : { kind: 'remote', id, title };
}
