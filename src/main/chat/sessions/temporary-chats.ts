import { plantedTemporary } from '../../../contract/chat-metadata.ts';
import { isJsonObject } from '../../../contract/json-object.ts';

/** Which chats leave no trace at the server: those marked so, and all that the agent began within them. */
export class TemporaryChats {
  readonly #ids = new Set<string>();

  add(sessionID: string): void {
    this.#ids.add(sessionID);
  }

  get isEmpty(): boolean {
    return this.#ids.size === 0;
  }

  has(sessionID: string): boolean {
    return this.#ids.has(sessionID);
  }

  forget(sessionID: string): void {
    this.#ids.delete(sessionID);
  }

  /** Whether the engine's record is of a temporary chat; if so, its id is known from now on. */
  covers(record: unknown): boolean {
    if (!isJsonObject(record)) return false;
    const { id, parentID, metadata } = record;
    const covered = this.#knows(id) || plantedTemporary(metadata) || this.#knows(parentID);
    if (covered && typeof id === 'string') this.#ids.add(id);
    return covered;
  }

  /** Learns from the engine's whole list, in which a part may stand before the chat that it belongs to. */
  noteListing(rows: readonly unknown[]): void {
    let known: number;
    do {
      known = this.#ids.size;
      for (const row of rows) this.covers(row);
    } while (this.#ids.size > known);
  }

  #knows(id: unknown): boolean {
    return typeof id === 'string' && this.#ids.has(id);
  }
}
