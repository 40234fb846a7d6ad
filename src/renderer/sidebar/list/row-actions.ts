/*
 * Builds the list of actions for one chat row from the row itself, the live state, the cached
 * placement and the workspace's environment. Each render computes the list anew, so labels and
 * callbacks belong to the state they were drawn with. Some actions edit through the query cache;
 * renaming and deleting only set state in the shared rows store, and the field or dialog drawn
 * from it does the rest. Marking as read changes the live state first and takes that back if the
 * edit fails.
 */
import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import type { LucideIcon } from 'lucide-react';
import Archive from 'lucide-react/icons/archive';
import CircleCheck from 'lucide-react/icons/circle-check';
import Copy from 'lucide-react/icons/copy';
import Download from 'lucide-react/icons/download';
import FolderInput from 'lucide-react/icons/folder-input';
import GitBranch from 'lucide-react/icons/git-branch';
import Mail from 'lucide-react/icons/mail';
import MailOpen from 'lucide-react/icons/mail-open';
import Pencil from 'lucide-react/icons/pencil';
import Pin from 'lucide-react/icons/pin';
import PinOff from 'lucide-react/icons/pin-off';
import Trash from 'lucide-react/icons/trash-2';
import { createContext, useContext } from 'react';
import { useLiveStore, useLiveView } from '../../live/live-provider.tsx';
import { threadOf } from '../../live/live-state.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { type ComposeMarkdown, copyMarkdown, downloadMarkdown } from '../../turn/export/save-markdown.ts';
import { archiveThreads } from '../edits/archive-threads.ts';
import { patchThreads } from '../edits/patch-threads.ts';
import { placedThread, setPinned } from '../edits/thread-moves.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { useChatRows } from './chat-rows-store.ts';
import type { RowFocus } from './row-focus.ts';
import { rowStatus } from './row-status.ts';

export interface RowAction {
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
  /** Chooses the action while the menu is open. */
  readonly letter?: string;
  /** It stands apart from those before. */
  readonly groupStart?: boolean;
  readonly destructive?: boolean;
  /** Missing where the action opens the choice of a group. */
  readonly run?: () => void;
}

/** What the workspace does with chats that needn't be open. */
export interface RowMenuEnv {
  /** The whole chat as text; null when it can't be read. */
  composeMarkdown(row: SidebarRow): ReturnType<ComposeMarkdown>;
  /** Branches a chat of this device, or goes on here with another device's. */
  fork(row: SidebarRow): void;
}

/** Without one, menus leave out what needs it. */
export const RowMenuEnvContext = createContext<RowMenuEnv | null>(null);

/** What can be done with a chat from its row. */
export function useRowActions(row: SidebarRow, active: boolean, focus: RowFocus): readonly RowAction[] {
  const cache = useQueryClient();
  const live = useLiveStore();
  const view = useLiveView(row.id);
  const rows = useChatRows();
  const env = useContext(RowMenuEnvContext);
  const { id, local, serverUnread } = row;
  const { pinned } = placedThread(cache, row);
  // Either source is enough. With serverUnread false and localUnread true the chat counts as
  // unread, so the menu offers to mark it read, and that choice sends read: true.
  const unread = serverUnread || view.localUnread;
  // Live state is passed on only for a chat with a local session; for others the status has to
  // come from serverUnread and from whether the chat is open.
  const { kind } = rowStatus({ live: local && view, serverUnread, open: active });
  const needsPerson = kind === 'awaiting' || kind === 'error';

  // The focus is looked at before setPinned, since the row may be drawn anew in another list and
  // lose it. follow then waits a moment for the row to arrive, and leaves the focus alone if
  // something else has taken it.
  const pin = () => {
    // Whoever uses the mouse goes on where they are.
    const isByKeyboard = document.activeElement?.matches(':focus-visible');
    setPinned(cache, id, !pinned);
    if (isByKeyboard) focus.follow(id);
  };

  // The order here is the order of the result. Entries that don't apply are false or null until
  // the filter at the end. Pin and unpin can share a letter, as can read and unread, because only
  // one of each pair is ever in the list; the other letters must stay distinct.
  const actions: (RowAction | false | null)[] = [
    pinned
      ? { id: 'unpin', label: 'Открепить', icon: PinOff, letter: 'P', run: pin }
      : { id: 'pin', label: 'Закрепить', icon: Pin, letter: 'P', run: pin },
    !active && {
      ...(unread
        ? { id: 'read', label: 'Отметить прочитанным', icon: MailOpen }
        : { id: 'unread', label: 'Отметить непрочитанным', icon: Mail }),
      letter: 'U',
      run: () => void markUnread(cache, live, id, !unread),
    },
    needsPerson && {
      ...{ id: 'ack', label: 'Отметить выполненным', icon: CircleCheck },
      // The time is read when the action is chosen, not when the menu is drawn, so it also covers
      // what happened in between.
      run: () => live.dispatch({ type: 'ack', threadID: id, at: Date.now() }),
    },
    local && {
      ...{ id: 'rename', label: 'Переименовать', icon: Pencil, letter: 'R' },
      // Offered for local chats only: the rename field works on the row's local session, which
      // renameChat needs for its id and directory.
      run: () => rows.beginRenaming(row),
    },
    { id: 'move', label: 'Переместить в группу', icon: FolderInput },
    env && {
      ...{ id: 'download', label: 'Скачать как Markdown', icon: Download, groupStart: true },
      // The text is handed over as a function, so nothing is composed just by drawing the menu.
      run: () => void downloadMarkdown(row.title, () => env.composeMarkdown(row)),
    },
    env && {
      ...{ id: 'copy', label: 'Копировать как Markdown', icon: Copy },
      run: () => void copyMarkdown(() => env.composeMarkdown(row)),
    },
    env && {
      ...{ id: 'fork', label: local ? 'Создать ветку' : 'Продолжить здесь', icon: GitBranch, letter: 'F' },
      run: () => env.fork(row),
    },
    {
      ...{ id: 'archive', label: 'Архивировать', icon: Archive, letter: 'A', groupStart: true },
      run: () => archiveThreads(cache, [id]),
    },
    {
      ...{ id: 'delete', label: 'Удалить…', icon: Trash, letter: 'D', destructive: true },
      run: () => rows.askToDelete(row),
    },
  ];
  // Drops the entries that don't apply, and narrows the type so that callers needn't check for
  // them.
  return actions.filter((action): action is RowAction => Boolean(action));
}

/** Marks a chat as read or not. */
async function markUnread(cache: QueryClient, live: LiveStore, threadID: string, unread: boolean): Promise<void> {
  // A function and not a value: it is read once before the dispatch and again after the answer,
  // when the state may have changed.
  const isUnread = () => threadOf(live.state.live, threadID).localUnread;
  const before = isUnread();
  live.dispatch({ type: 'mark-unread', threadID, unread });
  const title = unread ? 'Не удалось отметить чат непрочитанным' : 'Не удалось отметить чат прочитанным';
  const edit = { ids: [threadID], patch: { read: !unread }, failure: { title } };
  const state = (await patchThreads(cache, edit)).get(threadID);
  const failed = state === 'refused' || state === 'failed';
  // Other actions may have set the flag while the edit was under way. It goes back to its former
  // value only if it still equals what was written here, so a newer change wins.
  if (failed && isUnread() === unread) live.dispatch({ type: 'mark-unread', threadID, unread: before });
}
