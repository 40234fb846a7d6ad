import type {
  AssistantMessage,
  MessageError,
  ModelName,
  Part,
  PartContent,
  PartOf,
  TokenCount,
} from '../conversations/conversation.ts';
import type { Conversations } from '../conversations/conversations.ts';
import { identifier } from '../conversations/identifier.ts';
import type { ModelPiece } from './stream-from-model.ts';

const NO_TOKENS: TokenCount = { total: 0, input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } };

type Writing = PartOf<'text'> | PartOf<'reasoning'>;

/** A call as the model wrote it: its arguments are text that should be JSON. */
export interface WrittenCall {
  readonly part: PartOf<'tool'>;
  readonly args: string;
}

interface Beginning extends ModelName {
  readonly sessionID: string;
  readonly parentID: string;
  readonly agent: string;
  readonly summary?: true;
}

/** One message of the model, saved and told piece by piece as it arrives. */
export class WrittenAnswer {
  info: AssistantMessage;
  /** Why the model stopped, in its own word. */
  reason = 'stop';
  readonly #conversations: Conversations;
  readonly #calls = new Map<number, WrittenCall>();
  #writing: Writing | null = null;
  #text = '';
  #written: Part[] = [];
  /** What an attempt that was cut off left behind. Its parts are taken up again, so that nobody sees a text twice. */
  #leftOver: Part[] = [];

  constructor(conversations: Conversations, beginning: Beginning) {
    this.#conversations = conversations;
    this.info = {
      id: identifier('msg'),
      role: 'assistant',
      ...beginning,
      time: { created: Date.now() },
      tokens: NO_TOKENS,
    };
    conversations.saveMessage(this.info);
  }

  take(piece: ModelPiece): void {
    if (piece.type === 'finish') this.reason = piece.reason;
    else if (piece.type === 'usage') this.#change({ tokens: piece.tokens });
    else if (piece.type === 'call') this.#takeCall(piece);
    else this.#takeText(piece.type, piece.text);
  }

  /** The model begins again from nothing. */
  startOver(): void {
    this.#closeText({ cutOff: true });
    this.#leftOver.unshift(...this.#written);
    this.#written = [];
    this.#calls.clear();
  }

  /** The model has said all. Its calls belong to whoever runs them from here on. */
  endOfText(): readonly WrittenCall[] {
    this.#closeText();
    for (const part of this.#leftOver.splice(0)) this.#conversations.removePart(part);
    this.#written = this.#written.filter(({ type }) => type !== 'tool');
    return [...this.#calls.values()];
  }

  get text(): string {
    return this.#written.map((part) => (part.type === 'text' ? part.text : '')).join('');
  }

  finish(): void {
    this.#end({ finish: this.reason });
  }

  fail(error: MessageError): void {
    this.#closeText({ cutOff: true });
    for (const part of [...this.#written, ...this.#leftOver]) {
      if (part.type === 'tool') this.#conversations.savePart({ ...part, state: abortedState(part.state.input) });
    }
    this.#end({ error });
  }

  #end(outcome: Pick<AssistantMessage, 'finish'> | Pick<AssistantMessage, 'error'>): void {
    this.#change({ ...outcome, time: { ...this.info.time, completed: Date.now() } });
  }

  #change(change: Partial<AssistantMessage>): void {
    this.info = { ...this.info, ...change };
    this.#conversations.saveMessage(this.info);
  }

  #takeText(type: Writing['type'], text: string): void {
    if (this.#writing?.type !== type) {
      this.#closeText();
      this.#writing = this.#place({ type, text: '', time: { start: Date.now() } }) as Writing;
    }
    const part = this.#writing!;
    this.#text += text;
    // A text that is taken up again stays as it was until there is more of it.
    if (part.text === '') this.#conversations.appendText(part, text);
    else if (this.#text.length > part.text.length) {
      this.#conversations.savePart({ ...part, text: this.#text });
      this.#writing = { ...part, text: '' };
    }
  }

  #closeText({ cutOff = false } = {}): void {
    if (!this.#writing) return;
    const { text: earlier, time } = this.#writing;
    const text = cutOff && earlier.length > this.#text.length ? earlier : this.#text;
    const whole: Writing = { ...this.#writing, text, time: { start: time!.start, end: Date.now() } };
    this.#conversations.savePart(whole);
    this.#written = this.#written.map((part) => (part.id === whole.id ? whole : part));
    this.#writing = null;
    this.#text = '';
  }

  #takeCall({ index, id, name, args }: ModelPiece & { readonly type: 'call' }): void {
    const begun = this.#calls.get(index);
    if (begun) {
      this.#calls.set(index, { ...begun, args: begun.args + args });
      return;
    }
    this.#closeText();
    const state = { status: 'pending', input: {} } as const;
    const part = this.#place({ type: 'tool', tool: name, callID: id || identifier('cal'), state }) as PartOf<'tool'>;
    this.#calls.set(index, { part, args });
  }

  /** In the place of a left-over part of the same kind, if there is one. */
  #place(content: PartContent): Part {
    const old = this.#leftOver.findIndex(({ type }) => type === content.type);
    const [taken] = old === -1 ? [] : this.#leftOver.splice(old, 1);
    const { sessionID, id: messageID } = this.info;
    const place = { id: taken?.id ?? identifier('prt'), sessionID, messageID };
    const part: Part = { ...content, ...place };
    this.#written.push(part);
    if (taken && taken.type !== 'tool' && 'text' in taken && 'text' in part) return { ...part, text: taken.text };
    this.#conversations.savePart(part);
    return part;
  }
}

/** The application tells a stopped call by these words and this mark. */
export function abortedState(input: Record<string, unknown>, metadata = {}, start = Date.now()) {
  const time = { start, end: Date.now() };
  const error = 'Tool execution aborted';
  return { status: 'error', input, error, metadata: { ...metadata, interrupted: true }, time } as const;
}
