interface Copy {
  /** The server may hold these; it holds no others. */
  readonly messageIds: readonly string[];
  /** When the chat was read that the server then had; null while nobody knows what it has. */
  readonly agreedAt: number | null;
}

/** What this run of the application knows of the server's copies of chats. Moments are `performance.now()`. */
export class ServerCopies {
  readonly #copies = new Map<string, Copy>();

  /** The server has the chat as it was read at that moment. */
  agree(threadID: string, messageIds: readonly string[], readAt: number): void {
    this.#copies.set(threadID, { messageIds, agreedAt: readAt });
  }

  /** These messages were sent, and the server may have taken in all, some or none. */
  doubt(threadID: string, messageIds: readonly string[]): void {
    const either = new Set([...this.messageIds(threadID), ...messageIds]);
    this.#copies.set(threadID, { messageIds: [...either], agreedAt: null });
  }

  forget(threadID: string): void {
    this.#copies.delete(threadID);
  }

  isKnown(threadID: string): boolean {
    return this.#copies.has(threadID);
  }

  messageIds(threadID: string): readonly string[] {
    return this.#copies.get(threadID)?.messageIds ?? [];
  }

  isInDoubt(threadID: string): boolean {
    return this.#copies.get(threadID)?.agreedAt === null;
  }

  /** Whether the server has the chat as it was read at that moment or later. */
  agreesSince(threadID: string, moment: number): boolean {
    return (this.#copies.get(threadID)?.agreedAt ?? Number.NEGATIVE_INFINITY) >= moment;
  }
}
