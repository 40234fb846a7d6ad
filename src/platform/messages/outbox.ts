import type { CutMessage, Message } from './message-frames.ts';

export interface OutboxNeeds {
  readonly cut: (message: Message, value: unknown) => CutMessage;
  readonly write: (frame: string, taken?: () => void) => void;
  /** Settles when the other side has taken the piece: with false when it is gone. */
  readonly writePiece: (piece: string) => Promise<boolean>;
  /** Whether the later of two messages must arrive later. */
  readonly inOrder: (earlier: Message, later: Message) => boolean;
}

const PIECES_UNDER_WAY = 4;

interface Passage {
  readonly message: Message;
  /** Settles when the message has been sent. */
  done: Promise<void>;
}

/**
 * Sends a short message at once, unless it must follow one that is still being sent in pieces. Few pieces are under way
 * at a time, so what comes between them never waits long.
 */
export function createOutbox({ cut, write, writePiece, inOrder }: OutboxNeeds) {
  let passages: Passage[] = [];

  async function pass({ parts, lastFrame }: CutMessage, before: readonly Passage[], taken?: () => void) {
    for (const { done } of before) await done;
    const underWay: Promise<boolean>[] = [];
    let count = 0;
    for (const { prefix, length, step, piece } of parts) {
      for (let start = 0; start < length; start += step) {
        const slot = count % PIECES_UNDER_WAY;
        if ((await underWay[slot]) === false) return taken?.();
        underWay[slot] = writePiece(prefix + piece(start));
        count += 1;
      }
    }
    write(lastFrame, taken);
  }

  /** Calls `taken` when the other side has the message, or is gone. Throws when the value can't be sent. */
  return (message: Message, value?: unknown, taken?: () => void): void => {
    const content = cut(message, value);
    const before = passages.filter((passage) => inOrder(passage.message, message));
    if (before.length === 0 && content.parts.length === 0) {
      write(content.lastFrame, taken);
      return;
    }
    const passage: Passage = { message, done: Promise.resolve() };
    passage.done = pass(content, before, taken).finally(() => {
      passages = passages.filter((other) => other !== passage);
    });
    passages.push(passage);
  };
}
