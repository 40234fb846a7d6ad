/*
 * Ties the engine and session channels to the account's chat service. Most go straight through
 * accountOperations; deleting and forking take the ready account themselves, because the browser
 * state of the chat has to follow once the engine has agreed.
 */
import { messageOf } from '../../shared/message-of.ts';
import { success } from '../../shared/result.ts';
import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

/** The engine, and the chats that it keeps. */
export function chatSessionHandlers(app: Pick<App, 'accounts' | 'browserTabs' | 'deviceIdentity' | 'logger'>) {
  const account = accountOperations(app);

  // Not awaited: the chat is already deleted, so a tab that fails to close is only logged and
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

    // A temporary chat gets no preset: with temporary true the bracket is false, and the service
    // receives null. An absent or empty preset also becomes null.
    chatCreateSession: ({ workingDirectory, temporary, preset }) =>
      account('chat', 'createSession')(workingDirectory, temporary, (!temporary && preset) || null),
    chatSetWorkingDirectory: account('chat', 'setWorkingDirectory'),
    chatAllowFolderRules: account('chat', 'allowFolderRules'),
    chatListSessions: account('chat', 'listSessions'),
    chatLoadMessages: account('chat', 'loadMessages'),
    chatRemoteMessages: account('chat', 'remoteMessages'),
    chatSetTitle: account('chat', 'setTitle'),

    // One look at the seat for both steps: after the first, another account may sit there.
    async chatDeleteSession(session) {
      const { chat, browserReads } = await app.accounts.ready();
      // A chat service without deleteSession is treated like a missing account.
      if (!chat?.deleteSession) throw new AccountUnknown();
      const outcome = await chat.deleteSession(session);
      // When the engine refuses, the chat lives on and must keep its tabs and its browser reads.
      if (outcome.ok) {
        closeBrowser(session.sessionID);
        browserReads?.forget?.(session.sessionID);
      }
      return outcome;
    },
    async chatDiscardTemporary(session) {
      await account('chat', 'discardTemporary')(session);
      // Whatever outcome the service resolves to, the page hears success; only a thrown fault gets
      // through.
      return success(null);
    },
    chatForkThread: account('chat', 'forkThread'),
    async chatForkSession(fork) {
      const { chat, browserReads } = await app.accounts.ready();
      if (!chat?.forkSession) throw new AccountUnknown();
      const outcome = await chat.forkSession(fork);
      // The new chat's id exists only in a successful outcome. Only a literal true passes on the
      // browser reading; an absent flag counts as false.
      if (outcome.ok) browserReads?.inherit?.(fork.sessionID, outcome.value.id, fork.browserRead === true);
      return outcome;
    },
  } satisfies Partial<RequestHandlers>;
}
