import type { PageTransport } from '../platform/page/page-transport.ts';
import {
  type Answer,
  type Argument,
  IPC_CHANNELS,
  type Payload,
  type PushKey,
  type RequestKey,
  type SendKey,
} from './channels.ts';
import type { Coercion } from './coercions.ts';

type BareRequestKey = { [Key in RequestKey]: Argument<Key> extends void ? Key : never }[RequestKey];

type Given<Value> = undefined extends Value ? [argument?: Value] : [argument: Value];

type Unsubscribe = () => void;

/** Builds the bridge's methods, each bound to one channel. */
export function createChannelMethods(transport: PageTransport) {
  function request<Key extends BareRequestKey>(key: Key): () => Promise<Answer<Key>>;
  function request<Key extends RequestKey>(
    key: Key,
    coerce: Coercion<Argument<Key>>,
  ): (...argument: Given<Argument<Key>>) => Promise<Answer<Key>>;
  function request(key: RequestKey, coerce?: (argument: unknown) => unknown) {
    const channel = IPC_CHANNELS[key];
    // A method without an argument may be given one all the same, such as the event of a click.
    return coerce
      ? (argument: unknown) => transport.request(channel, coerce(argument))
      : () => transport.request(channel);
  }

  return {
    request,

    send:
      <Key extends SendKey>(key: Key, coerce: Coercion<Argument<Key>>) =>
      (argument: Argument<Key>): void =>
        transport.send(IPC_CHANNELS[key], coerce(argument)),

    /** Payloads that `accepts` refuses are dropped. */
    subscription:
      <Key extends PushKey>(key: Key, accepts: (payload: unknown) => boolean = () => true) =>
      (listener: (payload: Payload<Key>) => void): Unsubscribe =>
        transport.subscribe(IPC_CHANNELS[key], (payload) => {
          if (accepts(payload)) listener(payload as Payload<Key>);
        }),

    /** Says that something has happened, and nothing more. */
    signal:
      (key: PushKey) =>
      (listener: () => void): Unsubscribe =>
        transport.subscribe(IPC_CHANNELS[key], () => listener()),
  };
}

export type ChannelMethods = ReturnType<typeof createChannelMethods>;

export const isText = (payload: unknown): boolean => typeof payload === 'string';
