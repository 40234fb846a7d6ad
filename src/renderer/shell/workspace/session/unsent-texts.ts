import { changeBetween, EMPTY_TEXT, type NamedText } from '../../../../shared/text-change.ts';
import type { OutgoingText, UnsentNote, UnsentText } from '../../../../shared/unsent-text.ts';
import { factsOf } from '../../../composer/attachments/attachment-facts.ts';
import { attachmentsOf, unsentFiles } from '../../../composer/attachments/unsent-files.ts';
import { bridge } from '../../../page-bridge.ts';
import type { Attachment } from '../../../thread-runtime/attachment.ts';
import type { Question } from '../../../thread-runtime/thread.ts';
import type { ThreadMessage } from '../../../thread-runtime/thread-message.ts';
import type { Edits, ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { userText } from '../../../turn/following/prompt-parts.ts';
import { type ActiveChat, draftSession, sessionIdOf } from '../active-chat.ts';

/**
 * What the person has written but not sent. It waits until its chat is opened again; all new chats share one place. The
 * main process is told of each change and keeps it over restarts, but learns nothing of temporary chats. Files wait beside
 * their text; after a restart those that the server holds are there again, and the names of the others tell what is missing.
 */
export interface UnsentTexts {
  /** What the chat's next view begins with. */
  textOf(chat: ActiveChat): string;
  /** Changes of earlier messages, which the chat's next view goes on with. */
  editsOf(chat: ActiveChat): Edits;
  /** The open chat's composer goes on with what waits for it. What stands there waits again once it is let go. */
  hold(runtime: ThreadRuntime, chat: () => ActiveChat): () => void;
  /** The open chat has become another: a draft was made a session, or is to be a temporary chat. */
  chatChanged(chat: ActiveChat): void;
  /** Puts a text behind what is written there. */
  add(chat: ActiveChat, text: string): void;
  /** The open chat is gone. What was being written there goes on in a new one, beside what waits for that. */
  moveToNewChat(): void;
  /** Brings back a message that got nowhere after its chat was left. */
  bringBack(chat: ActiveChat, message: Question): void;
  /** Remembers a message on its way, in case the program ends first. Call what it gives once it arrived or came back. */
  keepUntilSent(chat: ActiveChat, message: Question): () => void;
  /** A message on its way is the person's again. Should the engine have it after all, it goes from the field. */
  noteReturned(chat: ActiveChat, message: Question): void;
  /** Takes up what earlier pages have left, once; fails while there is no account to ask. */
  load(): Promise<void>;
  /** The person has signed out: what still comes back must not reach the next one. */
  dispose(): void;
}

interface OpenView extends ThreadRuntime {
  /** Where what is written there belongs. */
  chat: () => ActiveChat;
  /** The chat that it was written in, if that is gone. */
  gone?: string;
}

interface SentMessage extends Pick<OutgoingText, 'text' | 'since'> {
  readonly attachments: readonly Attachment[];
}

const NEW_CHAT = '';
const NOTHING = { text: '', attachments: [] };

/** A longer note tells only what has changed. */
const LONGEST_WHOLE_NOTE_CHARS = 10_000;

export function createUnsentTexts(): UnsentTexts {
  const waiting = new Map<string, Required<Question>>();
  const edits = new Map<string, Edits>();
  const outgoing = new Set<SentMessage & { readonly place: string }>();
  /** Messages that came back, though some may have arrived: an earlier page was sending them, or no answer came. */
  const cameBack = new Map<string, readonly SentMessage[]>();
  /** Places of which the main process doesn't know the latest. */
  const changed = new Set<string>();
  /** The last long note, as the main process has it. */
  let longNote: NamedText = EMPTY_TEXT;
  let state: 'unread' | 'read' | 'disposed' = 'unread';
  let open: OpenView | null = null;

  const unsentIn = (place: string): UnsentText => {
    const left = waiting.get(place);
    const written = open && keptPlaceOf(open.chat()) === place ? open.composer.state : null;
    return {
      text: joined(left?.text, written?.text),
      files: unsentFiles([...(left?.attachments ?? []), ...(written?.attachments ?? [])]),
      edits: Object.fromEntries(edits.get(place) ?? []),
      outgoing: [...outgoing].flatMap(({ text, attachments, since, ...sent }) =>
        sent.place === place ? [{ text, files: unsentFiles(attachments), since }] : [],
      ),
    };
  };
  const tell = () => {
    // Before that it would take the place of what was left there.
    if (state !== 'read') return;
    // It fails only once the main process is gone.
    for (const place of changed) tellOf(place).catch(() => {});
    changed.clear();
  };
  const tellOf = async (place: string) => {
    const known = await bridge().chat.noteUnsentText(noteOf(place));
    if (known) return;
    longNote = EMPTY_TEXT;
    note(place);
  };
  const noteOf = (place: string): UnsentNote => {
    const unsent = unsentIn(place);
    const text = JSON.stringify(unsent);
    if (text.length <= LONGEST_WHOLE_NOTE_CHARS) return { place, unsent };
    const before = longNote;
    longNote = { name: crypto.randomUUID(), text };
    return { place, change: changeBetween(before, longNote) };
  };
  /** At the end of the run: a text that goes from the composer into a message is never told to be nowhere. */
  const note = (place: string | null) => {
    if (place === null) return;
    changed.add(place);
    queueMicrotask(tell);
  };
  const noteOpen = () => {
    if (open) note(keptPlaceOf(open.chat()));
  };

  /** A view gives back what only its thread has shown as it goes, and names its own chat. */
  const homeOf = (chat: ActiveChat) => (open?.gone && open.gone === sessionIdOf(chat) ? open.chat() : chat);
  const keep = (chat: ActiveChat, { text, attachments = [] }: Question) => {
    const place = placeOf(chat);
    if (place === null) return;
    const before = waiting.get(place);
    const known = before?.attachments ?? [];
    const more = attachments.filter(({ id }) => !known.some((attachment) => attachment.id === id));
    waiting.set(place, { text: joined(before?.text, text), attachments: [...known, ...more] });
  };
  const handOver = ({ composer, chat }: OpenView) => {
    const place = placeOf(chat());
    const unsent = place !== null && waiting.get(place);
    if (!unsent) return;
    waiting.delete(place);
    if (unsent.text) composer.setText(unsent.text);
    for (const attachment of unsent.attachments) composer.add(attachment).catch(console.error);
  };
  const handOverIfEmpty = () => {
    if (open?.composer.state.text === '' && open.composer.state.attachments.length === 0) handOver(open);
  };
  /** A file may reach the server after its chat was left. */
  const noteStored = (chat: ActiveChat, attachments: readonly Attachment[]) => {
    const place = placeOf(chat);
    const left = place !== null && waiting.get(place);
    if (!left) return;
    const newest = (old: Attachment) => (!factsOf(old).fileIds && attachments.find(({ id }) => id === old.id)) || old;
    waiting.set(place, { ...left, attachments: left.attachments.map(newest) });
    note(keptPlaceOf(chat));
  };
  /** A file chooser that is still open gives its files to the composer that has gone. */
  const keepLateFiles = ({ composer, chat }: OpenView) => {
    const known = new Set(composer.state.attachments.map(({ id }) => id));
    composer.subscribe(() => {
      if (open?.composer === composer) return;
      noteStored(chat(), composer.state.attachments);
      const attachments = composer.state.attachments.filter(({ id }) => !known.has(id));
      if (attachments.length === 0) return;
      for (const { id } of attachments) known.add(id);
      keep(chat(), { text: '', attachments });
      if (open && placeOf(open.chat()) === placeOf(chat())) handOver(open);
    });
  };
  const dropArrived = ({ composer, thread, chat }: OpenView) => {
    const place = placeOf(chat());
    const texts = place !== null && cameBack.get(place);
    if (!texts) return;
    const left = texts.filter((sent) => {
      const { text, attachments } = composer.state;
      const isWordless = sent.text === '';
      const isHere = isWordless
        ? attachments.some(({ id }) => id === sent.attachments[0]?.id)
        : text.includes(sent.text);
      if (!thread.state.messages.some((message) => isSame(message, sent))) return isHere;
      composer.setText(without(text, sent.text));
      for (const { id } of sent.attachments) void composer.remove(id);
      return false;
    });
    if (left.length > 0) cameBack.set(place, left);
    else cameBack.delete(place);
  };

  return {
    textOf(chat) {
      const place = placeOf(chat);
      if (place === null) return '';
      // The view that is open still has its text when the next one of the same chat is built.
      const written = open && placeOf(open.chat()) === place ? open.composer.state.text : '';
      return joined(waiting.get(place)?.text, written);
    },
    editsOf(chat) {
      const id = sessionIdOf(chat);
      const known = id !== null && edits.get(id);
      if (known) return known;
      const begun = new HeardEdits(noteOpen);
      if (id !== null) edits.set(id, begun);
      return begun;
    },
    hold(runtime, chat) {
      const view: OpenView = { ...runtime, chat };
      open = view;
      handOver(view);
      dropArrived(view);
      let { text, attachments } = runtime.composer.state;
      const ends = [
        runtime.composer.subscribe(() => {
          const { state } = runtime.composer;
          if (state.text === text && state.attachments === attachments) return;
          ({ text, attachments } = state);
          noteOpen();
        }),
        runtime.thread.subscribe(() => dropArrived(view)),
      ];
      return () => {
        for (const end of ends) end();
        open = null;
        keep(view.chat(), runtime.composer.state);
        keepLateFiles(view);
      };
    },
    chatChanged(chat) {
      const id = sessionIdOf(chat);
      if (open && id !== null) edits.set(id, open.edits);
      note(NEW_CHAT);
      noteOpen();
    },
    add(chat, text) {
      const written = open && placeOf(open.chat()) === placeOf(chat) ? open.composer : null;
      if (written) written.setText(joined(written.state.text, text));
      else keep(chat, { text });
      note(keptPlaceOf(chat));
    },
    moveToNewChat() {
      const left = open && sessionIdOf(open.chat());
      if (!open || left === null) return;
      const next = draftSession();
      const changes = [...open.edits.values()];
      for (const key of [...open.edits.keys()]) open.edits.delete(key);
      const { text, attachments } = waiting.get(left) ?? NOTHING;
      waiting.delete(left);
      keep(next, { text: joined(...changes, text), attachments });
      open.gone = left;
      open.chat = () => next;
      for (const place of [left, NEW_CHAT]) note(place);
    },
    bringBack(writtenIn, message) {
      const chat = homeOf(writtenIn);
      keep(chat, message);
      handOverIfEmpty();
      note(keptPlaceOf(chat));
    },
    keepUntilSent(chat, { text, attachments = [] }) {
      const place = keptPlaceOf(chat);
      if (place === null) return () => {};
      const sent = { place, text: text.trim(), attachments, since: Date.now() };
      outgoing.add(sent);
      note(place);
      return () => {
        if (outgoing.delete(sent)) note(place);
      };
    },
    noteReturned(chat, { text }) {
      const place = placeOf(chat);
      const sent = [...outgoing].find((message) => message.place === place && message.text === text.trim());
      if (sent) cameBack.set(sent.place, [...(cameBack.get(sent.place) ?? []), sent]);
    },
    async load() {
      if (state !== 'unread') return;
      const left = await bridge().chat.unsentTexts();
      // Another one may have been faster.
      if (state !== 'unread' || !left.ok) return;
      state = 'read';
      for (const [place, unsent] of Object.entries(left.value)) {
        const sent = unsent.outgoing.map(({ files, ...message }) => ({
          ...message,
          attachments: attachmentsOf(files),
        }));
        const newer = waiting.get(place);
        const messages = [{ ...unsent, attachments: attachmentsOf(unsent.files) }, ...sent, ...(newer ? [newer] : [])];
        waiting.set(place, {
          text: joined(...messages.map(({ text }) => text)),
          attachments: messages.flatMap(({ attachments }) => attachments),
        });
        cameBack.set(place, sent);
        const begun = edits.get(place) ?? new HeardEdits(noteOpen);
        edits.set(place, begun);
        for (const [key, text] of Object.entries(unsent.edits)) if (!begun.has(key)) begun.set(key, text);
      }
      handOverIfEmpty();
      if (open) dropArrived(open);
      tell();
    },
    dispose() {
      state = 'disposed';
    },
  };
}

/** Tells when the person begins one, goes on with it or ends it. */
class HeardEdits extends Map<string, string> {
  readonly #onChange: () => void;

  constructor(onChange: () => void) {
    super();
    this.#onChange = onChange;
  }

  override set(key: string, text: string): this {
    super.set(key, text);
    this.#onChange();
    return this;
  }

  override delete(key: string): boolean {
    const known = super.delete(key);
    this.#onChange();
    return known;
  }
}

/** Null for a temporary chat that isn't made yet: nothing of it stays. */
export function placeOf(chat: ActiveChat): string | null {
  return sessionIdOf(chat) ?? (chat.temporary ? null : NEW_CHAT);
}

/** A chat of which nothing but its place is known. */
export function chatAt(place: string): ActiveChat {
  return place === NEW_CHAT ? draftSession() : { ...draftSession(), id: place, draft: false };
}

/** Where the main process keeps what is written in the chat. */
export function keptPlaceOf(chat: ActiveChat): string | null {
  return chat.temporary ? null : placeOf(chat);
}

const BREAK = '\n\n';

function joined(...texts: readonly (string | undefined)[]): string {
  return texts.filter(Boolean).join(BREAK);
}

function without(text: string, last: string): string {
  if (last === '') return text;
  if (text === last) return '';
  return text.endsWith(BREAK + last) ? text.slice(0, -(BREAK + last).length) : text;
}

/** Whether the chat has the message: its words alone may have been said before. */
function isSame({ role, content, metadata }: ThreadMessage, { text, since }: OutgoingText): boolean {
  return role === 'user' && (metadata?.custom.sentAt ?? 0) >= since && userText(content) === text;
}
