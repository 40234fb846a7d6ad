import { orvantaMetadata, plantedWorkingDirectory } from '../../../contract/chat-metadata.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ThreadMessagesView } from '../../../contract/threads.ts';
import type { ChatRefusal, ChatResult } from '../../../shared/chat-result.ts';
import type { CreatedSession, SessionFork, ThreadFork } from '../../../shared/engine-session.ts';
import { limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal, success } from '../../../shared/result.ts';
import type { BrowserReads } from '../../browser/browser-reads.ts';
import { DISK_FULL } from '../../data-folder/file-trouble.ts';
import { isSandbox } from '../../data-folder/real-place.ts';
import type { Logger } from '../../log/logger.ts';
import {
  type EngineRequests,
  type LoadMessages,
  listEngineSessions,
  refusalOf,
  sessionPath,
} from '../engine-requests.ts';
import { copySandbox, newSandbox, removeSandbox } from '../folders/sandbox.ts';
import type { KnownChats } from './known-chats.ts';
import { branchTitle, setTitle } from './session-titles.ts';

const TEMPORARY = refusal('A temporary chat cannot be forked into an ordinary one.');
const FOREIGN_FORK_POINT = refusal('Fork point is not a message of this chat');
const WITHOUT_ID = refusal('Engine forked a session without an id');
const NO_SPACE = refusal(DISK_FULL);
const NOT_NOTED = refusal('Не получилось записать её на диск. Проверьте, есть ли там место, и попробуйте ещё раз.');

export interface ForksDeps {
  readonly requests: EngineRequests;
  readonly knownChats: Pick<KnownChats, 'isTemporary' | 'whileMaking' | 'foldersInMaking'>;
  readonly chatsRoot: string;
  /** Null when the engine may work in the folder. */
  folderBarrier(directory: string): Promise<ChatRefusal | null>;
  /** Gives the folder's real path. */
  grantFolder(folder: string | null): Promise<string | null>;
  readonly loadMessages: LoadMessages;
  createSession(workingDirectory: string | null): Promise<ChatResult<CreatedSession>>;
  /** The chats that the server holds, of all devices. */
  readonly boxThreads: { messages(threadId: string): Promise<ChatResult<ThreadMessagesView>> };
  /** The files that one chat has on the server are another's from now on, too. Doesn't wait. */
  shareFiles(from: string, to: string): void;
  /** Notes which chat and message of the server a new chat goes on from. */
  recordFork(sessionID: string, threadId: string, messageId: string): void;
  /** Chats that the engine still has to delete. */
  readonly engineDeletions: {
    remember(sessionID: string): void;
    /** Whether the next start will have forgotten it too. */
    forget(sessionID: string): boolean;
    has(sessionID: string): boolean;
  };
  readonly browserReads: Pick<BrowserReads, 'inherit' | 'forget'>;
  readonly logger: Logger;
}

export interface Forks {
  /** Copies a chat, whole or up to a message, into one that goes its own way. */
  forkSession(fork: SessionFork): Promise<ChatResult<Omit<CreatedSession, 'title'>>>;
  /** Goes on here from a chat that only the server holds. */
  forkThread(fork: ThreadFork): Promise<ChatResult<CreatedSession>>;
  /** Gives copies their own folders that an earlier run has left in those of their sources. Never fails. */
  finishForks(): Promise<void>;
  remoteMessages(threadId: string): Promise<ChatResult<ThreadMessagesView>>;
}

export function createForks(deps: ForksDeps): Forks {
  const { requests, knownChats, loadMessages, boxThreads, logger } = deps;
  // Two forks of one chat would take the same number.
  const oneByOne = limitRunning(1);

  /** Why no copy may begin there. */
  const barrierOf = async ({ sessionID, directory, messageID }: SessionFork): Promise<ChatRefusal | null> => {
    if (knownChats.isTemporary(sessionID)) return TEMPORARY;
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
      const forked = await inCopiedSandbox(deps, fork.directory, (sandbox) => forkInto(deps, fork, sandbox));
      if (!forked.ok) return forked;
      const { id, directory, title } = forked.value;
      deps.shareFiles(fork.sessionID, id);
      await oneByOne(() => renameBranch(id, directory, title));
      const { workingDirectory } = fork;
      const resolvedWorkingDirectory = await deps.grantFolder(workingDirectory);
      return success({ id, directory, workingDirectory, resolvedWorkingDirectory });
    },

    async forkThread({ workingDirectory, parentThreadId, forkedFromMessageId }) {
      const created = await deps.createSession(workingDirectory);
      if (created.ok) deps.recordFork(created.value.id, parentThreadId, forkedFromMessageId);
      return created;
    },
    async finishForks() {
      // One that is being made looks the same.
      if (knownChats.foldersInMaking().length > 0) return;
      const listed = await listEngineSessions(requests);
      if (!listed.ok) return;
      for (const { id, sourceID, title, directory, workingDirectory } of strandedForks(listed.value)) {
        if (deps.engineDeletions.has(id) || !(await isSandbox(deps.chatsRoot, directory))) continue;
        const made = await inCopiedSandbox(deps, directory, async (sandbox) => {
          if (!deps.browserReads.inherit(sourceID, id, false)) return NOT_NOTED;
          const moved = await moveFork(deps, id, directory, sandbox);
          // Without an answer it may be there all the same. If it isn't, the next start clears the folder away.
          return success(moved.ok ? sandbox : null);
        });
        const sandbox = made.ok ? made.value : null;
        if (sandbox !== null) {
          await handWorkingFolder(deps, id, sandbox, workingDirectory);
          await oneByOne(() => renameBranch(id, sandbox, title));
        } else logger.warn('chat: a fork stays in the folder of its source', { sessionID: id });
      }
    },
    remoteMessages: (threadId) => boxThreads.messages(threadId),
  };
}

