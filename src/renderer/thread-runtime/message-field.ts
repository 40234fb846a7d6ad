import { createObservable, type Settable } from '../state/observable.ts';
import type { Attachment } from './attachment.ts';
import type { Question } from './thread.ts';

/** A message that set out and came back. */
export interface ReturnedMessage extends Required<Question> {
  /** When it set out, in milliseconds since the epoch. */
  readonly since: number;
}

/** The next message of a chat, as far as it is written. */
export interface MessageDraft extends Required<Question> {
  /** It leaves as soon as its files can go with it. */
  readonly sending: boolean;
  /** Those whose words stand here again, as long as nobody has changed them. */
  readonly returned: readonly ReturnedMessage[];
}

/** Outlives the composer that shows it. */
export type MessageField = Settable<MessageDraft>;

export function createMessageField(): MessageField {
  return createObservable<MessageDraft>({
    ...{ id: crypto.randomUUID(), text: '', attachments: [] },
    ...{ sending: false, returned: [] },
  });
}

const BREAK = '\n\n';

export function joined(...texts: readonly (string | undefined)[]): string {
  return texts.filter(Boolean).join(BREAK);
}

export function isEmpty({ text, attachments }: Pick<MessageDraft, 'text' | 'attachments'>): boolean {
  return text === '' && attachments.length === 0;
}

/** Changes the text, which makes changed words of a returned message those of a new one. */
export function writeIn(field: MessageField, text: string): void {
  const returned = field.state.returned.filter((message) => isWhole(message, { ...field.state, text }));
  field.set({ text, ...(returned.length < field.state.returned.length && { returned }) });
}

function isWhole({ text, attachments }: ReturnedMessage, draft: Pick<MessageDraft, 'text' | 'attachments'>): boolean {
  if (text !== '') return partOf(draft.text, text) !== null;
  return attachments.some(({ id }) => draft.attachments.some((held) => held.id === id));
}

/** Takes a returned message out again; what was written beside it stays. */
export function takeOut(field: MessageField, id: string): void {
  const { text, attachments, returned } = field.state;
  const message = returned.find((known) => known.id === id);
  if (!message) return;
  const part = partOf(text, message.text);
  field.set({
    text: part ? joined(text.slice(0, part.start), text.slice(part.end)) : text,
    attachments: without(attachments, message.attachments),
    returned: returned.filter((known) => known !== message),
  });
}

export function without(attachments: readonly Attachment[], gone: readonly Attachment[]): readonly Attachment[] {
  return attachments.filter(({ id }) => !gone.some((other) => other.id === id));
}

/** Where these words stand by themselves, with the breaks around them; the last such place. */
function partOf(text: string, words: string): { readonly start: number; readonly end: number } | null {
  if (words === '') return null;
  for (let at = text.lastIndexOf(words); at !== -1; at = at === 0 ? -1 : text.lastIndexOf(words, at - 1)) {
    const after = at + words.length;
    const begins = at === 0 || text.endsWith(BREAK, at);
    const ends = after === text.length || text.startsWith(BREAK, after);
    if (begins && ends) {
      return {
        start: at === 0 ? 0 : at - BREAK.length,
        end: after === text.length ? after : after + BREAK.length,
      };
    }
  }
  return null;
}
