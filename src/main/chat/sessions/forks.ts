import { orvantaMetadata } from '../../../contract/chat-metadata.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { ThreadMessagesView } from '../../../contract/threads.ts';
import type { ChatRefusal, ChatResult } from '../../../shared/chat-result.ts';
import type { CreatedSession, SessionFork, ThreadFork } from '../../../shared/chat-session.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import type { ChatState } from '../chat-state.ts';
import {
  type EngineRequests,
  type LoadMessages,
  listEngineSessions,
  refusalOf,
  sessionPath,
} from '../engine-requests.ts';
import { copySandbox, newSandbox, removeSandbox } from '../folders/sandbox.ts';
import { branchTitle, setTitle } from './session-titles.ts';

const TEMPORARY = refusal('A temporary chat cannot be forked into an ordinary one.');
const FOREIGN_FORK_POINT = refusal('Fork point is not a message of this chat');
const WITHOUT_ID = refusal('Engine forked a session without an id');

export interface ForksDeps {
  readonly requests: EngineRequests;
  readonly state: Pick<ChatState, 'temporary' | 'unclaimed'>;
  readonly chatsRoot: string;
  /** Null when the engine may work in the folder. */
  folderBarrier(directory: string): Promise<ChatRefusal | null>;
  /** Gives the folder's real path. */
  grantFolder(folder: string | null): Promise<string | null>;
  readonly loadMessages: LoadMessages;
  createSession(workingDirectory: string | null): Promise<ChatResult<CreatedSession>>;
  /** The chats that the server holds, of all devices. */
  readonly boxThreads: { messages(threadId: string): Promise<ChatResult<ThreadMessagesView>> };
  /** Notes which chat and message of the server a new chat goes on from. */
  recordFork(sessionID: string, threadId: string, messageId: string): void;
  readonly logger: Logger;
}

export interface Forks {
  /** Copies a chat, whole or up to a message, into one that goes its own way. */
  forkSession(fork: SessionFork): Promise<ChatResult<Omit<CreatedSession, 'title'>>>;
  /** Goes on here from a chat that only the server holds. */
  forkThread(fork: ThreadFork): Promise<ChatResult<CreatedSession>>;
  remoteMessages(threadId: string): Promise<ChatResult<ThreadMessagesView>>;
}

export function createForks(deps: ForksDeps): Forks {
  const { requests, state, loadMessages, boxThreads, logger } = deps;
  // Two forks of one chat would take the same number.
  const oneByOne = limitRunning(1);

  /** Why no copy may begin there. */
  const barrierOf = async ({ sessionID, directory, messageID }: SessionFork): Promise<ChatRefusal | null> => {
    if (state.temporary.has(sessionID)) return TEMPORARY;
    const barrier = await deps.folderBarrier(directory);
    if (barrier || messageID === undefined) return barrier;
    const messages = await loadMessages({ sessionID, directory });
    if (!messages.ok) return messages;
    return messages.value.some(({ info }) => info.id === messageID) ? null : FOREIGN_FORK_POINT;
  };

  const sessionTitles = async () => {
    const listed = await listEngineSessions(requests);
    return listed.ok ? listed.value.map(({ title }) => title).filter((title) => typeof title === 'string') : [];
  };

  const renameBranch = async (sessionID: string, directory: string, engineTitle: unknown) => {
    const title = typeof engineTitle === 'string' ? branchTitle(engineTitle, await sessionTitles()) : null;
    if (title === null) return;
    const named = await setTitle(requests, { sessionID, directory, title });
    if (!named.ok) logger.warn('chat: the branch title was not set', { sessionID, reason: named.reason });
  };

  return {
    async forkSession(fork) {
      const barrier = await barrierOf(fork);
      if (barrier) return barrier;
      const { sessionID, directory: source, workingDirectory, messageID } = fork;
      const forked = await requests.ask('to fork the session', {
        method: 'POST',
        path: `${sessionPath(sessionID)}/fork`,
        query: { directory: source },
        body: { messageID },
      });
      if (!forked.ok) return forked;
      const { id, directory, title } = asJsonObject(forked.value);
      if (typeof id !== 'string' || id === '') return WITHOUT_ID;
      const landed = typeof directory === 'string' && directory !== '' ? directory : source;
      const moved = await moveForkToOwnSandbox(deps, { sessionID: id, landed, source, workingDirectory });
      if (!moved.ok) return moved;
      await oneByOne(() => renameBranch(id, moved.value, title));
      const resolvedWorkingDirectory = await deps.grantFolder(workingDirectory);
      return success({ id, directory: moved.value, workingDirectory, resolvedWorkingDirectory });
    },

    async forkThread({ workingDirectory, parentThreadId, forkedFromMessageId }) {
      const created = await deps.createSession(workingDirectory);
      if (created.ok) deps.recordFork(created.value.id, parentThreadId, forkedFromMessageId);
      return created;
    },
    remoteMessages: (threadId) => boxThreads.messages(threadId),
  };
}

interface LandedFork {
  readonly sessionID: string;
  /** Where the engine has put it. */
  readonly landed: string;
  /** The folder of the chat that it was copied from. */
  readonly source: string;
  readonly workingDirectory: string | null;
}

/** Gives a copied chat a folder that begins as its source's does, or leaves nothing of the copy. */
async function moveForkToOwnSandbox(deps: ForksDeps, fork: LandedFork): Promise<ChatResult<string>> {
  const { requests, state, chatsRoot } = deps;
  const { sessionID, landed, source, workingDirectory } = fork;
  let directory = landed;

  const moveTo = async (sandbox: string): Promise<ChatResult<string>> => {
    await copySandbox(chatsRoot, source, sandbox);
    const moved = await requests.ask('to move the fork into its own folder', {
      method: 'POST',
      path: '/experimental/control-plane/move-session',
      query: { directory: landed },
      body: { sessionID, destination: { directory: sandbox } },
    });
    if (!moved.ok) return moved;
    directory = sandbox;
    const handedOver = await requests.ask('to hand the fork its working folder', {
      method: 'PATCH',
      path: sessionPath(sessionID),
      query: { directory },
      body: { metadata: orvantaMetadata(workingDirectory) },
    });
    return handedOver.ok ? success(sandbox) : handedOver;
  };

  let sandbox: string;
  try {
    sandbox = newSandbox(chatsRoot);
  } catch (error) {
    await discardStrandedFork(deps, sessionID, directory, null);
    return refusalOf(error);
  }
  // Before it is filled: that may take a while, and what no chat claims is cleared away.
  state.unclaimed.add(sandbox);
  try {
    const moved = await moveTo(sandbox).catch(refusalOf);
    if (!moved.ok) await discardStrandedFork(deps, sessionID, directory, sandbox);
    return moved;
  } finally {
    state.unclaimed.delete(sandbox);
  }
}

async function discardStrandedFork(
  { requests, chatsRoot, logger }: ForksDeps,
  sessionID: string,
  directory: string,
  sandbox: string | null,
): Promise<void> {
  const deleted = await requests.ask('to delete the stranded fork', {
    method: 'DELETE',
    path: sessionPath(sessionID),
    query: { directory },
  });
  if (!deleted.ok) {
    logger.warn('chat: the stranded fork session could not be deleted', { sessionID, error: deleted.reason });
  }
  if (sandbox === null) return;
  await removeSandbox(chatsRoot, sandbox).catch((error: unknown) => {
    logger.warn('chat: the folder made for the fork could not be removed', { sandbox, error: messageOf(error) });
  });
}
