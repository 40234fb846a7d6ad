/** Which chats the server is known to hold. Every operation is immediate, and none fails. */
export interface ThreadPresence {
  has(threadId: string): boolean;
  /** In the server's order. */
  list(): readonly string[];
  /** The server has just shown that it holds the chat. */
  confirm(threadId: string): void;
  /** Counts confirmations: taken before the server is asked for its list, it tells what the list can't know yet. */
  mark(): number;
  /** Takes the server's list; chats confirmed after the mark stay. */
  replaceAll(threadIds: readonly string[], since: number): void;
  /** The chat is gone, and so is every edit that waits for it. */
  forget(threadId: string): void;
}
