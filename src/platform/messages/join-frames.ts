/*
 * Rebuilds messages from frames: one that begins with a brace is JSON and completes a message, any
 * other is a piece kept under its stream's number. The pieces of a stream must arrive in order,
 * and before the frame that refers to it. These stores belong to one joiner, so two senders that
 * number their streams alike can't share it.
 */
import type { Attachment, Base64, Message } from './message.ts';

interface JoinedMessage {
  readonly message: Message;
  readonly value: unknown;
}

type Frame = Message & { value?: unknown; attachments?: Attachment[]; frameFrom?: number };

const { parse } = JSON;

/** Takes the frames of the other side one by one; gives the message that a frame completes, null after a piece. */
export function createFrameJoiner(base64: Base64): (frame: string) => JoinedMessage | null {
  const texts = new Map<number, string>();
  const byteArrays = new Map<number, { readonly bytes: Uint8Array; end: number }>();

  function take(stream: number): string | Uint8Array | undefined {
    // Taking a stream also forgets it: a second take gives undefined.
    const content = texts.get(stream) ?? byteArrays.get(stream)?.bytes;
    texts.delete(stream);
    byteArrays.delete(stream);
    return content;
  }

  function readPiece(frame: string) {
    // Only the first colon divides, as the text may hold more: "text 3:a:b" adds "a:b" to stream
    // 3.
    const start = frame.indexOf(':');
    const [kind, number, length] = frame.slice(0, start).split(' ');
    const piece = frame.slice(start + 1);
    const stream = Number(number);
    if (kind === 'text') {
      texts.set(stream, (texts.get(stream) ?? '') + piece);
      return;
    }
    // The first piece allots the whole length. For 100000 bytes in pieces of 49152, `end` goes to
    // 49152, 98304 and 100000.
    const array = byteArrays.get(stream) ?? { bytes: new Uint8Array(Number(length)), end: 0 };
    const bytes = base64.decode(piece);
    array.bytes.set(bytes, array.end);
    array.end += bytes.length;
    byteArrays.set(stream, array);
  }

  function readMessage(text: string): JoinedMessage {
    const { value, attachments = [], frameFrom, ...message } = parse(text) as Frame;
    // The message's own JSON came as a text stream; it is read like any frame, with its
    // attachments.
    if (frameFrom !== undefined) return readMessage(String(take(frameFrom)));
    // The wrapper lets an empty path replace the whole value.
    const root = { value };
    for (const { path, from } of attachments) {
      putBack(root, ['value', ...path], typeof from === 'string' ? base64.decode(from) : take(from));
    }
    return { message: message as Message, value: root.value };
  }

  return (frame) => {
    if (frame[0] === '{') return readMessage(frame);
    readPiece(frame);
    return null;
  };
}

/** Follows own members only: a path made up by the other side must not lead to a prototype. */
function putBack(root: object, path: readonly string[], content: unknown) {
  let place = root as Record<string, unknown>;
  for (const [index, key] of path.entries()) {
    if (!Object.hasOwn(place, key)) throw new Error('A message names a place that it does not have');
    if (index === path.length - 1) place[key] = content;
    else place = place[key] as Record<string, unknown>;
  }
}
