/*
 * Carries a turn between the page and the chat service: the prompt, its stop, and the permissions
 * and questions in between. The browser tabs are told of the start and the stop before the chat
 * service is, so they don't depend on its answer. Handlers that expect a session id or a list
 * check for it and otherwise do nothing or answer null.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import type { App } from '../../app.ts';
import { accountOperations } from './account-operation.ts';
import { withText } from './chat-arguments.ts';
import { replyWithApproval } from './chat-script-approval.ts';
import type { RequestHandlers } from './register-channels.ts';

/** A turn from the person's message to its end, and what the agent asks on the way. */
export function chatTurnHandlers(app: Pick<App, 'accounts' | 'browserTabs' | 'scriptApprovals'>) {
  const account = accountOperations(app);
  return {
    chatPrompt(request) {
      // Read only for the id; the request itself goes on unchanged.
      const { sessionID } = asJsonObject(request);
      // Told first: the engine may call the browser before the prompt is answered.
      if (typeof sessionID === 'string') app.browserTabs?.turnStarted(sessionID);
      return account('chat', 'prompt')(request);
    },
    chatAbort(session) {
      const sessionID = String(session.sessionID);
      // The tabs learn of the stop even if the abort below fails.
      app.browserTabs?.turnEnded(sessionID, 'stop');
      return account('chat', 'abort')(session);
    },
    chatRevert: account('chat', 'revert'),
    chatSessionStatus: account('chat', 'sessionStatus'),
    async chatReportActiveTurns(sessions) {
      if (!Array.isArray(sessions)) return;
      // Entries that aren't texts are dropped and the rest still count: ['a', 7, 'b'] goes on as
      // ['a', 'b'].
      await account('chat', 'reportActiveTurns')(sessions.filter((session) => typeof session === 'string'));
    },
    async chatTablesWaitStatus(sessionID) {
      return typeof sessionID === 'string' ? account('chat', 'tablesWaitStatus')(sessionID) : null;
    },
    async chatWorkWithParts(sessionID) {
      if (typeof sessionID === 'string') await account('chat', 'workWithParts')(sessionID);
    },

    // The reply operation is handed over as a function, together with the script approvals, so the
    // reply reaches the chat service by way of replyWithApproval.
    chatReplyPermission: (reply) => replyWithApproval(reply, app.scriptApprovals, account('chat', 'replyPermission')),
    chatPendingPermissions: account('account', 'pendingPermissions'),
    chatSavedPermissions: withText(account('chat', 'savedPermissions')),
    chatDeleteSavedPermission: withText(account('chat', 'deleteSavedPermission')),
    chatReplyQuestion: account('chat', 'replyQuestion'),
    chatPendingQuestions: withText(account('chat', 'pendingQuestions')),

    chatCompact: account('chat', 'compact'),
    chatCompaction: account('chat', 'compaction'),
    chatContextBreakdown: account('contextBreakdowns', 'read'),
  } satisfies Partial<RequestHandlers>;
}
