import type { ChatResult } from '../../shared/chat-result.ts';
import type { PermissionReply } from '../../shared/permission-reply.ts';
import type { ScriptApprovals } from '../shell/neighbours.ts';

/**
 * Answers the engine's request. The script that the person approved with it may run from before the engine reads the
 * answer, and no longer when the answer doesn't arrive.
 */
export async function replyWithApproval(
  reply: PermissionReply,
  approvals: ScriptApprovals | null,
  send: (reply: PermissionReply) => Promise<ChatResult<null>>,
): Promise<ChatResult<null>> {
  const { response, approvedScript } = reply;
  if (response !== 'once' || typeof approvedScript !== 'string') return send(reply);
  approvals?.grant(approvedScript);
  let arrived = false;
  try {
    const outcome = await send(reply);
    arrived = outcome.ok;
    return outcome;
  } finally {
    if (!arrived) approvals?.revoke(approvedScript);
  }
}
