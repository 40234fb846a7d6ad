import {
  type Answer,
  type Argument,
  type ChannelKey,
  IPC_CHANNELS,
  type RequestKey,
  type SendKey,
} from '../../../bridge/channels.ts';
import type { ChannelHub, MessageSender } from '../../../platform/channels.ts';
import { AccountUnknown } from '../../server/account-seat.ts';

export type RequestHandlers = {
  readonly [Key in RequestKey]: (argument: Argument<Key>) => Answer<Key> | Promise<Answer<Key>>;
};

export type SendListeners = { readonly [Key in SendKey]: (argument: Argument<Key>) => void };

export interface ChannelDeps {
  readonly hub: ChannelHub;
  readonly requests: RequestHandlers;
  readonly sends: SendListeners;
  /** Whether the message comes from the interface's own top frame. */
  isTrusted(sender: MessageSender): boolean;
  /** What a channel answers when its handler met no seated account. */
  withoutAccount(key: RequestKey): unknown;
}

/** Answers every channel of the table; a channel without a handler doesn't compile. */
export function registerChannels({ hub, requests, sends, isTrusted, withoutAccount }: ChannelDeps): void {
  for (const [key, handler] of entries<RequestKey>(requests)) {
    const channel = IPC_CHANNELS[key];
    hub.handle(channel, async (argument, sender) => {
      if (!isTrusted(sender)) throw new Error(`Rejected ${channel} from an untrusted frame`);
      try {
        return await handler(argument);
      } catch (error) {
        if (error instanceof AccountUnknown) return withoutAccount(key);
        throw error;
      }
    });
  }
  for (const [key, listener] of entries<SendKey>(sends)) {
    hub.listen(IPC_CHANNELS[key], (argument, sender) => {
      if (isTrusted(sender)) listener(argument);
    });
  }
}

/** The hub brings any value; what each channel carries is promised by the bridge, the only sender it trusts. */
function entries<Key extends ChannelKey>(handlers: object): [Key, (argument: unknown) => unknown][] {
  return Object.entries(handlers) as [Key, (argument: unknown) => unknown][];
}
