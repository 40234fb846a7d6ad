/*
 * Wraps the chat handlers so that a payload is first parsed by its channel's row in CHAT_REQUESTS.
 * A payload that doesn't parse gets the row's otherwise answer, and the handler isn't called. A
 * fault in the parsing or in the handler is logged and turned into the answer of withoutResult.
 */
import { IPC_CHANNELS } from '../../bridge/channels.ts';
import { messageOf } from '../../shared/message-of.ts';
import { AccountUnknown } from '../account/account-seat.ts';
import type { Logger } from '../log/logger.ts';
import { CHAT_REQUESTS, type ChatKey } from './chat-requests.ts';
import type { GroupHandlers } from './register-channels.ts';
import { withoutResult } from './without-account.ts';

type Handler = (payload: unknown) => unknown;

/** The same handlers, given only what their channels take; the page hears of a fault as of any other refusal. */
export function checkedHandlers(handlers: GroupHandlers<'chat'>, logger: Logger): GroupHandlers<'chat'> {
  const answer = async (key: ChatKey, handle: Handler, payload: unknown) => {
    try {
      const request = CHAT_REQUESTS[key];
      // The await keeps a rejected handler inside the try; a bare return would carry the rejection
      // past the catch.
      if (!request) return await handle(payload);
      const given = request.takes.safeParse(payload);
      return given.success ? await handle(given.data) : request.otherwise;
    } catch (error) {
      // A missing account is no fault of the channel: it goes on to the caller, unlogged.
      if (error instanceof AccountUnknown) throw error;
      logger.error(`${IPC_CHANNELS[key]} failed: ${messageOf(error)}`);
      return withoutResult(key, messageOf(error));
    }
  };
  const entries = Object.entries(handlers) as [ChatKey, Handler][];
  const checked = entries.map(([key, handle]) => [key, (payload: unknown) => answer(key, handle, payload)]);
  return Object.fromEntries(checked);
}
