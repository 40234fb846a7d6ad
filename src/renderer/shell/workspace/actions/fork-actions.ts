import type { ChatResult } from '../../../../shared/chat-result.ts';
import type { CreatedSession, LocalSession } from '../../../../shared/engine-session.ts';
import { refusal, success } from '../../../../shared/result.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { DEFAULT_PERMISSION_MODE, readStoredMode, storeMode } from '../../../permissions/permission-mode.ts';
import type { SidebarRow } from '../../../sidebar/rows/sidebar-row.ts';
import { serverTitle } from '../../../sidebar/rows/thread-titles.ts';
import type { ForkTarget } from '../../../turn/feed/message-actions.tsx';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { engineMessageOrder } from '../../../turn/messages/session-history.ts';
import type { ActiveChat } from '../active-chat.ts';
import { rememberContinued } from '../continued-chats.ts';
import { readStoredModel, storeModel } from '../stored-model.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { planFork } from './plan-fork.ts';
import { withMessages } from './read-chat.ts';

export interface ForkActions {
  /** Goes on from a message in a chat of its own. */
  forkFromMessage(target: ForkTarget): Promise<void>;
  /** Goes on here with the open chat, which lives on another device. */
  continueHere(): Promise<void>;
  /** Any chat of a list, up to its last message. */
  copyChat(row: SidebarRow): Promise<void>;
}

/** Of a chat that comes and has no name yet. */
const UNNAMED = '';

type Fork = Omit<CreatedSession, 'title'>;
/** The chat of another device that is to go on here. */
type RemoteChat = Pick<ActiveChat, 'id' | 'title' | 'forkFromMessageId'>;

export function createForkActions(deps: ChatActionDeps): ForkActions {
  const { open, chosenModel, refreshSessions, rememberFirstWords } = deps;
  /** Until a copy opens nothing is to be seen of it, and a second press would make another. */
  const beingCopied = new Set<string>();

  async function openCopy(sourceId: string, make: () => Promise<ChatResult<ActiveChat>>): Promise<void> {
    if (beingCopied.has(sourceId)) return;
    beingCopied.add(sourceId);
    const isWanted = open.want(UNNAMED);
    const copy = await make().catch(refusalOf);
    beingCopied.delete(sourceId);
    if (copy.ok) {
      refreshSessions();
      if (isWanted()) open.show(copy.value, readStoredModel(copy.value.id) ?? undefined);
    } else {
      if (isWanted()) open.stay();
      deps.tellFailure('Не удалось создать ветку', copy.reason);
    }
  }

  /** It goes on as the chat that it comes from. */
  async function branchOf(
    { id, projectID }: Pick<LocalSession, 'id' | 'projectID'>,
    modelId: string | null,
    forked: ChatResult<Fork>,
  ): Promise<ChatResult<ActiveChat>> {
    if (!forked.ok) return forked;
    if (modelId !== null) storeModel(forked.value.id, modelId);
    storeMode(forked.value.id, readStoredMode(id));
    return success(await withMessages({ ...forked.value, projectID, legacy: false, readOnly: false }));
  }

  async function continueRemote({ id, title: words, forkFromMessageId = id }: RemoteChat) {
    const source = { parentThreadId: id, forkedFromMessageId: forkFromMessageId, workingDirectory: null };
    const forked = await bridge().chat.forkThread(source);
    if (!forked.ok) return forked;
    const { title: birth, ...created } = forked.value;
    storeMode(created.id, DEFAULT_PERMISSION_MODE);
    rememberContinued(created.id);
    if (birth !== null && words) rememberFirstWords(created.id, birth, words);
    return success({ ...created, projectID: null, initial: [], legacy: false, readOnly: false });
  }

  return {
    async forkFromMessage(target) {
      const { chat } = open.state;
      if (!chat || chat.readOnly || chat.draft) return;
      await openCopy(chat.id, async () => branchOf(chat, chosenModel(), await forkAt(chat, target)));
    },
    async continueHere() {
      const { chat } = open.state;
      if (chat?.readOnly) await openCopy(chat.id, () => continueRemote(chat));
    },
    copyChat: ({ id, local, server }) =>
      openCopy(id, async () => {
        if (local) return branchOf(local, readStoredModel(id), await forkWhole(local));
        const history = await bridge().chat.remoteMessages(id);
        // Without a place to go on from, nothing of the chat would be known there.
        if (!history.ok) return history;
        const last = engineMessageOrder(history.value).at(-1);
        const title = server && serverTitle(server);
        return continueRemote({ id, title, ...(last && { forkFromMessageId: last.id }) });
      }),
  };
}

async function forkAt(chat: ActiveChat, target: ForkTarget): Promise<ChatResult<Fork>> {
  const session = { sessionID: chat.id, directory: chat.directory };
  const history = await bridge().chat.loadMessages(session);
  if (!history.ok) return history;
  const plan = planFork(target, historyToThreadMessages(history.value));
  if (!plan) return refusal('не нашлась точка ветвления в истории чата.');
  return bridge().chat.forkSession({ ...session, workingDirectory: chat.workingDirectory, ...plan });
}

function forkWhole({ id, directory, workingDirectory }: LocalSession): Promise<ChatResult<Fork>> {
  return bridge().chat.forkSession({ sessionID: id, directory: directory ?? '', workingDirectory });
}
