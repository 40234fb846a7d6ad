import type { ThreadMessage } from './thread-message.ts';

interface Branch {
  readonly parent: Branch | null;
  message: ThreadMessage;
  readonly next: Branch[];
  shown: Branch | null;
}

/** All variants of all messages. The ones that are shown make up one conversation. */
export interface MessageTree {
  /** From the first message on; a message that hasn't changed is the same object again. */
  shown(): readonly ThreadMessage[];
  /** The shown messages up to this one. */
  upTo(id: string): readonly ThreadMessage[];
  /** The message that this one follows, or null for a first one. */
  before(id: string): ThreadMessage | null;
  /** Shows a new message after that one, beside what followed it so far. */
  add(parentId: string | null, message: ThreadMessage): void;
  change(id: string, change: (message: ThreadMessage) => ThreadMessage): void;
  /** Shows another variant of this message, with what followed it there. */
  choose(id: string, index: number): void;
}

export function createMessageTree(messages: readonly ThreadMessage[]): MessageTree {
  const branches = new Map<string, Branch>();
  const firsts: Pick<Branch, 'next' | 'shown'> = { next: [], shown: null };
  const parentOf = ({ parent }: Branch) => parent ?? firsts;

  const tree: MessageTree = {
    shown() {
      const found: ThreadMessage[] = [];
      for (let branch = firsts.shown; branch; branch = branch.shown) found.push(branch.message);
      return found;
    },
    upTo(id) {
      const found: ThreadMessage[] = [];
      for (let branch = branches.get(id) ?? null; branch; branch = branch.parent) found.push(branch.message);
      return found.reverse();
    },
    before: (id) => branches.get(id)?.parent?.message ?? null,
    add(parentId, message) {
      const parent = parentId === null ? null : (branches.get(parentId) ?? null);
      const added: Branch = { parent, message, next: [], shown: null };
      const { next } = parentOf(added);
      branches.set(message.id, added);
      next.push(added);
      parentOf(added).shown = added;
      if (next.length === 1) return;
      next.forEach((variant, index) => {
        variant.message = { ...variant.message, variants: { index, count: next.length } };
      });
    },
    change(id, change) {
      const branch = branches.get(id);
      if (branch) branch.message = change(branch.message);
    },
    choose(id, index) {
      const branch = branches.get(id);
      const chosen = branch && parentOf(branch).next[index];
      if (chosen) parentOf(branch).shown = chosen;
    },
  };
  for (const [index, message] of messages.entries()) tree.add(messages[index - 1]?.id ?? null, message);
  return tree;
}
