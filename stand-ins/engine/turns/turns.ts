import { setMaxListeners } from 'node:events';
import { messageOf } from '../../../src/shared/message-of.ts';
import type { Entry, MessageError, ModelName, PartContent, UserMessage } from '../conversations/conversation.ts';
import { type Conversations, UNTITLED } from '../conversations/conversations.ts';
import { saveUserMessage } from '../conversations/save-user-message.ts';
import type { EventFeed, EventProperties, EventType, SessionStatus } from '../server/event-feed.ts';
import { AnswerFailed, type Answering } from './answer-question.ts';
import type { Question, Turn } from './turn.ts';

interface Prompt extends Pick<Question, 'model' | 'agent' | 'system' | 'tools'> {
  readonly parts: readonly PartContent[];
}

/** Null when the work was done to its end. */
type Outcome = MessageError | null;

export interface Turns {
  /** Keeps the question and answers it in the background, after whatever the conversation is busy with. */
  ask(sessionID: string, prompt: Prompt): Promise<Outcome>;
  /** Keeps a message that asks for nothing. One that comes during an answer stands after it. */
  note(sessionID: string, parts: readonly PartContent[]): Entry;
  compact(sessionID: string, model: ModelName): Promise<Outcome>;
  /** Done once nothing of the turn runs any more. */
  stop(sessionID: string): Promise<void>;
  /** Of the conversations that are busy. */
  statuses(): Readonly<Record<string, SessionStatus>>;
}

interface TurnsDeps {
  readonly conversations: Conversations;
  readonly events: EventFeed;
  readonly answering: Answering;
}

/** Something to do in a conversation, one after another. */
interface Job {
  /** The message that waits for it. */
  readonly message?: UserMessage;
  run(turn: Turn): Promise<void>;
  settle(outcome: Outcome): void;
}

interface Running {
  readonly abort: AbortController;
  readonly waiting: Job[];
  status: SessionStatus;
  ended: Promise<void>;
}

const STOPPED: MessageError = { name: 'MessageAbortedError', data: { message: 'Stopped before it began' } };

export function createTurns({ conversations, events, answering }: TurnsDeps): Turns {
  const running = new Map<string, Running>();

  const publish = <Type extends EventType>(type: Type, properties: EventProperties<Type>) => {
    const session = conversations.session(properties.sessionID);
    if (session) events.publish(session.directory, type, properties);
  };

  function enqueue(sessionID: string, job: Omit<Job, 'settle'>): Promise<Outcome> {
    return new Promise((settle) => {
      const queued = { ...job, settle };
      const current = running.get(sessionID);
      if (current) current.waiting.push(queued);
      else begin(sessionID, [queued]);
    });
  }

  function begin(sessionID: string, waiting: Job[]): void {
    const abort = new AbortController();
    // Every call of a step listens, and so do the tools.
    setMaxListeners(0, abort.signal);
    const current: Running = { abort, waiting, status: { type: 'busy' }, ended: Promise.resolve() };
    running.set(sessionID, current);
    current.ended = work(sessionID, current);
  }

  async function work(sessionID: string, current: Running): Promise<void> {
    const { abort, waiting } = current;
    const report = (status: SessionStatus) => {
      current.status = status;
      publish('session.status', { sessionID, status });
    };
    report({ type: 'busy' });
    const turn: Turn = { sessionID, signal: abort.signal, report };
    while (waiting.length > 0 && !abort.signal.aborted) {
      const { message, run, settle } = waiting.shift()!;
      if (message) conversations.saveMessage(message);
      settle(await outcomeOf(sessionID, () => run(turn)));
    }
    running.delete(sessionID);
    // The list of chats and the copy at the organisation's server go by the time of the last change.
    conversations.follow(sessionID);
    publish('session.status', { sessionID, status: { type: 'idle' } });
    publish('session.idle', { sessionID });
    // Asked while the turn was being stopped.
    if (waiting.length > 0) begin(sessionID, waiting);
  }

  async function outcomeOf(sessionID: string, run: () => Promise<void>): Promise<Outcome> {
    try {
      await run();
      return null;
    } catch (fault) {
      if (!(fault instanceof AnswerFailed)) console.error(fault);
      const unknown = { name: 'UnknownError', data: { message: messageOf(fault) } };
      const error = fault instanceof AnswerFailed ? fault.error : unknown;
      publish('session.error', { sessionID, error });
      return error;
    }
  }

  /** A message that waits is told at once, too, and keeps its place at the end. */
  function write(sessionID: string, parts: readonly PartContent[], model?: ModelName): Entry<UserMessage> {
    const entry = saveUserMessage(conversations, { sessionID, parts, model, waits: running.has(sessionID) });
    const title = conversations.session(sessionID)?.title === UNTITLED ? titleOfQuestion(parts) : null;
    conversations.follow(sessionID, { ...(title && { title }) });
    return entry;
  }

  return {
    ask(sessionID, { parts, ...prompt }) {
      const entry = write(sessionID, parts, prompt.model);
      return enqueue(sessionID, {
        ...(running.has(sessionID) && { message: entry.info }),
        run: (turn) => answering.answer(turn, { ...entry, ...prompt }),
      });
    },
    note(sessionID, parts) {
      const entry = write(sessionID, parts);
      if (running.has(sessionID)) void enqueue(sessionID, { message: entry.info, run: async () => {} });
      return entry;
    },
    compact(sessionID, model) {
      return enqueue(sessionID, { run: (turn) => answering.compact(turn, model, { auto: false }) });
    },
    async stop(sessionID) {
      const current = running.get(sessionID);
      if (!current) return;
      for (const { message, settle } of current.waiting.splice(0)) {
        if (message) conversations.saveMessage(message);
        settle(STOPPED);
      }
      current.abort.abort();
      await current.ended;
    },
    statuses: () => Object.fromEntries([...running].map(([id, { status }]) => [id, status])),
  };
}

const LONGEST = 50;
const GREETING = /^(?:привет|здравствуйте|здравствуй|добрый день|доброе утро|добрый вечер)[\s!,.)]+(?=\S)/iu;
const MARKUP = /^[#>*\-\s]+/;

/** A few words that a person finds a conversation by; null when the question has none. */
function titleOfQuestion(parts: readonly PartContent[]): string | null {
  // What the application writes for the model, such as the skills to use, stands before the person's own words.
  const words = parts.findLast((part) => part.type === 'text' && !part.synthetic && part.text.trim() !== '');
  const file = parts.find((part) => part.type === 'file' && part.filename);
  const text = words?.type === 'text' ? words.text : file?.type === 'file' ? file.filename! : '';
  const line = text.trim().split('\n', 1)[0]!.replace(MARKUP, '').replace(GREETING, '').replace(/\s+/g, ' ');
  const short = line.length <= LONGEST ? line : `${line.slice(0, LONGEST).replace(/\s+\S*$/, '')}…`;
  const title = short.replace(/[\s.,:;]+(?=…?$)/, '');
  return title === '' ? null : title[0]!.toUpperCase() + title.slice(1);
}
