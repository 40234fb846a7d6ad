/*
 * Puts the chat actions of the neighbouring modules together into one object for the shell. What
 * replaces the open chat through `openTarget`, `forkRow` or the `newChat…` calls made here first
 * passes the leave guard of the temporary chat, and runs only when that lets go. Model and mode
 * choices go to the shared `open` state and, unless the chat is temporary, are also stored for its
 * session.
 */
import { type PermissionMode, storeMode } from '../../../permissions/permission-mode.ts';
import type { OpenTarget, SidebarRow } from '../../../sidebar/rows/sidebar-row.ts';
import { sessionIdOf, sidebarActiveId } from '../active-chat.ts';
import { storeModel } from '../stored-model.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { createDraftActions, type DraftActions } from './draft-actions.ts';
import { createFolderChange, type FolderChange } from './folder-change.ts';
import { createForkActions, type ForkActions } from './fork-actions.ts';
import { createOpenActions, type OpenActions } from './open-actions.ts';
import { createTemporaryChat } from './temporary-chat.ts';

/** All that opens, makes, copies and leaves chats. */
export interface ChatActions
  extends Pick<OpenActions, 'openSession' | 'reopenActive'>,
    DraftActions,
    Omit<ForkActions, 'copyChat'> {
  /** `onLeave` runs once the open chat may be left. */
  openTarget(target: OpenTarget, onLeave?: () => void): void;
  newChatHere(): void;
  /** The text waits in the composer, behind what the person has written there. */
  newChatWith(text: string): void;
  /** With a folder to work in, or in a group of the sidebar. */
  newChatIn(folder: string | null, groupId: string | null): void;
  /** Branches off a chat of this device, or goes on here with one of another. */
  forkRow(row: SidebarRow): void;
  newTemporaryChat(): void;
  newPresetChat(presetId: string): void;
  changeModel(modelId: string): void;
  changeMode(mode: PermissionMode): void;
  readonly changeFolder: FolderChange;
}

export function createChatActions(deps: ChatActionDeps): ChatActions {
  const { open, focusComposer, liftCover } = deps;
  // The draft actions need this same instance: `materialize` asks it whether the draft was left
  // while its session was being made.
  const temporaryChat = createTemporaryChat(deps);
  // `openRemote` and `copyChat` are kept out of the returned object, so its callers reach them
  // only behind the guard, through `openTarget` and `forkRow`.
  const { openRemote, ...openActions } = createOpenActions(deps);
  const draftActions = createDraftActions(deps, temporaryChat);
  const { copyChat, ...forkActions } = createForkActions(deps);

  const openOther = async (target: OpenTarget) => {
    const id = target.kind === 'local' ? target.session.id : target.id;
    // A second press on a chat that is still opening must not start the opening again.
    if (id === open.state.opening) return;
    if (id !== sidebarActiveId(open.state.chat)) {
      return target.kind === 'local' ? openActions.openSession(target.session) : openRemote(target);
    }
    open.stay();
    focusComposer();
    // The chat is on screen already, so it is read anew only when something in it is unread;
    // `reopenActive` drops that mark along with the old messages.
    if (open.state.chat?.unread) await openActions.reopenActive();
  };

  const leaveFor = (go: () => void) =>
    temporaryChat.guardLeave(() => {
      liftCover();
      go();
    });

  return {
    ...openActions,
    ...draftActions,
    ...forkActions,
    changeModel(modelId) {
      const { chat } = open.state;
      open.chooseModel(modelId);
      if (!chat?.temporary) storeModel(sessionIdOf(chat), modelId);
    },
    changeMode(mode) {
      const { chat, opening } = open.state;
      // During an opening, `chat` is still the one before it, and the mode would be stored for the
      // wrong session.
      if (opening !== null) return;
      open.chooseMode(mode);
      if (!chat?.temporary) storeMode(sessionIdOf(chat), mode);
    },
    changeFolder: createFolderChange(deps),
    openTarget: (target, onLeave) =>
      leaveFor(() => {
        // Runs after the guard but before the opening starts, and also when the target turns out
        // to be open already.
        onLeave?.();
        void openOther(target);
      }),
    newChatHere: () => leaveFor(() => draftActions.newChat()),
    newChatWith: (text) =>
      leaveFor(() => {
        // Inside the guard, so that a person who stays in the temporary chat gets neither the text
        // nor the draft.
        deps.addToNewChat(text);
        draftActions.newChat();
      }),
    newChatIn: (folder, groupId) => leaveFor(() => draftActions.newChat({ folder, groupId })),
    // The promise can be dropped, since `copyChat` reports its refusals itself.
    forkRow: (row) => leaveFor(() => void copyChat(row)),
    newPresetChat: (presetId) => leaveFor(() => draftActions.newChat({ presetId })),
    newTemporaryChat: () => leaveFor(() => draftActions.newChat({ temporary: true })),
  };
}
