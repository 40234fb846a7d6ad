import type { Result } from '../../shared/result.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import type { Attachment } from './attachment.ts';
import { createMessageTree, type EarlierVariant } from './message-tree.ts';
import type { MessagePart, MessageRecord, ThreadMessage, ToolCallPart } from './thread-message.ts';

/** The answer so far; each one replaces the one before. */
export interface RunResult
  extends Required<Pick<MessageRecord, 'content' | 'status'>>,
    Pick<MessageRecord, 'metadata'> {
  /** The question itself got nowhere: the conversation goes on as if it had not been asked. */
  readonly undelivered?: true;
}

export interface RunRequest {
  /** The message to answer stands last, behind all that came before it. */
  readonly messages: readonly ThreadMessage[];
  /** `edit` and `reload` answer a message anew, in the place of whatever followed it. */
  readonly reason: 'new' | 'edit' | 'reload';
  /** The message that this one was made of, if nobody but the thread knows that. */
  readonly insteadOf?: string;
  /** Raised when the person stops the answer, and when the view lets go of it: `detached` tells which. */
  readonly signal: AbortSignal;
}

export interface ThreadAdapter {
  /** Ends soon after the signal is raised, with the answer's final state. */
  run(request: RunRequest): AsyncIterable<RunResult>;
  /** Others have taken the place of all messages: what stood only here is gone. */
  onReset?(): void;
  /** Variants of the chat's messages that whoever answers knows no more; the latest first. */
  earlierVariants?(): AsyncIterable<EarlierVariant>;
}

/** What comes before the messages that a thread begins with. */
export interface EarlierMessages {
  /** About how many there are. */
  readonly count: number;
  /** Gives those that stand last among them, and what comes before these. */
  read(): Promise<Result<{ readonly messages: readonly MessageRecord[]; readonly earlier: EarlierMessages | null }>>;
}

export interface ThreadState {
  readonly messages: readonly ThreadMessage[];
  /** About how many come before them and aren't here yet; null when these are all. */
  readonly missing: { readonly count: number; readonly failed: boolean } | null;
  /** An answer is being written; there is one at a time. */
  readonly running: boolean;
}

export interface Question {
  /** A message has it from its first letter on. */
  readonly id?: string;
  readonly text: string;
  readonly attachments?: readonly Attachment[];
}

/** An answer that began before this thread was opened. */
export interface ResumedRun {
  /** The message that it answers, or null. */
  readonly parentId: string | null;
  /** The question, on its way. Unless it stands here already, it follows that message first, beside what followed it so far. */
  readonly question?: MessageRecord;
  run(signal: AbortSignal): AsyncIterable<RunResult>;
}

/**
 * While an answer is being written, `append`, `edit`, `reload`, `switchVariant`, `reset` and `resume` do nothing. What counts
 * from the first message needs the whole thread: `edit` and `reload` do nothing before.
 */
export interface Thread extends Observable<ThreadState> {
  /** Reads the messages that are missing. False when they can't be read now, which a later call tries again. */
  whole(): Promise<boolean>;
  /** Has the variants read that earlier views have left. Once is enough. */
  readVariants(): Promise<void>;
  /** Goes on with the newest conversation, also while an older variant is shown: whoever answers knows no other. */
  append(question: Question): void;
  /** Asks a changed text in place of a message, with the same attachments. */
  edit(messageId: string, text: string): void;
  /** The words of a message that got nowhere stand in the message field again. Why it didn't stays until the next one. */
  takeBack(messageId: string): void;
  /** Has the question of this answer answered again. */
  reload(messageId: string): void;
  switchVariant(messageId: string, index: number): void;
  /**
   * Whether the newest conversation holds the message that stands so many places before this one. What follows an older
   * variant is only there to be read, and so is all of a read-only thread.
   */
  goesOn(messageId: string, placesBefore: number): boolean;
  /** Whether an earlier variant is shown, with which nobody can go on. */
  showsEarlier(): boolean;
  /** The newest conversation, also while an older variant is shown. */
  newest(): readonly ThreadMessage[];
  /** Puts other messages in the place of all. */
  reset(messages: readonly MessageRecord[]): void;
  resume(resumed: ResumedRun): void;
  /** A call of that answer, which was stopped, has come to an end after all. */
  settleCall(messageId: string, call: ToolCallPart): void;
  cancel(): void;
  /** The view goes away: lets go of a running answer without stopping it. */
  dispose(): void;
}

const DETACHED = Symbol('detached');

