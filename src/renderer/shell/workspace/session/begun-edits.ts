import type { UnsentText } from '../../../../shared/unsent-text.ts';
import { type MessageRecord, type ThreadMessage, userText } from '../../../thread-runtime/thread-message.ts';

type KeptEdits = Pick<UnsentText, 'edits' | 'editedIds'>;
type EditedMessage = MessageRecord & Pick<ThreadMessage, 'undelivered'>;

/** What the person has begun to change in a chat's earlier messages, by their ids. */
export class BegunEdits extends Map<string, string> {
  /** Told when the person begins one, goes on with it or ends it. */
  readonly #onChange: () => void;
  /** By id, where each message stands: an id that the engine has lost names another page's message no more. */
  readonly #places = new Map<string, string>();

  constructor(onChange: () => void) {
    super();
    this.#onChange = onChange;
  }

  override set(id: string, text: string): this {
    super.set(id, text);
    this.#onChange();
    return this;
  }

  override delete(id: string): boolean {
    const known = super.delete(id);
    this.#places.delete(id);
    this.#onChange();
    return known;
  }

  /** Takes up what an earlier page has left, but for what has been changed here since. */
  takeUp({ edits, editedIds = {} }: KeptEdits): void {
    for (const [place, text] of Object.entries(edits)) {
      const id = editedIds[place] ?? place;
      if (this.has(id)) continue;
      super.set(id, text);
      this.#places.set(id, place);
    }
  }

  /** Finds the messages whose ids have changed since. */
  recognise(messages: readonly EditedMessage[]): void {
    const ids = new Set(messages.map(({ id }) => id));
    for (const [id, place] of [...this.#places]) {
      const text = this.get(id);
      const now = ids.has(id) ? undefined : messages.find((_, index) => placeOf(messages, index) === place)?.id;
      if (text === undefined || now === undefined) continue;
      super.delete(id);
      this.#places.delete(id);
      super.set(now, text);
      this.#places.set(now, place);
    }
  }

  /** As the main process keeps them; `messages` are those of the chat, where it is open. */
  kept(messages: readonly EditedMessage[]): KeptEdits {
    if (this.size === 0) return { edits: {} };
    const placed = [...this].map(([id, text]) => {
      const index = this.#places.has(id) ? -1 : messages.findIndex((message) => message.id === id);
      if (index !== -1) this.#places.set(id, placeOf(messages, index));
      return { id, text, place: this.#places.get(id) ?? id };
    });
    return {
      edits: Object.fromEntries(placed.map(({ place, text }) => [place, text])),
      editedIds: Object.fromEntries(placed.map(({ place, id }) => [place, id])),
    };
  }
}

function placeOf(messages: readonly EditedMessage[], index: number): string {
  const before = messages.slice(0, index).filter(({ role, undelivered }) => role === 'user' && !undelivered);
  return `${before.length} ${userText(messages[index]?.content ?? [])}`;
}
