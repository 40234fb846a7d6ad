import type { MessageRecord, ThreadMessage } from './thread-message.ts';

interface Branch {
  parent: Branch | null;
  message: ThreadMessage;
  next: Branch[];
  shown: Branch | null;
}

/** A question whose place others have taken since, with all that followed it. */
export interface EarlierVariant {
  /** The question before it, by the engine's name; null where it began the chat. */
  readonly after: string | null;
  /** The same question was asked again: it has one more answer. */
  readonly isAskedAnew: boolean;
  readonly messages: readonly MessageRecord[];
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
  /**
   * Puts a variant before those that have taken its place, the latest first. What they follow has to be here: else it's
   * false, and the variant may come again.
   */
  addEarlier(variant: Omit<EarlierVariant, 'messages'>, messages: readonly ThreadMessage[]): boolean;
  change(id: string, change: (message: ThreadMessage) => ThreadMessage): void;
  /** Shows another variant of this message, with what followed it there. */
  choose(id: string, index: number): void;
  /** Shows the conversation that was written last. */
  chooseNewest(): void;
  /** Its last message, or null while there is none. */
  newestEnd(): string | null;
  /** Has the conversation that ends with this message count as the newest again. */
  returnTo(end: string | null): void;
  /** Whether what is shown has been replaced since. */
  showsEarlier(): boolean;
  /** Whether that one holds the message that stands so many places before this one. */
  inNewest(id: string, placesBefore: number): boolean;
}

export function createMessageTree(messages: readonly ThreadMessage[]): MessageTree {
  const branches = new Map<string, Branch>();
  const firsts: Pick<Branch, 'next' | 'shown'> = { next: [], shown: null };
  const parentOf = ({ parent }: Branch) => parent ?? firsts;
  /** By the engine's names of questions: where each goes on, which is its answer once there is one. */
  const ends = new Map<string, Branch>();
  let last: Branch | null = null;
  let newest: ReadonlySet<Branch> | null = null;
  const newestOnes = () => {
    newest ??= new Set(upwards(last));
    return newest;
  };

  const remember = (branch: Branch) => {
    const { message, parent } = branch;
    branches.set(message.id, branch);
    if (message.engineId !== undefined) ends.set(message.engineId, branch);
    const question = parent?.message.engineId;
    if (message.role === 'assistant' && question !== undefined && ends.get(question) === parent) {
      ends.set(question, branch);
    }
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
      remember(added);
      next.push(added);
      parentOf(added).shown = added;
      // The newest conversation goes through an older variant again, which whoever draws that one has to learn.
      if (parent && parent !== last && !newestOnes().has(parent)) parent.message = { ...parent.message };
      last = added;
      newest = null;
      if (next.length > 1) numberVariants(next);
    },
    prepend(messages) {
      const { next, shown } = firsts;
      let end: Branch | null = null;
      for (const message of messages) {
        const branch: Branch = { parent: end, message, next: [], shown: null };
        Object.assign(parentOf(branch), { next: [branch], shown: branch });
        remember(branch);
        end = branch;
      }
      Object.assign(end ?? firsts, { next, shown });
      for (const branch of next) branch.parent = end;
      newest = null;
    },
    has: (id) => branches.has(id),
    addEarlier({ after, isAskedAnew }, messages) {
      const [question] = messages;
      // The engine has it still: nothing took its place after all.
      if (question?.engineId === undefined || ends.has(question.engineId)) return true;
      const before = after === null ? null : ends.get(after);
      const successor = before === undefined ? undefined : (before ?? firsts).next[0];
      if (before === undefined || !successor) return false;
      let parent = isAskedAnew ? successor : before;
      let name = question.engineId;
      for (const message of isAskedAnew ? messages.slice(1) : messages) {
        const branch: Branch = { parent, message, next: [], shown: null };
        const variants = parentOf(branch);
        variants.next.unshift(branch);
        variants.shown ??= branch;
        if (variants.next.length > 1) numberVariants(variants.next);
        branches.set(message.id, branch);
        name = message.engineId ?? name;
        ends.set(name, branch);
        parent = branch;
      }
      return true;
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
    chooseNewest() {
      for (const branch of newestOnes()) parentOf(branch).shown = branch;
    },
    newestEnd: () => last?.message.id ?? null,
    returnTo(end) {
      last = end === null ? null : (branches.get(end) ?? null);
      newest = null;
    },
    showsEarlier() {
      let { shown } = firsts;
      while (shown && newestOnes().has(shown)) ({ shown } = shown);
      if (!shown) return false;
      const variants = parentOf(shown).next;
      return variants.findIndex((branch) => newestOnes().has(branch)) > variants.indexOf(shown);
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

function numberVariants(variants: readonly Branch[]): void {
  variants.forEach((variant, index) => {
    variant.message = { ...variant.message, variants: { index, count: variants.length } };
  });
}

/** From here back to the first message. */
function* upwards(from: Branch | null): Generator<Branch> {
  for (let branch = from; branch; branch = branch.parent) yield branch;
}