export function detached(signal: AbortSignal): boolean {
  return signal.reason === DETACHED;
}

export function createThread(
  adapter: ThreadAdapter,
  initialMessages: readonly MessageRecord[],
  readOnly: boolean,
  earlierMessages: EarlierMessages | null,
): Thread {
  let tree = createMessageTree(initialMessages.map(asThreadMessage));
  let earlier = earlierMessages;
  let reading: Promise<boolean> | null = null;
  const missing = (failed = false) => ({ missing: earlier && { count: earlier.count, failed } });
  const thread = createObservable<ThreadState>({ messages: tree.shown(), running: false, ...missing() });
  let run = new AbortController();
  const show = (more: Partial<ThreadState> = {}) => thread.set({ messages: tree.shown(), ...more });
  const whenIdle =
    <Given extends unknown[]>(act: (...given: Given) => void) =>
    (...given: Given) => {
      if (!thread.state.running) act(...given);
    };

  const whenWhole = <Given extends unknown[]>(act: (...given: Given) => void) =>
    whenIdle((...given: Given) => {
      if (earlier === null) act(...given);
    });

  async function readEarlier(isWanted: () => boolean): Promise<boolean> {
    while (earlier) {
      const before = earlier;
      const part = await before.read();
      if (!isWanted()) return false;
      if (earlier !== before) continue;
      if (!part.ok) {
        thread.set(missing(true));
        return false;
      }
      ({ earlier } = part.value);
      tree.prepend(part.value.messages.map(asThreadMessage).map(withOwnId));
      placeVariants();
      show(missing());
    }
    return true;
  }

  const withOwnId = (message: ThreadMessage) =>
    tree.has(message.id) ? { ...message, id: crypto.randomUUID() } : message;

  /** Those that follow messages which are still to be read. */
  let waiting: readonly EarlierVariant[] = [];
  const placeVariants = () => {
    waiting = waiting.filter((variant) => {
      if (variant.after === null && earlier !== null) return true;
      return !tree.addEarlier(variant, variant.messages.map(asThreadMessage).map(withOwnId));
    });
  };

  let readingVariants: object | null = null;
  async function readVariants() {
    const current = {};
    readingVariants = current;
    waiting = [];
    for await (const variant of adapter.earlierVariants?.() ?? []) {
      if (readingVariants !== current) return;
      waiting = [...waiting, variant];
      placeVariants();
      if (!waiting.includes(variant)) show();
    }
  }

  async function answer(
    questionId: string | null,
    start: ResumedRun['run'],
    onUndelivered: (result: Omit<RunResult, 'undelivered'>) => void,
  ) {
    run = new AbortController();
    const { signal } = run;
    const { id } = addAfter(questionId, { role: 'assistant', content: [], status: { type: 'running' } });
    const take = ({ undelivered, ...result }: RunResult) => {
      tree.change(id, ({ metadata: _, ...message }) => ({ ...message, ...result }));
      if (undelivered) onUndelivered(result);
      else if (questionId !== null) tree.change(questionId, asDelivered);
      show();
    };
    show({ running: true });
    try {
      for await (const result of start(signal)) {
        if (detached(signal)) return;
        take(result);
      }
    } catch (error) {
      console.error(error);
      if (detached(signal)) return;
      // What has been written stays.
      tree.change(id, (message) => ({ ...message, status: { type: 'incomplete', reason: 'error' } }));
      show();
    } finally {
      thread.set({ running: false });
    }
  }

  function addAfter(parentId: string | null, record: MessageRecord): ThreadMessage {
    const message = asThreadMessage(record);
    tree.add(parentId, message);
    return message;
  }

  const markUndelivered = (id: string) => tree.change(id, (question) => ({ ...question, undelivered: true }));

  /** Goes on with the conversation that has this end: a question didn't take the place of any of it. */
  function returnTo(end: string | null, { status }: Pick<RunResult, 'status'>) {
    tree.returnTo(end);
    // A failure is there to be read.
    if (status.type === 'incomplete' && status.reason === 'cancelled') tree.chooseNewest();
  }

  /** `end` is that of the conversation in which the question is asked. */
  function ask(question: ThreadMessage, reason: RunRequest['reason'], end: string | null, edited?: ThreadMessage) {
    const isKnown = reason === 'reload' && !question.undelivered;
    const start = (signal: AbortSignal) =>
      adapter.run({
        messages: tree.upTo(question.id),
        reason,
        signal,
        ...(edited?.undelivered && { insteadOf: edited.id }),
      });
    if (question.isTakenBack) tree.change(question.id, asShownAgain);
    void answer(question.id, start, (result) => {
      if (!isKnown) markUndelivered(question.id);
      if (reason !== 'new') returnTo(end, result);
    });
    tree.change(question.id, asAskedAnew);
  }

  return Object.assign(thread, {
    whole() {
      if (!reading) {
        const current: Promise<boolean> = readEarlier(() => reading === current).finally(() => {
          if (reading === current) reading = null;
        });
        reading = current;
      }
      return reading;
    },
    readVariants,
    append: whenIdle(({ id, text, attachments = [] }: Question) => {
      const record = { ...(id && { id }), role: 'user', content: [{ type: 'text', text }] } as const;
      tree.chooseNewest();
      const last = tree.shown().at(-1)?.id ?? null;
      if (last !== null && tree.before(last)?.isTakenBack) tree.change(last, asTakenBack);
      ask(addAfter(last, attachments.length > 0 ? { ...record, attachments } : record), 'new', last);
    }),
    edit: whenWhole((messageId: string, text: string) => {
      const edited = tree.upTo(messageId).at(-1);
      if (!edited) return;
      const { attachments, metadata } = edited;
      const { skills } = metadata?.custom ?? {};
      const end = tree.newestEnd();
      const question = addAfter(tree.before(messageId)?.id ?? null, {
        role: 'user',
        content: [{ type: 'text', text }],
        ...(attachments && { attachments }),
        ...(skills && { metadata: { custom: { skills } } }),
      });
      ask(question, 'edit', end, edited);
    }),
    takeBack(messageId: string) {
      tree.change(messageId, asTakenBack);
      show();
    },
    reload: whenWhole((messageId: string) => {
      const question = tree.before(messageId);
      if (question) ask(question, 'reload', tree.newestEnd());
    }),
    switchVariant: whenIdle((messageId: string, index: number) => {
      tree.choose(messageId, index);
      show();
    }),
    goesOn: (messageId: string, placesBefore: number) => !readOnly && tree.inNewest(messageId, placesBefore),
    showsEarlier: () => tree.showsEarlier(),
    newest() {
      const end = tree.newestEnd();
      return end === null ? [] : tree.upTo(end);
    },
    reset: whenIdle((messages: readonly MessageRecord[]) => {
      tree = createMessageTree(messages.map(asThreadMessage));
      earlier = null;
      show(missing());
      adapter.onReset?.();
      readVariants().catch(console.error);
    }),
    resume: whenIdle(({ parentId, question, run: start }: ResumedRun) => {
      const end = tree.newestEnd();
      const standing = question?.id === undefined ? undefined : tree.upTo(question.id).at(-1);
      /** It is asked anew. */
      const isKnown = standing?.engineId !== undefined;
      const questionId = question ? (standing ?? addAfter(parentId, question)).id : parentId;
      void answer(questionId, start, (result) => {
        if (questionId !== null && !isKnown) markUndelivered(questionId);
        if (question && (isKnown || !standing)) returnTo(end, result);
      });
      if (standing) tree.change(standing.id, asAskedAnew);
    }),
    settleCall(messageId: string, call: ToolCallPart) {
      const settled = (part: MessagePart) =>
        part.type === 'tool-call' && part.toolCallId === call.toolCallId ? call : part;
      tree.change(messageId, (message) => ({ ...message, content: message.content.map(settled) }));
      show();
    },
    cancel: () => run.abort(),
    dispose() {
      reading = null;
      readingVariants = null;
      run.abort(DETACHED);
    },
  });
}

function asThreadMessage(record: MessageRecord): ThreadMessage {
  return { createdAt: Date.now(), ...record, id: record.id ?? crypto.randomUUID() };
}

/** The question itself where nothing changes: it would be redrawn with every word of its answer. */
function asDelivered(question: ThreadMessage): ThreadMessage {
  if (!question.undelivered) return question;
  const { undelivered: _, ...delivered } = question;
  return delivered;
}

/** The engine gives it another name then. */
function asAskedAnew(question: ThreadMessage): ThreadMessage {
  if (question.engineId === undefined) return question;
  const { engineId: _, ...unnamed } = question;
  return unnamed;
}

const asTakenBack = (message: ThreadMessage): ThreadMessage => ({ ...message, isTakenBack: true });
const asShownAgain = ({ isTakenBack: _, ...message }: ThreadMessage): ThreadMessage => message;
