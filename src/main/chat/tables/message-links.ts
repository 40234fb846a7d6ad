import { FILE_ID_PATTERN } from '../../../contract/file-id.ts';
import { decodeDataUrl } from '../../../shared/data-url.ts';
import { readDocumentHead } from '../../../shared/document-in-message.ts';
import { createLanes } from '../../../shared/lanes.ts';
import { MARKDOWN_MIME } from '../../../shared/markdown-data-url.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { PromptPart } from '../../../shared/prompt-request.ts';
import type { Logger } from '../../log/logger.ts';
import type { ChatState, OutgoingTurn } from '../chat-state.ts';
import type { TableChoicesStore } from './table-choices-store.ts';

export interface MessageLinksDeps {
  readonly state: Pick<ChatState, 'outgoing' | 'closing'>;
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
  bring(sessionID: string, turn: OutgoingTurn, fileIds: readonly string[]): Promise<void>;
  /** Takes back what only this message has linked. */
  takeBack(sessionID: string, turn: OutgoingTurn): Promise<void>;
  keep(sessionID: string, turn: OutgoingTurn): void;
  /** Links the files of a message that has gone out. */
  add(sessionID: string, fileIds: readonly string[]): Promise<void>;
  /** Takes back what was linked for messages that the end of the program has cut off. */
  releaseAbandoned(): Promise<void>;
}

export function createMessageLinks(deps: MessageLinksDeps): MessageLinks {
  const { state, linkFileToThread, unlinkFileFromThread, listThreadFiles, choices, logger } = deps;
  /** One chat's links change one after another: a late removal would end the link of a newer message. */
  const inLane = createLanes();
  /** Messages with noted files, and their chats; also those that a newer message has replaced on their way. */
  const undecided = new Map<OutgoingTurn, string>();

  const noted = (sessionID: string) => choices.notedLinks().get(sessionID) ?? [];
  const settle = (sessionID: string, fileIds: readonly string[]) => {
    const left = noted(sessionID).filter((id) => !fileIds.includes(id));
    if (left.length < noted(sessionID).length) choices.noteLinks(sessionID, left);
  };
  const isInAnother = (sessionID: string, fileId: string) =>
    [...undecided].some(([turn, chat]) => chat === sessionID && turn.ownLinks.includes(fileId));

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
    bring: (sessionID, turn, fileIds) =>
      inLane(sessionID, async () => {
        if (turn.stop.signal.aborted) return;
        const held = await listThreadFiles(sessionID);
        const before = noted(sessionID);
        const isOwn = (id: string) => before.includes(id) || held?.includes(id) === false;
        turn.ownLinks = fileIds.filter(isOwn);
        if (turn.ownLinks.length > 0) {
          undecided.set(turn, sessionID);
          choices.noteLinks(sessionID, [...new Set([...before, ...turn.ownLinks])]);
        }
        await link(sessionID, fileIds);
      }),

    takeBack: (sessionID, turn) =>
      inLane(sessionID, async () => {
        if (state.closing) return;
        undecided.delete(turn);
        const own = turn.ownLinks.filter((id) => noted(sessionID).includes(id) && !isInAnother(sessionID, id));
        turn.ownLinks = [];
        await unlink(sessionID, own, 'chat: could not unlink a file from its thread');
      }),

    keep(sessionID, turn) {
      undecided.delete(turn);
      settle(sessionID, turn.ownLinks);
      turn.ownLinks = [];
    },

    add(sessionID, fileIds) {
      settle(sessionID, fileIds);
      return inLane(sessionID, () => link(sessionID, fileIds));
    },

    async releaseAbandoned() {
      const releases = [...choices.notedLinks().keys()].map((sessionID) =>
        inLane(sessionID, async () => {
          if (state.closing || state.outgoing.has(sessionID)) return;
          const lost = 'chat: could not unlink the files of a message lost to a restart';
          await unlink(sessionID, noted(sessionID), lost);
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
