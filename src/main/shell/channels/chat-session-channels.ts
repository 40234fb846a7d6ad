/*
 * Answers requests about the engine and the life of a chat, from its creation to its deletion or
 * fork. Plain requests go straight to an operation of the seated account, others first have their
 * fields read into texts or null. Deleting and forking take the chat and the browser reads from
 * one look at the seat, and follow up only when the chat operation went well.
 */
import { readPlantedPreset } from '../../../contract/chat-metadata.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { success } from '../../../shared/result.ts';
import type { App } from '../../app.ts';
import { AccountUnknown } from '../../server/account/account-seat.ts';
import { accountOperations } from './account-operation.ts';
import { sessionRef, textOrEmpty, textOrNull, withText } from './chat-arguments.ts';
import type { RequestHandlers } from './register-channels.ts';

/** The engine, and the chats that it keeps. */
export function chatSessionHandlers(app: Pick<App, 'accounts' | 'browserTabs' | 'deviceIdentity' | 'logger'>) {
  const account = accountOperations(app);

  // Not awaited by its caller: the chat is already gone, so a tab that won't close is logged and
  // doesn't change the answer.
  function closeBrowser(sessionID: string): void {
    app.browserTabs?.closeThread(sessionID).catch((error: unknown) => {
      app.logger.warn(`Browser tabs of a deleted chat did not close: ${messageOf(error)}`);
    });
  }

  return {
    chatEnsureEngine: account('chat', 'ensureEngine'),
    chatEngineState: account('chat', 'engineState'),
    chatModels: account('chat', 'models'),
    chatDeviceId: () => app.deviceIdentity ?? '',

    chatCreateSession(payload) {
      const request = asJsonObject(payload);
      // Only a real true makes a temporary chat; 'true' or 1 gives a lasting one. A temporary chat
      // takes no preset, so that isn't even read.
      const temporary = request.temporary === true;
      // A chat is worth more than its preset: one that can't be read is left out.
      const preset = temporary ? null : readPlantedPreset(request.preset);
      return account('chat', 'createSession')(textOrNull(request.workingDirectory), temporary, preset);
    },
    chatSetWorkingDirectory(payload) {
      // Anything but a text becomes null, so a missing folder isn't mistaken for one called
      // 'undefined'.
      const workingDirectory = textOrNull(asJsonObject(payload).workingDirectory);
      return account('chat', 'setWorkingDirectory')({ ...sessionRef(payload), workingDirectory });
    },
    chatAllowFolderRules(payload) {
      const { directory, state } = asJsonObject(payload);
      return account('chat', 'allowFolderRules')({ directory: textOrEmpty(directory), state: textOrEmpty(state) });
    },
    chatListSessions: account('chat', 'listSessions'),
    chatLoadMessages: account('chat', 'loadMessages'),
    chatRemoteMessages: withText(account('chat', 'remoteMessages')),
    chatSetTitle: account('chat', 'setTitle'),

    // One look at the seat for both steps: after the first, another account may sit there.
    async chatDeleteSession(payload) {
      const session = sessionRef(payload);
      const { chat, browserReads } = await app.accounts.ready();
      // A block may be seated without a chat service, or with one that can't delete.
      if (!chat?.deleteSession) throw new AccountUnknown();
      const outcome = await chat.deleteSession(session);
      // After a refused deletion the chat lives on, so its tabs and browser reads stay.
      if (outcome.ok) {
        closeBrowser(session.sessionID);
        browserReads?.forget?.(session.sessionID);
      }
      return outcome;
    },
    async chatDiscardTemporary(payload) {
      // The operation's own answer is dropped: the page gets success once it has finished, and an
      // exception still passes through.
      await account('chat', 'discardTemporary')(sessionRef(payload));
      return success(null);
    },
    chatForkThread(payload) {
      const { workingDirectory, parentThreadId, forkedFromMessageId } = asJsonObject(payload);
      // A missing folder goes on as null, missing ids as empty texts.
      return account(
        'chat',
        'forkThread',
      )({
        workingDirectory: textOrNull(workingDirectory),
        parentThreadId: textOrEmpty(parentThreadId),
        forkedFromMessageId: textOrEmpty(forkedFromMessageId),
      });
    },
    async chatForkSession(fork) {
      // One look at the seat, as for deletion, so that the fork and its browser reads belong to
      // the same account.
      const { chat, browserReads } = await app.accounts.ready();
      if (!chat?.forkSession) throw new AccountUnknown();
      const outcome = await chat.forkSession(fork);
      // The new chat takes over from the old one, in that order of ids. The outcome has the new id
      // only when it is ok, and the last argument is true only for a real true.
      if (outcome.ok) browserReads?.inherit?.(String(fork.sessionID), outcome.value.id, fork.browserRead === true);
      return outcome;
    },
  } satisfies Partial<RequestHandlers>;
}
