import { createFrameJoiner, createMessageCutter, type Message } from '../messages/message-frames.ts';
import { createOutbox } from '../messages/outbox.ts';
import { base64 } from './base64.ts';
import type { PageTransport } from './page-transport.ts';

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: Error) => void;
}

// Page scripts may replace globals and methods later on. So these are kept, and `send` goes through no method at all.
const OwnPromise = Promise;
const OwnError = Error;
const report = reportError;

/**
 * The page's end of the channels. Runs before the page's own scripts, hands `bridge` the only way out, and returns what
 * takes the frames of the other side.
 */
export function openChannels(
  send: (frame: string) => void,
  bridge: (transport: PageTransport) => void,
): (frame: string) => void {
  const waiting: Record<number, Waiting> = Object.create(null);
  const subscriptions: Record<string, ((payload: unknown) => void)[]> = Object.create(null);
  const untaken: ((taken: boolean) => void)[] = [];
  const join = createFrameJoiner(base64);
  let requests = 0;
  let closed = false;
  let shownPixelRatio = devicePixelRatio;
  let naturalPixelRatio = devicePixelRatio;

  const post = createOutbox({
    cut: createMessageCutter(base64),
    write: (frame) => send(frame),
    writePiece: (piece) => {
      send(piece);
      return new OwnPromise((resolve) => untaken.push(resolve));
    },
    // An upload must not hold up the rest of the page.
    inOrder: (earlier, later) => 'channel' in earlier && 'channel' in later && earlier.channel === later.channel,
  });

  const transport: PageTransport = {
    request: (channel, argument) =>
      new OwnPromise((resolve, reject) => {
        if (closed) throw new OwnError('This page has been closed');
        requests += 1;
        post({ kind: 'request', channel, id: requests }, argument);
        waiting[requests] = { resolve, reject };
      }),
    send: (channel, argument) => {
      if (!closed) post({ kind: 'send', channel }, argument);
    },
    subscribe: (channel, listener) => {
      const own = (payload: unknown) => listener(payload);
      subscriptions[channel] = [...(subscriptions[channel] ?? []), own];
      return () => {
        subscriptions[channel] = (subscriptions[channel] ?? []).filter((other) => other !== own);
      };
    },
    zoomFactor() {
      learnZoom();
      return devicePixelRatio / naturalPixelRatio;
    },
  };

  function settle(id: number, settleWith: (request: Waiting) => void) {
    const request = waiting[id];
    delete waiting[id];
    if (request) settleWith(request);
  }

  function deliver(channel: string, payload: unknown) {
    for (const listener of subscriptions[channel] ?? []) {
      try {
        listener(payload);
      } catch (error) {
        report(error);
      }
    }
  }

  function close() {
    closed = true;
    for (const id of Object.keys(waiting)) {
      settle(Number(id), ({ reject }) => reject(new OwnError('This page has been closed')));
    }
  }

  function receive(message: Message, value: unknown) {
    if (message.kind === 'push') deliver(message.channel, value);
    else if (message.kind === 'answer') settle(message.id, ({ resolve }) => resolve(value));
    else if (message.kind === 'failure') settle(message.id, ({ reject }) => reject(new OwnError(String(value))));
    else if (message.kind === 'taken') untaken.shift()?.(true);
    else if (message.kind === 'zoom') naturalPixelRatio = devicePixelRatio / Number(value);
    else if (message.kind === 'closed') close();
  }

  /** Zoomed, or moved to a display with other pixels: not every move is told by an event. */
  function learnZoom() {
    if (devicePixelRatio === shownPixelRatio) return;
    shownPixelRatio = devicePixelRatio;
    post({ kind: 'zoom' });
  }
  addEventListener('resize', learnZoom);
  bridge(Object.freeze(transport));

  return (frame) => {
    const joined = join(frame);
    if (joined) receive(joined.message, joined.value);
  };
}
