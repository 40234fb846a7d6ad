/*
 * Shows how the work behind the sidebar's rows grows with the number of chats, once grouped by
 * date and once by folder. Ten times the chats in ten times the time gives a ratio near 10; much
 * more means that the work grows faster than the list.
 */
import type { ThreadView } from '../src/contract/threads.ts';
import { mergeThreadRows } from '../src/renderer/sidebar/rows/merge-thread-rows.ts';
import { bucketRows } from '../src/renderer/sidebar/sections/bucket-rows.ts';
import { session, thread } from '../src/renderer/testing/sample-chats.ts';
import { type Figure, ratioOfTimes } from './figure.ts';

const MANY = 2000;
const FEW = 200;
const RUNS = 20;
const HOUR_MS = 60 * 60 * 1000;

/** Merging and bucketing the rows of 2,000 chats, as ratios to those of 200. */
export function benchChatRows(): Figure[] {
  return (['date', 'folder'] as const).map((grouping) => {
    // The lists are built here, outside the timed functions.
    const [many, few] = [MANY, FEW].map((count) => sorting(chatsOf(count), grouping));
    return { name: `rows by ${grouping}, 2000 chats / 200`, ...ratioOfTimes(many!, few!, RUNS) };
  });
}

/** One an hour, half of them on this device. */
function chatsOf(count: number) {
  // 2,000 chats reach back 83 days and 200 about 8. The 50 folders hold 40 chats each in the long
  // list, 4 in the short.
  const server: ThreadView[] = Array.from({ length: count }, (_, index) =>
    thread(`chat-${index}`, {
      updated_ms: Date.now() - index * HOUR_MS,
      working_directory: `/work/${index % 50}/план`,
    }),
  );
  // Local sessions repeat the ids of every second chat, so merging has pairs to join.
  return { server, local: server.filter((_, index) => index % 2 === 0).map(({ id }) => session(id)) };
}

function sorting(lists: ReturnType<typeof chatsOf>, grouping: 'date' | 'folder') {
  const order = { sort: 'last_turn', dir: 'desc' } as const;
  return () => {
    const rows = mergeThreadRows({ ...lists, serverComplete: true, firstWords: new Map(), order });
    bucketRows(rows, { ...order, grouping, now: Date.now(), ownDevice: null, statusOf: () => 'idle' });
  };
}
