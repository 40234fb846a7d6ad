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

/** What the main process would answer on each channel. */
export type FakeAnswers = {
  [Key in RequestKey]?: (argument: Argument<Key>) => Answer<Key> | Promise<Answer<Key>>;
};

interface FakeMainProcessOptions {
  /** A request without an answer fails, and the test with it. */
  readonly answerTo?: (key: RequestKey) => FakeAnswers[RequestKey];
  readonly zoomFactor?: number;
}

export interface FakeMainProcess {
  /** The page's end. */
  readonly transport: PageTransport;
  /** Everything that the page has asked, told and subscribed to, oldest first. */
  readonly calls: { readonly channel: string; readonly argument: unknown }[];
  /** What has come on one channel. */
  received<Key extends RequestKey | SendKey>(key: Key): readonly Argument<Key>[];
  push<Key extends PushKey>(key: Key, payload?: Payload<Key>): void;
}

/** Stands at the other end of the page's channels in tests. */
export function createFakeMainProcess({ answerTo, zoomFactor = 1 }: FakeMainProcessOptions = {}): FakeMainProcess {
  const keys = new Map(Object.entries(IPC_CHANNELS).map(([key, channel]) => [channel, key]));
  const listeners = new Set<{ readonly channel: string; readonly listener: (payload: unknown) => void }>();
  const calls: FakeMainProcess['calls'] = [];

  const take = (channel: string, argument?: unknown): unknown => {
    const arrived = structuredClone(argument);
    calls.push({ channel, argument: arrived });
    return arrived;
  };

  return {
    calls,
    transport: {
      async request(channel, argument) {
        const arrived = take(channel, argument);
        const key = keys.get(channel) as RequestKey;
        const answer = answerTo?.(key) as ((argument: unknown) => unknown) | undefined;
        if (answer) return structuredClone(await answer(arrived));
        const error = new Error(`The page has asked on "${key}", for which the test has set no answer`);
        // The page may take this for a failure of the main process, and go on.
        reportError(error);
        throw error;
      },
      send: (channel, argument) => void take(channel, argument),
      subscribe(channel, listener) {
        take(channel);
        const subscription = { channel, listener };
        listeners.add(subscription);
        return () => listeners.delete(subscription);
      },
      zoomFactor: () => zoomFactor,
    },
    received: <Key extends RequestKey | SendKey>(key: Key) =>
      calls.filter(({ channel }) => channel === IPC_CHANNELS[key]).map(({ argument }) => argument as Argument<Key>),
    push(key, payload) {
      for (const { channel, listener } of listeners) {
        if (channel === IPC_CHANNELS[key]) listener(structuredClone(payload));
      }
    },
  };
}
