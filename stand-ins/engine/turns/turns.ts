import { setTimeout as pause } from 'node:timers/promises';
import type {
  AssistantMessage,
  Entry,
  Message,
  Part,
  PartContent,
  Session,
  UserMessage,
} from '../conversations/conversation.ts';
import { textOf } from '../conversations/conversation.ts';
import type { ConversationStore } from '../conversations/conversation-store.ts';
import { identifier } from '../conversations/identifier.ts';
import type { EventFeed } from '../server/event-feed.ts';

const WORD_MS = { shortest: 20, longest: 40 };

interface Prompt {
  readonly model: { readonly providerID: string; readonly modelID: string };
  readonly parts: readonly PartContent[];
}

export interface Turns {
  /** Answers in the background; a message that arrives during an answer is answered after it. */
  prompt(session: Session, prompt: Prompt): void;
  abort(sessionID: string): void;
  running(): readonly string[];
}

/** The words of an answer, each made when it is written. */
export type AnswerWords = (question: string, answersBefore: number) => Iterable<string>;

interface TurnsDeps {
  readonly conversations: ConversationStore;
  readonly events: EventFeed;
  readonly answerWords: AnswerWords;
}

interface Question extends Entry {
  readonly info: UserMessage;
}

interface Turn {
  readonly stop: AbortController;
  readonly waiting: Question[];
}

export function createTurns({ conversations, events, answerWords }: TurnsDeps): Turns {
  const turns = new Map<string, Turn>();

  const saveMessage = (session: Session, info: Message) => {
    conversations.saveMessage(info);
    events.publish(session.directory, 'message.updated', { sessionID: session.id, info });
  };
  const savePart = (session: Session, part: Part) => {
    conversations.savePart(part);
    events.publish(session.directory, 'message.part.updated', { sessionID: session.id, part });
  };
  const setStatus = (session: Session, type: 'busy' | 'idle') =>
    events.publish(session.directory, 'session.status', { sessionID: session.id, status: { type } });

  function begin(session: Session, waiting: Question[]): void {
    const turn: Turn = { stop: new AbortController(), waiting };
    turns.set(session.id, turn);
    void run(session, turn);
  }

  async function run(session: Session, turn: Turn): Promise<void> {
    setStatus(session, 'busy');
    try {
      for (let next = turn.waiting.shift(); next && !turn.stop.signal.aborted; next = turn.waiting.shift()) {
        await answer(session, next, turn.stop.signal);
      }
    } catch (fault) {
      console.error(fault);
      const error = { name: 'UnknownError', data: { message: String(fault) } };
      events.publish(session.directory, 'session.error', { sessionID: session.id, error });
    }
    turns.delete(session.id);
    setStatus(session, 'idle');
    events.publish(session.directory, 'session.idle', { sessionID: session.id });
    // Asked while the turn before was being stopped.
    if (turn.waiting.length > 0) begin(session, turn.waiting);
  }

  async function answer(session: Session, question: Question, stopped: AbortSignal): Promise<void> {
    const history = conversations.entries(session.id);
    const answersBefore = history.filter(({ info }) => info.role === 'assistant').length;
    const message: AssistantMessage = {
      id: identifier('msg'),
      sessionID: session.id,
      role: 'assistant',
      parentID: question.info.id,
      ...question.info.model,
      time: { created: Date.now() },
      tokens: { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
    };
    saveMessage(session, message);

    const part: Part = {
      id: identifier('prt'),
      sessionID: session.id,
      messageID: message.id,
      type: 'text',
      text: '',
      time: { start: Date.now() },
    };
    savePart(session, part);
    let written = '';
    try {
      const { shortest, longest } = WORD_MS;
      const nextWordIsDue = () =>
        pause(shortest + Math.random() * (longest - shortest), undefined, { signal: stopped });
      await nextWordIsDue();
      for (const word of answerWords(textOf(question), answersBefore)) {
        conversations.appendText(part, word);
        events.publish(session.directory, 'message.part.delta', {
          sessionID: session.id,
          messageID: message.id,
          partID: part.id,
          field: 'text',
          delta: word,
        });
        written += word;
        await nextWordIsDue();
      }
    } catch (error) {
      if (!stopped.aborted) throw error;
    }
    const now = Date.now();
    savePart(session, { ...part, text: written, time: { start: message.time.created, end: now } });
    const finished: AssistantMessage = {
      ...message,
      time: { created: message.time.created, completed: now },
      tokens: { ...message.tokens, input: tokens(history.map(textOf).join('')), output: tokens(written) },
    };
    if (!stopped.aborted) return saveMessage(session, finished);
    const error = { name: 'MessageAbortedError', data: { message: 'The turn was stopped' } };
    saveMessage(session, { ...finished, error });
    events.publish(session.directory, 'session.error', { sessionID: session.id, error });
  }

  return {
    prompt(session, { model, parts }) {
      const now = Date.now();
      const info: UserMessage = {
        id: identifier('msg'),
        sessionID: session.id,
        role: 'user',
        time: { created: now },
        model,
      };
      const placed = parts.map((part) => ({
        ...part,
        id: identifier('prt'),
        sessionID: session.id,
        messageID: info.id,
      }));
      saveMessage(session, info);
      for (const part of placed) savePart(session, part);
      const updated = { ...session, time: { ...session.time, updated: now } };
      conversations.saveSession(updated);
      events.publish(session.directory, 'session.updated', { sessionID: session.id, info: updated });

      const question = { info, parts: placed };
      const current = turns.get(session.id);
      if (current) {
        current.waiting.push(question);
        return;
      }
      begin(session, [question]);
    },
    abort(sessionID) {
      const turn = turns.get(sessionID);
      turn?.waiting.splice(0);
      turn?.stop.abort();
    },
    running: () => [...turns.keys()],
  };
}

/** A rough count: about three letters a token in Russian text. */
const tokens = (text: string) => Math.ceil(text.length / 3);
