/*
 * Copies chats and goes on from chats that the server holds. A copy passes a barrier check first,
 * then the engine forks the session, the fork is moved into a sandbox of its own, it gets a branch
 * title, and last the person's folder is granted. Each step needs the id or the folder that the
 * one before it gave, and a refusal up to the move ends the work and is returned as it is. A
 * server chat isn't copied: a new session is created and the message it goes on from is noted.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import type { ThreadMessagesView } from '../../../contract/threads.ts';
import type { ChatRefusal, ChatResult } from '../../../shared/chat-result.ts';
import type {
  CreatedSession,
  EngineMessage,
  SessionFork,
  SessionRef,
  ThreadFork,
} from '../../../shared/chat-session.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { ChatState } from '../chat-state.ts';
import { listEngineSessions, sessionPath } from '../engine-requests.ts';
import { branchTitle } from './branch-title.ts';
import { type ForkMoveDeps, moveForkToOwnSandbox } from './move-fork-to-own-sandbox.ts';

const TEMPORARY = refusal('A temporary chat cannot be forked into an ordinary one.');
const FOREIGN_FORK_POINT = refusal('Fork point is not a message of this chat');
const WITHOUT_ID = refusal('Engine forked a session without an id');

export interface ForksDeps extends ForkMoveDeps {
  readonly state: Pick<ChatState, 'temporary' | 'unclaimed'>;
  /** Null when the engine may work in the folder. */
  folderBarrier(directory: string): Promise<ChatRefusal | null>;
  /** Gives the folder's real path. */
  grantFolder(folder: string | null): Promise<string | null>;
  loadMessages(session: SessionRef): Promise<ChatResult<readonly EngineMessage[]>>;
  createSession(workingDirectory: string | null): Promise<ChatResult<CreatedSession>>;
  /** The chats that the server holds, of all devices. */
  readonly boxThreads: { messages(threadId: string): Promise<ChatResult<ThreadMessagesView>> };
  /** Notes which chat and message of the server a new chat goes on from. */
  recordFork(sessionID: string, threadId: string, messageId: string): void;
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
    // Checked before anything is asked of the engine or the disk.
    if (state.temporary.has(sessionID)) return TEMPORARY;
    const barrier = await deps.folderBarrier(directory);
    // A copy of the whole chat has no fork point, so its messages needn't be loaded.
    if (barrier || messageID === undefined) return barrier;
    const messages = await loadMessages({ sessionID, directory });
    if (!messages.ok) return messages;
    // The id must belong to this very chat, so an unknown one is refused before the engine has
    // made a session.
    return messages.value.some(({ info }) => info.id === messageID) ? null : FOREIGN_FORK_POINT;
  };

  const sessionTitles = async () => {
    const listed = await listEngineSessions(requests);
    // A failed listing counts as no titles taken. The number then follows from the engine's title
    // alone: "(fork #3)" becomes "(ветка #3)".
    return listed.ok ? listed.value.map(({ title }) => title).filter((title) => typeof title === 'string') : [];
  };

  const renameBranch = async (sessionID: string, directory: string, engineTitle: unknown) => {
    // The listing is read anew for every rename, within the queue, so it can hold the name that
    // the previous fork was given. With "План (ветка #4)" taken, a copy of "План (ветка #2)"
    // becomes "План (ветка #5)".
    const title = typeof engineTitle === 'string' ? branchTitle(engineTitle, await sessionTitles()) : null;
    if (title === null) return;
    const named = await requests.ask('to set the title', {
      method: 'PATCH',
      path: sessionPath(sessionID),
      query: { directory },
      body: { title },
    });
    // The copy is complete by now, so a title that couldn't be set is only logged and the fork
    // still succeeds.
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
      // Without an id the new session can be neither moved nor deleted, so the work ends here.
      if (typeof id !== 'string' || id === '') return WITHOUT_ID;
      // When the engine names no folder, the fork is taken to lie where its source does.
      const landed = typeof directory === 'string' && directory !== '' ? directory : source;
      const moved = await moveForkToOwnSandbox(deps, { sessionID: id, landed, source, workingDirectory });
      if (!moved.ok) return moved;
      // Comes after the move, since the request has to name the folder where the session now
      // lives.
      await oneByOne(() => renameBranch(id, moved.value, title));
      // Granted only once the fork stands, so a failed copy grants nothing.
      const resolvedWorkingDirectory = await deps.grantFolder(workingDirectory);
      return success({ id, directory: moved.value, workingDirectory, resolvedWorkingDirectory });
    },

    async forkThread({ workingDirectory, parentThreadId, forkedFromMessageId }) {
      const created = await deps.createSession(workingDirectory);
      // Noted only for a chat that exists; a refused creation leaves no record.
      if (created.ok) deps.recordFork(created.value.id, parentThreadId, forkedFromMessageId);
      return created;
    },
    remoteMessages: (threadId) => boxThreads.messages(threadId),
  };
}
