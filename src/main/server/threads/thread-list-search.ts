import type { ThreadListQuery } from '../../../contract/threads.ts';

/** The query as the server's list takes it. Deleted chats are never asked for. */
export function threadListSearch({ limit, cursor, section, sort, dir, archived, q }: ThreadListQuery): string {
  const search = new URLSearchParams();
  for (const [key, value] of Object.entries({ limit, cursor, section, sort, dir, archived, q })) {
    if (value !== undefined) search.set(key, String(value));
  }
  return search.toString();
}
