/*
 * Reads three histories at the same time, each from its end to its beginning, and expects every
 * message once and in order. Since only one history is kept between calls, the interleaved reads
 * push each other out and have to load again.
 */
import { expect, test } from 'vitest';
import type { EngineMessage } from '../../shared/engine-session.ts';
import { success } from '../../shared/result.ts';
import { createHistoryPieces } from './history-pieces.ts';

/**
 * Message 7 is longer than any piece may be, so it has to come through as a piece of its own.
 */
const message = (chat: string, index: number): EngineMessage => ({
  info: { id: `${chat}${index}`, role: index % 2 ? 'assistant' : 'user' },
  parts: [{ type: 'text', text: 'a'.repeat(index === 7 ? 200_000 : 9000) }],
});

test('the pieces of two chats that are read at once make up both histories', async () => {
  const histories = { a: 40, b: 30, empty: 0 };
  const historyOf = (chat: string) =>
    Array.from({ length: histories[chat as keyof typeof histories] }, (_, index) => message(chat, index));
  const load = createHistoryPieces(async ({ sessionID }) => success(historyOf(sessionID)));
  const read = async (sessionID: string) => {
    let messages: readonly EngineMessage[] = [];
    let before: string | null = null;
    for (;;) {
      const piece = await load({ sessionID, directory: '/', before });
      if (!piece.ok) throw new Error(piece.reason);
      messages = [...piece.value, ...messages];
      if (!piece.earlier) return messages;
      before = String(messages[0]!.info.id);
    }
  };
  // The empty chat must end after its first piece, with nothing earlier announced.
  expect(await Promise.all([read('a'), read('b'), read('empty')])).toEqual([historyOf('a'), historyOf('b'), []]);
});
