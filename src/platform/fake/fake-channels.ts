/*
 * Connects handlers and listeners with a test that plays the page. A request goes to the one
 * handler of its channel and brings back a result, while a sent message goes to each listener of
 * its channel and brings back nothing. What crosses is cloned, so neither side can change the
 * other's objects.
 */
import type { ChannelHandler, ChannelHub, ChannelListener, MessageSender } from '../channels.ts';

export interface FakeChannels extends ChannelHub {
  /** As a page would; fails as its request would. */
  request(channel: string, argument: unknown, sender: MessageSender): Promise<unknown>;
  send(channel: string, argument: unknown, sender: MessageSender): void;
}

export function createFakeChannels(): FakeChannels {
  const handlers = new Map<string, ChannelHandler>();
  const listeners = new Set<{ readonly channel: string; readonly listener: ChannelListener }>();
  return {
    handle(channel, handler) {
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    listen(channel, listener) {
      // A new object for each registration, so the same function can listen twice and be removed
      // once.
      const entry = { channel, listener };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    async request(channel, argument, sender) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nobody answers on the channel "${channel}"`);
      // Cloned both ways: a value that can't be cloned, such as a function, makes the request
      // fail.
      return structuredClone(await handler(structuredClone(argument), sender));
    },
    send(channel, argument, sender) {
      for (const entry of listeners) if (entry.channel === channel) entry.listener(structuredClone(argument), sender);
    },
  };
}
