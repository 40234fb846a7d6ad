import type { SessionRef } from '../../../shared/chat-session.ts';
import { bridge } from '../../bridge.ts';

/** Settles once the engine has been told, or can't be: a turn that goes on shows itself. */
export async function stopEngine(session: SessionRef): Promise<void> {
  await bridge()
    .chat.abort(session)
    .catch(() => null);
}
