import type { EventSplice } from './event-splice.ts';

const TOOLS_LIST_CHANGED = { jsonrpc: '2.0', method: 'notifications/tools/list_changed' };

/** Tells the engine to ask for the tools again: on every event stream it holds open, or else on the next one. */
export class ListChangeNotices {
  readonly #streams = new Set<EventSplice>();
  #owed = false;

  addStream(stream: EventSplice): void {
    this.#streams.add(stream);
    if (this.#owed) this.announce();
  }

  removeStream(stream: EventSplice): void {
    this.#streams.delete(stream);
  }

  announce(): void {
    const taken = [...this.#streams].map((stream) => stream.insert(TOOLS_LIST_CHANGED));
    this.#owed = !taken.includes(true);
  }
}
