import type { BoxReply } from '../../shared/box-reply.ts';
import { type Result, refusal, success } from '../../shared/result.ts';

/** What the server has answered to the signed-in person, or what they read when it didn't: `unreachable` is up to the caller. */
export function sessionAnswer(
  reply: BoxReply,
  unreachable: string,
): Result<{ readonly status: number; readonly body: unknown }> {
  if (reply.outcome === 'unreachable') return refusal(unreachable);
  if (reply.outcome === 'no_session' || reply.status === 401) return refusal('Сессия истекла. Войдите заново.');
  return success(reply);
}
