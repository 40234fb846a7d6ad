import type { SessionRef } from '../../../../shared/engine-session.ts';
import { bridge } from '../../../page-bridge.ts';
import { type PermissionMode, storeMode } from '../../../permissions/permission-mode.ts';
import { DRAFT_TITLE, firstWords } from '../../../sidebar/rows/thread-titles.ts';
import { type ActiveChat, type DraftOptions, draftSession } from '../active-chat.ts';
import type { OpenChatState } from '../open-chat.ts';
import { storeModel } from '../stored-model.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { rememberFolder } from './recent-folders.ts';
import type { TemporaryChat } from './temporary-chat.ts';

export type ShownDraft = Pick<OpenChatState, 'chat' | 'modelId' | 'mode'>;

export interface DraftActions {
  /** At once, whatever is open. */
  newChat(options?: DraftOptions): void;
  /** Of a draft only. */
  toggleTemporary(temporary: boolean): void;
  /**
   * Makes the engine session of a draft, which is named by its view. Fails with the reason. `shown` is what was open last
   * with the draft: the person may have gone on to another chat.
   */
  materialize(viewKey: string, shown?: ShownDraft): Promise<SessionRef>;
  /** Names a chat in which nothing was sent yet. */
  nameUnasked(sessionID: string, text: string): void;
  /** The first message gives a new chat its name. */
  rememberFirstText(sessionID: string, text: string): void;
}

export function createDraftActions(deps: ChatActionDeps, temporaryChat: TemporaryChat): DraftActions {
  const { open, chosenModel, refreshSessions, rememberFirstWords } = deps;
  /** What the engine has called the chats in which nothing was sent yet. */
  const birthTitles = new Map<string, string>();

  const remember = (sessionID: string, title: string | null, mode: PermissionMode, modelId: string | null) => {
    storeMode(sessionID, mode);
    if (modelId !== null) storeModel(sessionID, modelId);
    if (title === null) return;
    birthTitles.set(sessionID, title);
    // The first message may be stopped before it goes.
    rememberFirstWords(sessionID, title, DRAFT_TITLE);
  };

  return {
    newChat(options = {}) {
      if (options.folder) rememberFolder(options.folder);
      open.show(draftSession(options));
    },
    toggleTemporary(temporary) {
      const { chat } = open.state;
      if (!chat?.draft) return;
      const { temporary: _, ...draft } = chat;
      open.replace(temporary ? { ...draft, temporary } : draft);
    },
    async materialize(viewKey, shown = open.state) {
      const isOpen = () => open.state.chat?.viewKey === viewKey;
      const { chat: draft, mode, modelId } = shown;
      if (!draft?.draft || draft.viewKey !== viewKey) throw new Error('Nothing to create');
      const temporary = draft.temporary ?? false;
      const listed = deps.presetOf(draft);
      const preset = listed && { id: listed.id, sites: listed.document.sites };
      const made = await bridge().chat.createSession(draft.workingDirectory, { temporary, ...(preset && { preset }) });
      if (!made.ok) throw new Error(made.reason);
      const { title, ...created } = made.value;
      const session = { sessionID: created.id, directory: created.directory };
      if (temporary && (!isOpen() || temporaryChat.wasLeft(draft))) {
        temporaryChat.discard(session);
        throw new Error('Temporary chat was left before it was created');
      }
      if (!temporary && isOpen()) remember(created.id, title, open.state.mode, chosenModel());
      else if (!temporary) remember(created.id, title, mode, modelId);
      if (!temporary && draft.groupId) deps.joinGroup(created.id, draft.groupId);
      if (isOpen()) open.replace(bornChat(draft, created));
      refreshSessions();
      return session;
    },
    nameUnasked(sessionID, text) {
      const birth = birthTitles.get(sessionID);
      if (birth !== undefined) rememberFirstWords(sessionID, birth, firstWords(text) ?? DRAFT_TITLE);
    },
    rememberFirstText(sessionID, text) {
      const birth = birthTitles.get(sessionID);
      if (birth === undefined) return;
      birthTitles.delete(sessionID);
      rememberFirstWords(sessionID, birth, firstWords(text) ?? DRAFT_TITLE);
    },
  };
}

function bornChat(draft: ActiveChat, created: Partial<ActiveChat>): ActiveChat {
  return { ...draft, ...created, draft: false };
}
