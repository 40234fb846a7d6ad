import { createMessageCutter } from '../messages/cut-message.ts';
import { createFrameJoiner } from '../messages/join-frames.ts';
import type { Base64, Message } from '../messages/message.ts';
import { createOutbox } from '../messages/outbox.ts';
import type { ProtocolSession } from './protocol.ts';

const base64: Base64 = {
  encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
};

export interface LinkedDocument {
  /** Throws when the value can't be sent; does nothing when the document is gone. */
  post(message: Message, value?: unknown): void;
  /** Takes a frame that the document has sent. */
  take(frame: string): void;
  /** Nothing leaves for the document any more. */
  leave(): void;
}

interface LinkedDocumentNeeds {
  readonly session: ProtocolSession;
  /** Unlike the number in its events, it can't mean a document of another process. */
  readonly uniqueContextId: string;
  /** What takes our frames in the page. */
  readonly receiver: string;
  readonly onMessage: (message: Message, value: unknown) => void;
}

/** The channels' end of one document, from its first script to its last. */
export function createLinkedDocument({
  session,
  uniqueContextId,
  receiver,
  onMessage,
}: LinkedDocumentNeeds): LinkedDocument {
  const join = createFrameJoiner(base64);
  let gone = false;

  async function write(frame: string): Promise<boolean> {
    if (gone) return false;
    try {
      await session.send('Runtime.evaluate', {
        // Strict, so that no page script called from here can find the receiver's name.
        expression: `'use strict'; ${receiver}(${JSON.stringify(frame)})`,
        uniqueContextId,
      });
      return true;
    } catch {
      return false;
    }
  }

  const post = createOutbox({
    cut: createMessageCutter(base64),
    write: (frame) => void write(frame),
    writePiece: write,
    // An answer and a push may build on each other; two answers don't.
    inOrder: (earlier, later) =>
      later.kind === 'push' || (earlier.kind === 'push' && (later.kind === 'answer' || later.kind === 'failure')),
  });

  return {
    post(message, value) {
      if (!gone) post(message, value);
    },
    take(frame) {
      const joined = join(frame);
      if (joined) onMessage(joined.message, joined.value);
      else post({ kind: 'taken' });
    },
    leave() {
      gone = true;
    },
  };
}
