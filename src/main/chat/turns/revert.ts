/*
 * Has the engine take back a message, and once more after an abort if it answers that a turn is
 * running. `onReverted` is called only when the engine has accepted the revert, and before the
 * caller gets its success.
 */
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { bodyOf, type EngineRequests, sessionPath } from '../engine-requests.ts';

const TURN_IS_RUNNING = 409;

interface RevertDeps {
  readonly requests: EngineRequests;
  abort(session: SessionRef): Promise<unknown>;
  /** What was known of the chat's history counts no more. */
  onReverted(sessionID: string): void;
}

export type Revert = (target: SessionRef & { readonly messageID: string }) => Promise<ChatResult<null>>;

/** Takes back a message and all that came after it. */
export function createRevert({ requests, abort, onReverted }: RevertDeps): Revert {
  const post = ({ sessionID, directory, messageID }: SessionRef & { readonly messageID: string }) =>
    requests.send({
      method: 'POST',
      path: `${sessionPath(sessionID)}/revert`,
      query: { directory },
      body: { messageID },
    });

  return async (target) => {
    let reply = await post(target);
    if (reply.ok && reply.value.status === TURN_IS_RUNNING) {
      // What came of the abort isn't looked at: the second post shows whether the turn still runs.
      // There is no third, and another 409 goes to `bodyOf` like any other status.
      await abort(target);
      reply = await post(target);
    }
    if (!reply.ok) return refusal(reply.reason);
    const reverted = bodyOf('the revert', reply.value);
    if (!reverted.ok) return reverted;
    onReverted(target.sessionID);
    return success(null);
  };
}
