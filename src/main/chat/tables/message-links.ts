import { FILE_ID_PATTERN } from '../../../contract/file-id.ts';
import { decodeDataUrl } from '../../../shared/data-url.ts';
import { readDocumentHead } from '../../../shared/document-in-message.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { MARKDOWN_MIME } from '../../../shared/markdown-data-url.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import type { Logger } from '../../log/logger.ts';
import type { OutgoingTurn, TurnsUnderWay } from '../turns/turns-under-way.ts';
import type { TableChoicesStore } from './table-choices-store.ts';

export interface MessageLinksDeps {
  readonly turns: Pick<TurnsUnderWay, 'isClosing'>;
  /** Both fail when the server didn't do it; a link that is already gone counts as removed. */
  linkFileToThread(fileId: string, threadId: string): Promise<void>;
  unlinkFileFromThread(fileId: string, threadId: string): Promise<void>;
  /** Null when the server can't tell them all. */
  listThreadFiles(threadId: string): Promise<readonly string[] | null>;
  readonly choices: TableChoicesStore;
  readonly logger: Logger;
}

/**
 * The files that messages bring into their chats on the server. A file that was linked for a message counts as noted until
 * a message with it went out; what is noted and in no waiting message any more leaves the chat.
 */
interface MessageLinks {
  /** Links the files of a message that is on its way. */
  bring(turn: OutgoingTurn, fileIds: readonly string[]): Promise<void>;
  /** Takes back what only this message has linked. */
  takeBack(turn: OutgoingTurn): Promise<void>;
  keep(turn: OutgoingTurn): void;
  /** Links the files of a message that has gone out. */
  add(sessionID: string, fileIds: readonly string[]): Promise<void>;
  /** Takes back what was linked for messages that the end of the program has cut off. */
  releaseAbandoned(): Promise<void>;
}

export function createMessageLinks(deps: MessageLinksDeps): MessageLinks {
  const { turns, linkFileToThread, unlinkFileFromThread, listThreadFiles, choices, logger } = deps;
  /** One chat's links change one after another: a late removal would end the link of a newer message. */
  const inLane = createLanes();
  /** By message on its way, the files that hold to the chat only through such messages. */
  const undecided = new Map<OutgoingTurn, readonly string[]>();

  const noted = (sessionID: string) => choices.notedLinks().get(sessionID) ?? [];
  const settle = (sessionID: string, fileIds: readonly string[]) => {
    const left = noted(sessionID).filter((id) => !fileIds.includes(id));
    if (left.length < noted(sessionID).length) choices.noteLinks(sessionID, left);
  };
  const isOnItsWay = (sessionID: string, fileId: string) =>
    [...undecided].some(([turn, fileIds]) => turn.sessionID === sessionID && fileIds.includes(fileId));

  const link = async (sessionID: string, fileIds: readonly string[]) => {
    const linking = fileIds.map((fileId) =>
      linkFileToThread(fileId, sessionID).catch((error: unknown) => {
        logger.warn('chat: could not link a file to its thread', { error: messageOf(error) });
      }),
    );
    await Promise.all(linking);
  };

  /** What the server doesn't remove now stays noted. */
  const unlink = async (sessionID: string, fileIds: readonly string[], warning: string) => {
    const unlinking = fileIds.map((fileId) =>
      unlinkFileFromThread(fileId, sessionID).then(
        () => settle(sessionID, [fileId]),
        (error: unknown) => logger.warn(warning, { error: messageOf(error) }),
      ),
    );
    await Promise.all(unlinking);
  };

  return {
    bring: (turn, fileIds) =>
      inLane(turn.sessionID, async () => {
        const { sessionID } = turn;
        if (turn.stopped.aborted) return;
        const held = await listThreadFiles(sessionID);
        const before = noted(sessionID);
        const isOwn = (id: string) => before.includes(id) || held?.includes(id) === false;
        const own = fileIds.filter(isOwn);
        if (own.length > 0) {
          undecided.set(turn, own);
          choices.noteLinks(sessionID, [...new Set([...before, ...own])]);
        }
        await link(sessionID, fileIds);
      }),

    takeBack: (turn) =>
      inLane(turn.sessionID, async () => {
        if (turns.isClosing()) return;
        const { sessionID } = turn;
        const linked = undecided.get(turn) ?? [];
        undecided.delete(turn);
        const own = linked.filter((id) => noted(sessionID).includes(id) && !isOnItsWay(sessionID, id));
        await unlink(sessionID, own, 'chat: could not unlink a file from its thread');
      }),

    keep(turn) {
      settle(turn.sessionID, undecided.get(turn) ?? []);
      undecided.delete(turn);
    },

    add(sessionID, fileIds) {
      settle(sessionID, fileIds);
      return inLane(sessionID, () => link(sessionID, fileIds));
    },

    async releaseAbandoned() {
      const releases = [...choices.notedLinks().keys()].map((sessionID) =>
        inLane(sessionID, async () => {
          if (turns.isClosing()) return;
          const abandoned = noted(sessionID).filter((id) => !isOnItsWay(sessionID, id));
          await unlink(sessionID, abandoned, 'chat: could not unlink the files of a message lost to a restart');
        }),
      );
      await Promise.all(releases);
    },
  };
}

const HEAD_BYTES = 4096;
/** Of an address: whole groups of base64 digits, so that it decodes when it is cut here. */
const HEAD_CHARS = Math.ceil(HEAD_BYTES / 3) * 4;

/** Every file of the library that a message brings along: `originals`, and those that its documents were made of. */
export function linkedFileIds(parts: readonly PromptPart[], originals: readonly string[] = []): readonly string[] {
  const named = [...originals, ...parts.flatMap(filesOfDocument)];
  return [...new Set(named.filter((id) => FILE_ID_PATTERN.test(id)))];
}

function filesOfDocument(part: PromptPart): readonly string[] {
  if (part.type !== 'file' || part.mime !== MARKDOWN_MIME) return [];
  const { url } = part;
  const content = decodeDataUrl(url.slice(0, url.indexOf(',') + 1 + HEAD_CHARS)) ?? decodeDataUrl(url);
  if (!content) return [];
  return readDocumentHead(new TextDecoder().decode(content.bytes.subarray(0, HEAD_BYTES)))?.files ?? [];
}
