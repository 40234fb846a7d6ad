/*
 * Carries a turn to the account's chat service and keeps the browser tabs informed of its start
 * and stop. Permission replies take a detour through replyWithApproval; the other channels go
 * straight to an account operation.
 */
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import { replyWithApproval } from './chat-script-approval.ts';
import type { RequestHandlers } from './register-channels.ts';

/** A turn from the person's message to its end, and what the agent asks on the way. */
export function chatTurnHandlers(app: Pick<App, 'accounts' | 'browserTabs' | 'scriptApprovals'>) {
  const account = accountOperations(app);
  return {
    chatPrompt(request) {
      // Told first: the engine may call the browser before the prompt is answered.
      app.browserTabs?.turnStarted(request.sessionID);
      return account('chat', 'prompt')(request);
    },
    chatAbort(session) {
      // The tabs learn of the stop before the engine is asked, so they don't depend on whether the
      // abort succeeds.
      app.browserTabs?.turnEnded(session.sessionID, 'stop');
      return account('chat', 'abort')(session);
    },
    chatRevert: account('chat', 'revert'),
    chatSessionStatus: account('chat', 'sessionStatus'),
    chatReportActiveTurns: account('chat', 'reportActiveTurns'),
    chatTablesWaitStatus: account('chat', 'tablesWaitStatus'),
    chatWorkWithParts: account('chat', 'workWithParts'),

    // Only a reply of 'once' with a script touches the approvals. The grant is taken back if
    // sending throws or the outcome isn't ok; without approvals the reply is simply sent.
    chatReplyPermission: (reply) => replyWithApproval(reply, app.scriptApprovals, account('chat', 'replyPermission')),
    chatPendingPermissions: account('account', 'pendingPermissions'),
    chatSavedPermissions: account('chat', 'savedPermissions'),
    chatDeleteSavedPermission: account('chat', 'deleteSavedPermission'),
    chatReplyQuestion: account('chat', 'replyQuestion'),
    chatPendingQuestions: account('chat', 'pendingQuestions'),

    chatCompact: account('chat', 'compact'),
    chatCompaction: account('chat', 'compaction'),
    chatContextBreakdown: account('contextBreakdowns', 'read'),
  } satisfies Partial<RequestHandlers>;
}
