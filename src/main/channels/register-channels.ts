import {
  type Answer,
  type Argument,
  type ChannelKey,
  IPC_CHANNELS,
  type RequestKey,
  type SendKey,
} from '../../bridge/channels.ts';
import type { MessageSender } from '../../platform/channels.ts';
import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import { withoutAccount } from './without-account.ts';

export type RequestHandlers = {
  readonly [Key in RequestKey]: (argument: Argument<Key>) => Answer<Key> | Promise<Answer<Key>>;
};

/** The handlers of one group: the keys of its channels begin with its name. */
export type GroupHandlers<Group extends string> = Pick<RequestHandlers, Extract<RequestKey, `${Group}${string}`>>;

export type SendListeners = { readonly [Key in SendKey]: (argument: Argument<Key>) => void };

export interface ChannelHandlers {
  readonly requests: RequestHandlers;
  readonly sends: SendListeners;
}

/** Answers every channel of the table, but only to the interface's own top frame. */
export function registerChannels(
  app: Pick<App, 'desktop' | 'serverLink'>,
  { requests, sends }: ChannelHandlers,
  isTrusted: (sender: MessageSender) => boolean,
): void {
  const hub = app.desktop.channels;
  for (const [key, handler] of entries<RequestKey>(requests)) {
    const channel = IPC_CHANNELS[key];
    hub.handle(channel, async (argument, sender) => {
      if (!isTrusted(sender)) throw new Error(`Rejected ${channel} from an untrusted frame`);
      try {
        return await handler(argument);
      } catch (error) {
        if (!(error instanceof AccountUnknown)) throw error;
        return withoutAccount(key, app.serverLink?.session().state().authenticated ?? false);
      }
    });
  }
  for (const [key, listener] of entries<SendKey>(sends)) {
    hub.listen(IPC_CHANNELS[key], (argument, sender) => {
      if (isTrusted(sender)) listener(argument);
    });
  }
}

/** The hub brings any value: a handler whose argument must be checked takes it as unknown. */
function entries<Key extends ChannelKey>(handlers: object): [Key, (argument: unknown) => unknown][] {
  return Object.entries(handlers) as [Key, (argument: unknown) => unknown][];
}
