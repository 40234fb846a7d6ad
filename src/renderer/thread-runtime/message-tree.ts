import type { ThreadMessage } from './thread-message.ts';

interface Branch {
  parent: Branch | null;
  message: ThreadMessage;
  next: Branch[];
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
  /** Puts messages before the first one, all of whose variants follow them. */
  prepend(messages: readonly ThreadMessage[]): void;
  has(id: string): boolean;
  change(id: string, change: (message: ThreadMessage) => ThreadMessage): void;
  /** Shows another variant of this message, with what followed it there. */
  choose(id: string, index: number): void;
  /** Shows the conversation that was written last. */
  chooseNewest(): void;
  /** Its last message, or null while there is none. */
  newestEnd(): string | null;
  /** Has the conversation that ends with this message count as the newest again. */
  returnTo(end: string | null): void;
  /** Whether that one holds the message that stands so many places before this one. */
  inNewest(id: string, placesBefore: number): boolean;
}

export function createMessageTree(messages: readonly ThreadMessage[]): MessageTree {
  const branches = new Map<string, Branch>();
  const firsts: Pick<Branch, 'next' | 'shown'> = { next: [], shown: null };
  const parentOf = ({ parent }: Branch) => parent ?? firsts;
  let last: Branch | null = null;
  let newest: ReadonlySet<Branch> | null = null;
  const newestOnes = () => {
    newest ??= new Set(upwards(last));
    return newest;
  };

  const tree: MessageTree = {
    shown() {
      const found: ThreadMessage[] = [];
      for (let branch = firsts.shown; branch; branch = branch.shown) found.push(branch.message);
      return found;
    },
    upTo(id) {
      return [...upwards(branches.get(id) ?? null)].map(({ message }) => message).reverse();
    },
    before: (id) => branches.get(id)?.parent?.message ?? null,
    add(parentId, message) {
      const parent = parentId === null ? null : (branches.get(parentId) ?? null);
      const added: Branch = { parent, message, next: [], shown: null };
      const { next } = parentOf(added);
      branches.set(message.id, added);
      next.push(added);
      parentOf(added).shown = added;
      // The newest conversation goes through an older variant again, which whoever draws that one has to learn.
      if (parent && parent !== last && !newestOnes().has(parent)) parent.message = { ...parent.message };
      last = added;
      newest = null;
      if (next.length === 1) return;
      next.forEach((variant, index) => {
        variant.message = { ...variant.message, variants: { index, count: next.length } };
      });
    },
    prepend(messages) {
      const { next, shown } = firsts;
      let end: Branch | null = null;
      for (const message of messages) {
        const branch: Branch = { parent: end, message, next: [], shown: null };
        Object.assign(parentOf(branch), { next: [branch], shown: branch });
        branches.set(message.id, branch);
        end = branch;
      }
      Object.assign(end ?? firsts, { next, shown });
      for (const branch of next) branch.parent = end;
      newest = null;
    },
    has: (id) => branches.has(id),
    change(id, change) {
      const branch = branches.get(id);
      if (branch) branch.message = change(branch.message);
    },
    choose(id, index) {
      const branch = branches.get(id);
      const chosen = branch && parentOf(branch).next[index];
      if (chosen) parentOf(branch).shown = chosen;
    },
    chooseNewest() {
      for (const branch of newestOnes()) parentOf(branch).shown = branch;
    },
    newestEnd: () => last?.message.id ?? null,
    returnTo(end) {
      last = end === null ? null : (branches.get(end) ?? null);
      newest = null;
    },
    inNewest(id, placesBefore) {
      let branch = branches.get(id) ?? null;
      for (let place = 0; place < placesBefore; place += 1) branch = branch?.parent ?? null;
      return branch === null || newestOnes().has(branch);
    },
  };
  for (const [index, message] of messages.entries()) tree.add(messages[index - 1]?.id ?? null, message);
  return tree;
}

/** From here back to the first message. */
function* upwards(from: Branch | null): Generator<Branch> {
  for (let branch = from; branch; branch = branch.parent) yield branch;
}
