import type { Dispose } from './listeners.ts';
import type { Page } from './page.ts';

/** Who sent a message: receivers refuse whom they don't expect. */
export interface MessageSender {
  readonly page: Page;
  readonly frameAddress: string;
  readonly topFrame: boolean;
}

export type ChannelHandler = (argument: unknown, sender: MessageSender) => unknown;
export type ChannelListener = (argument: unknown, sender: MessageSender) => void;

/**
 * Messages between pages and this process: plain data with absent fields as absent, byte arrays as byte arrays, in the
 * order in which they were sent, however long they are. Only what a page sends on different channels, and answers among
 * themselves, may pass each other. A long byte array isn't copied: leave it as it is once it is sent.
 */
export interface ChannelHub {
  /** Answers the requests of one channel; what it throws fails the request with the same message. */
  handle(channel: string, handler: ChannelHandler): Dispose;
  /** Hears what is sent without waiting for an answer. */
  listen(channel: string, listener: ChannelListener): Dispose;
}
