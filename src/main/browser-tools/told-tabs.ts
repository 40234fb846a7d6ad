/** What the model knows of a chat's tabs, as far as it was told. */
export interface KnownTabs {
  /** The one that it takes for the active one; null while it can't tell. */
  readonly active: string | null;
  /** By tab, the key of the page whose elements it knows by number. */
  readonly pages: ReadonlyMap<string, string>;
}

/** What an answer tells of the tabs beside its text. */
export interface TabNews {
  readonly active: string;
  /** The key is null where the tab shows another page than before, and nothing on it has a number yet. */
  readonly page?: { readonly tabId: string; readonly key: string | null };
}

/** Who makes a call. */
export interface Caller {
  /** The chat's own, or that of a subtask, which has read other answers. */
  readonly conversation: string;
  /** The model's message. Without it each call counts as one of its own. */
  readonly message?: string | undefined;
}

interface Memory {
  readonly message: string | undefined;
  /** When the model wrote that message: it hadn't read the answers to it. */
  readonly before: KnownTabs;
  readonly now: KnownTabs;
}

const NOTHING: KnownTabs = { active: null, pages: new Map() };

/** Keeps what the model of each conversation was told of the tabs: the person and the pages move on without it. */
export class ToldTabs {
  readonly #memories = new Map<string, Memory>();

  knownTo({ conversation, message }: Caller): KnownTabs {
    const memory = this.#memories.get(conversation);
    return (isSame(message, memory) ? memory?.before : memory?.now) ?? NOTHING;
  }

  tell(caller: Caller, { active, page }: TabNews): void {
    const { conversation, message } = caller;
    const memory = this.#memories.get(conversation);
    const pages = new Map(memory?.now.pages);
    if (page?.key) pages.set(page.tabId, page.key);
    else if (page) pages.delete(page.tabId);
    // One message has asked about several tabs: none of them is the one that a later call means.
    const isUnclear = isSame(message, memory) && active !== memory?.now.active;
    const now = { active: isUnclear ? null : active, pages };
    this.#memories.set(conversation, { message, before: this.knownTo(caller), now });
  }

  /** Its answers are gone from the chat, or the chat is. */
  forget(conversation: string): void {
    this.#memories.delete(conversation);
  }
}

const isSame = (message: string | undefined, memory: Memory | undefined) =>
  message !== undefined && memory?.message === message;
