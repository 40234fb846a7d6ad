/*
 * Passes each chat request on to the chat service of the seated account and returns its answer.
 */
import type { AccountBlock } from '../../server/account-block.ts';
import type { AccountSeat } from '../../server/account-seat.ts';
import type { RequestHandlers } from './register-channels.ts';

type ChatHandlers = Pick<RequestHandlers, Extract<keyof RequestHandlers, `chat${string}`>>;

export function chatHandlers(accounts: AccountSeat<AccountBlock>): ChatHandlers {
  // Asked anew for each request, so no handler holds on to the chat of an account that has since
  // left the seat.
  const chat = async () => (await accounts.ready()).chat;
  return {
    chatEnsureEngine: async () => (await chat()).ensureEngine(),
    chatEngineState: async () => (await chat()).engineState(),
    chatModels: async () => (await chat()).models(),
    // Only the folder is passed on, not the whole request.
    chatCreateSession: async ({ workingDirectory }) => (await chat()).createSession(workingDirectory),
    chatLoadMessages: async (session) => (await chat()).loadMessages(session),
    chatPrompt: async (prompt) => (await chat()).prompt(prompt),
    chatSessionStatus: async (session) => (await chat()).sessionStatus(session),
    chatAbort: async (session) => (await chat()).abort(session),
  };
}
