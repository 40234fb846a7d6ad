/*
 * Leads the messages of linked pages to handlers and listeners and returns answers to the document
 * that asked. Both maps belong to the hub, so one registration serves every page linked through
 * it, and `sender` tells the pages apart. A request ends in an answer or a failure with the same
 * id, while a message that was merely sent gets no reply.
 */
import type { ChannelHandler, ChannelHub, ChannelListener, MessageSender } from '../channel-hub.ts';
import { createListeners, type Listeners } from '../listeners.ts';
import type { Log } from '../log.ts';
import type { Message } from '../messages/message-frames.ts';
import type { Page } from '../page.ts';
import { zoomFactor } from '../zoom-factor.ts';
import { type ChannelLink, type LinkedDocument, linkChannels } from './channel-link.ts';
import type { ProtocolSession } from './devtools-connection.ts';

/** The hub as the windows see it: they link each page before its first document loads. */
export interface LinkingChannelHub extends ChannelHub {
  /** `bridge` as in `PageOptions`. Settles when the bridge will run in the next document, before its scripts. */
  link(page: Page, session: ProtocolSession, bridge: string): Promise<ChannelLink>;
}

/**
 * One object for both, since `tell` passes a single value on to the listeners.
 */
interface SentMessage {
  readonly argument: unknown;
  readonly sender: MessageSender;
}

export function createChannelHub({ log }: { readonly log: Log }): LinkingChannelHub {
  const handlers = new Map<string, ChannelHandler>();
  const listeners = new Map<string, Listeners<SentMessage>>();

  // Keeps hold of the asking document, so that a slow answer can't go to its successor. The `try`
  // covers the `post` as well: a value that it refuses to send fails the request instead of
  // leaving it open.
  async function answer(document: LinkedDocument, channel: string, id: number, { argument, sender }: SentMessage) {
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nobody answers on the channel "${channel}"`);
      document.post({ kind: 'answer', id }, await handler(argument, sender));
    } catch (error) {
      document.post({ kind: 'failure', id }, messageOf(error));
    }
  }

  function receive(page: Page, document: LinkedDocument, message: Message, argument: unknown) {
    // Only the top frame has a bridge.
    const sent = { argument, sender: { page, frameAddress: page.address, topFrame: true } };
    // Not awaited: other messages are received while a handler works.
    if (message.kind === 'request') void answer(document, message.channel, message.id, sent);
    else if (message.kind === 'send') listeners.get(message.channel)?.tell(sent);
    else if (message.kind === 'zoom') tellZoom(page, document);
  }

  return {
    handle(channel, handler) {
      // Two handlers would both want to answer the same request, so a channel takes one at a time.
      if (handlers.has(channel)) throw new Error(`The channel "${channel}" has a handler already`);
      handlers.set(channel, handler);
      return () => {
        // Called late, this must not remove a different handler that has taken the channel since.
        if (handlers.get(channel) === handler) handlers.delete(channel);
      };
    },
    // A channel can have many listeners; the first one creates their list, and later ones join it.
    // What is sent on a channel without a list is dropped.
    listen(channel, listener: ChannelListener) {
      const others = listeners.get(channel) ?? createListeners<SentMessage>();
      listeners.set(channel, others);
      return others.add(({ argument, sender }) => listener(argument, sender));
    },
    link: (page, session, bridge) =>
      linkChannels({
        session,
        bridge,
        // Each new document learns its zoom unasked, as it knows nothing of what the one before it
        // was told.
        onDocument: (document) => tellZoom(page, document),
        onMessage: (document, message, value) => receive(page, document, message, value),
        onFault: (error) => log('A message of a page has failed', { address: page.address, error: messageOf(error) }),
      }),
  };
}

function tellZoom(page: Page, document: LinkedDocument) {
  document.post({ kind: 'zoom' }, zoomFactor(page.zoomLevel));
}

/**
 * Anything can be thrown, not just an `Error`; the page gets text in either case.
 */
function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
