/*
 * Walks back through a chat's replaced messages one at a time, reading the next only when the
 * consumer asks for it.
 */
import type { NamedVariant } from '../../../shared/earlier-variant.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { EarlierVariant } from '../../thread-runtime/message-tree.ts';
import { restingMessages } from './latest-turn.ts';

/** What this device keeps of a chat's replaced messages, the latest first. */
export async function* readEarlierVariants(sessionID: string): AsyncGenerator<EarlierVariant> {
  // Each variant's name is the cursor for the one before it; null asks for the latest.
  for (let variant = await readBefore(sessionID, null); variant; variant = await readBefore(sessionID, variant.name)) {
    const { after, isAskedAnew, messages } = variant;
    yield { after, isAskedAnew, messages: restingMessages(messages) };
  }
}

async function readBefore(sessionID: string, before: string | null): Promise<NamedVariant | null> {
  const read = await bridge().chat.earlierVariant({ sessionID, before }).catch(refusalOf);
  // A read that isn't ok ends the walk just as the last variant does.
  return read.ok ? read.value : null;
}
