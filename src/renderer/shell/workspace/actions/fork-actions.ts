import type { ChatResult } from '../../../../shared/chat-result.ts';
import type { CreatedSession } from '../../../../shared/chat-session.ts';
import { refusal } from '../../../../shared/result.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { DEFAULT_PERMISSION_MODE, readStoredMode, storeMode } from '../../../permissions/permission-mode.ts';
import type { ForkTarget } from '../../../turn/feed/message-actions.tsx';
import { engineMessageOrder } from '../../../turn/messages/session-history.ts';
import type { ActiveChat } from '../active-chat.ts';
import { storeModel } from '../stored-model.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { planFork } from './plan-fork.ts';
import { withMessages } from './read-chat.ts';

export interface ForkActions {
  /** Goes on from a message in a chat of its own. */
  forkFromMessage(target: ForkTarget): Promise<void>;
  /** Goes on here with the open chat, which lives on another device. */
  continueHere(): Promise<void>;
}

export function createForkActions(deps: ChatActionDeps): ForkActions {
  const { open, chosenModel, refreshSessions, rememberFirstWords } = deps;
  /** A new chat is being made and will open: until then nothing is to be seen, and a second press would make another. */
  let isComing = () => false;
  const tellFailure = (reason: string) => {
    isComing = () => false;
    deps.tellFailure('Не удалось создать ветку', reason);
  };

  return {
    async forkFromMessage(target) {
      const { chat } = open.state;
      if (!chat || chat.readOnly || chat.draft || isComing()) return;
      const isWanted = open.watchWants();
      isComing = isWanted;
      const forked = await forkAt(chat, target).catch(refusalOf);
      if (!forked.ok) return tellFailure(forked.reason);
      const { id } = forked.value;
      const modelId = chosenModel();
      if (modelId !== null) storeModel(id, modelId);
      storeMode(id, readStoredMode(chat.id));
      refreshSessions();
      const { projectID } = chat;
      const branch = await withMessages({ ...forked.value, projectID, legacy: false, readOnly: false });
      if (isWanted()) open.show(branch);
    },

    async continueHere() {
      const { chat } = open.state;
      if (!chat?.readOnly || isComing()) return;
      const isWanted = open.watchWants();
      isComing = isWanted;
      const { id: parentThreadId, forkFromMessageId = parentThreadId, title: words } = chat;
      const forked = await bridge()
        .chat.forkThread({ parentThreadId, forkedFromMessageId: forkFromMessageId, workingDirectory: null })
        .catch(refusalOf);
      if (!forked.ok) return tellFailure(forked.reason);
      const { title: birth, ...created } = forked.value;
      storeMode(created.id, DEFAULT_PERMISSION_MODE);
      if (birth !== null && words) rememberFirstWords(created.id, birth, words);
      refreshSessions();
      if (isWanted()) open.show({ ...created, projectID: null, initial: [], legacy: false, readOnly: false });
    },
  };
}

async function forkAt(chat: ActiveChat, target: ForkTarget): Promise<ChatResult<Omit<CreatedSession, 'title'>>> {
  const session = { sessionID: chat.id, directory: chat.directory };
  const history = await bridge().chat.loadMessages(session);
  if (!history.ok) return history;
  const plan = planFork(target, engineMessageOrder(history.value));
  if (!plan) return refusal('не нашлась точка ветвления в истории чата.');
  return bridge().chat.forkSession({ ...session, workingDirectory: chat.workingDirectory, ...plan });
}