interface StrandedFork {
  readonly id: string;
  readonly sourceID: string;
  readonly title: string;
  readonly directory: string;
  readonly workingDirectory: string | null;
}

/** The engine makes a copy in its source's folder, and may do so after the program has been killed. */
export function strandedForks(rows: readonly JsonObject[]): readonly StrandedFork[] {
  const createdAt = ({ time }: JsonObject) => Number(asJsonObject(time).created);
  const chats = rows.filter(({ parentID }) => typeof parentID !== 'string');
  const sources = new Map<unknown, JsonObject>();
  return chats
    .toSorted((one, other) => createdAt(one) - createdAt(other))
    .flatMap((chat) => {
      const { id, title, directory } = chat;
      const source = sources.get(directory);
      if (!source) sources.set(directory, chat);
      if (!source || typeof id !== 'string' || typeof title !== 'string' || typeof directory !== 'string') return [];
      if (branchTitle(title, []) === null) return [];
      const folder = plantedWorkingDirectory(source.metadata);
      const workingDirectory = folder.planted ? folder.value : null;
      return [{ id, sourceID: String(source.id), title, directory, workingDirectory }];
    });
}

interface OwnFork {
  readonly id: string;
  readonly directory: string;
  /** As the engine has named it. */
  readonly title: unknown;
}

/** Makes a folder that begins as the source's does, and puts a copied chat there, or leaves nothing of the folder. */
async function inCopiedSandbox<Copy>(
  { knownChats, chatsRoot, logger }: ForksDeps,
  source: string,
  put: (sandbox: string) => Promise<ChatResult<Copy>>,
): Promise<ChatResult<Copy>> {
  let sandbox: string;
  try {
    sandbox = newSandbox(chatsRoot);
  } catch (error) {
    return copyRefusal(error);
  }
  // Before it is filled: that may take a while, and what no chat claims is cleared away.
  return knownChats.whileMaking(sandbox, async () => {
    // The files come first: what is cut off on the way has made no chat yet.
    const copied = await copySandbox(chatsRoot, source, sandbox).then(() => null, copyRefusal);
    const made = copied ?? (await put(sandbox));
    if (!made.ok) {
      await removeSandbox(chatsRoot, sandbox).catch((error: unknown) => {
        logger.warn('chat: the folder made for the fork could not be removed', { sandbox, error: messageOf(error) });
      });
    }
    return made;
  });
}

function copyRefusal(error: unknown): ChatRefusal {
  return (error as NodeJS.ErrnoException).code === 'ENOSPC' ? NO_SPACE : refusalOf(error);
}

async function forkInto(deps: ForksDeps, fork: SessionFork, sandbox: string): Promise<ChatResult<OwnFork>> {
  const { requests, engineDeletions, browserReads, logger } = deps;
  const { sessionID, directory: source, messageID, browserRead = false } = fork;
  const forked = await requests.ask('to fork the session', {
    method: 'POST',
    path: `${sessionPath(sessionID)}/fork`,
    query: { directory: source },
    body: { messageID },
  });
  if (!forked.ok) return forked;
  const { id, title, directory } = asJsonObject(forked.value);
  if (typeof id !== 'string' || id === '') return WITHOUT_ID;
  const landed = typeof directory === 'string' && directory !== '' ? directory : source;
  // Until it has left the source's folder it counts as deleted: nobody sees it, and if this is cut off it goes.
  engineDeletions.remember(id);
  const settled = browserReads.inherit(sessionID, id, browserRead)
    ? await settleFork(deps, { id, landed, sandbox, workingDirectory: fork.workingDirectory })
    : NOT_NOTED;
  // A whole fork that the next start still took for a deleted one would be lost with all that is written in it.
  if (settled.ok && engineDeletions.forget(id)) return success({ id, directory: sandbox, title });

  const deleted = await requests.ask('to delete the stranded fork', { method: 'DELETE', path: sessionPath(id) });
  if (deleted.ok) {
    browserReads.forget(id);
    engineDeletions.forget(id);
  } else {
    engineDeletions.remember(id);
    logger.warn('chat: the stranded fork session is deleted later', { sessionID: id, error: deleted.reason });
  }
  return settled.ok ? NOT_NOTED : settled;
}

interface LandedFork {
  readonly id: string;
  /** Where the engine has put it. */
  readonly landed: string;
  readonly sandbox: string;
  readonly workingDirectory: string | null;
}

async function settleFork(deps: ForksDeps, fork: LandedFork): Promise<ChatResult<unknown>> {
  const { id, landed, sandbox, workingDirectory } = fork;
  const moved = await moveFork(deps, id, landed, sandbox);
  return moved.ok ? handWorkingFolder(deps, id, sandbox, workingDirectory) : moved;
}

const moveFork = ({ requests }: ForksDeps, sessionID: string, landed: string, sandbox: string) =>
  requests.ask('to move the fork into its own folder', {
    method: 'POST',
    path: '/experimental/control-plane/move-session',
    query: { directory: landed },
    body: { sessionID, destination: { directory: sandbox } },
  });

const handWorkingFolder = ({ requests }: ForksDeps, id: string, sandbox: string, workingDirectory: string | null) =>
  requests.ask('to hand the fork its working folder', {
    method: 'PATCH',
    path: sessionPath(id),
    query: { directory: sandbox },
    body: { metadata: orvantaMetadata(workingDirectory) },
  });
