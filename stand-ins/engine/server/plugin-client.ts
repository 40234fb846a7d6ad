/*
 * Answers plugins straight from the conversation store, in the shape of an HTTP reply: data with
 * 200, or an error with 404.
 */
import type { Conversations } from '../conversations/conversations.ts';
import type { PluginClient } from '../plugins/plugin-hooks.ts';

/** What the application's plugin reads and writes, without a way over the network. */
export function pluginClient(conversations: Conversations): PluginClient {
  const reply = async <Data>(signal: AbortSignal | undefined, data: Data | undefined) => {
    signal?.throwIfAborted();
    return data === undefined
      ? { error: { name: 'NotFoundError' }, response: { status: 404 } }
      : { data, response: { status: 200 } };
  };
  return {
    session: {
      get: ({ sessionID, signal }) => reply(signal, conversations.session(sessionID)),
      async update({ sessionID, permission = [], signal }) {
        // Checked before the change, since `reply` looks at the signal only once the rules are
        // saved.
        signal?.throwIfAborted();
        // New rules go behind the old ones: [a] and a given [b] become [a, b].
        const rules = [...(conversations.session(sessionID)?.permission ?? []), ...permission];
        return reply(signal, conversations.change(sessionID, { permission: rules }));
      },
      message: ({ sessionID, messageID, signal }) =>
        reply(
          signal,
          conversations.entries(sessionID).find(({ info }) => info.id === messageID),
        ),
    },
  };
}
