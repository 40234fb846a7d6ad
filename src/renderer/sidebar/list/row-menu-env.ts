import { createContext } from 'react';
import type { ComposeMarkdown } from '../../turn/export/save-markdown.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/** What the workspace does with chats that needn't be open. */
export interface RowMenuEnv {
  /** The whole chat as text; null when it can't be read. */
  composeMarkdown(row: SidebarRow): ReturnType<ComposeMarkdown>;
  /** Branches a chat of this device, or goes on here with another device's. */
  fork(row: SidebarRow): void;
}

/** Without one, menus leave out what needs it. */
export const RowMenuEnvContext = createContext<RowMenuEnv | null>(null);
