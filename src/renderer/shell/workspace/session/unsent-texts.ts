import type { OutgoingText, UnsentText } from '../../../../shared/unsent-text.ts';
import { factsOf } from '../../../composer/attachments/attachment-facts.ts';
import { attachmentsOf, unsentFiles } from '../../../composer/attachments/unsent-files.ts';
import { bridge } from '../../../page-bridge.ts';
import { createObservable, type Observable } from '../../../state/observable.ts';
import type { Attachment } from '../../../thread-runtime/attachment.ts';
import {
  createMessageField,
  isEmpty,
  joined,
  type MessageField,
  type ReturnedMessage,
  takeOut,
  without,
} from '../../../thread-runtime/message-field.ts';
import type { Question } from '../../../thread-runtime/thread.ts';
import { type MessageRecord, type ThreadMessage, userText } from '../../../thread-runtime/thread-message.ts';
import type { Edits, ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import type { LeavingMessage, MessageKeeper } from '../../../turn/following/outgoing-send.ts';
import { isNamedByEngine } from '../../../turn/messages/known-messages.ts';
import { type ActiveChat, draftSession, sessionIdOf } from '../active-chat.ts';
import { BegunEdits } from './begun-edits.ts';
import { createUnsentNotes } from './unsent-notes.ts';

/**
 * What the person has written and the engine doesn't have yet. Each chat has one field for its next message, and all new
 * chats share theirs. A message that has left it has a record here until the engine has it. Composers, threads and what the
 * main process keeps over restarts follow from these; it learns nothing of temporary chats. After a restart files that the
 * server holds are there again, and the names of the others tell what is missing.
 */
export interface UnsentTexts extends Pick<MessageKeeper, 'arrived' | 'comeBack'> {
  /** Whether something waits for the next new chat while another chat is open. */
  readonly newChat: Observable<{ readonly waits: boolean }>;
  fieldOf(chat: ActiveChat): MessageField;
  /** Changes of earlier messages; `messages` are the chat's, as far as they are known. */
  editsOf(chat: ActiveChat, messages?: readonly MessageRecord[]): Edits;
  /** Something was written or attached there that isn't in the chat's history. */
  holdsWork(chat: ActiveChat): boolean;
  /** All that waits in the chat's field, or for it. */
  textOf(chat: ActiveChat): string;
  /** The chat's view is there, until the returned function is called. */
  hold(runtime: ThreadRuntime, chat: () => ActiveChat): () => void;
  /** The open chat has become another: a draft was made a session, or is to be a temporary chat. */
  chatChanged(chat: ActiveChat): void;
  /** Puts a text behind what is written there. */
  add(chat: ActiveChat, text: string): void;
  /** What belongs into the chat's field waits for it while something else is written there. */
  bringBack(chat: ActiveChat, message: Question): void;
  /** The open chat is gone. What was being written there goes on in a new one, beside what waits for that. */
  moveToNewChat(): void;
  /** A chat is gone, and what waited there with it, unless it is the open one. */
  chatDeleted(sessionID: string): void;
  /** A message sets out. To be told again when its chat has become a session. */
  leave(chat: ActiveChat, message: LeavingMessage): void;
  /** Others have taken the place of all messages in the open thread: what stood only there goes to the field. */
  threadReset(): void;
  /** Whether the open thread shows a message that stands nowhere else. */
  hasRefused(chat: ActiveChat): boolean;
  /** Takes up what earlier pages have left, once; fails while there is no account to ask. */
  load(): Promise<void>;
}

type UnsentState =
  | 'leaving'
  /** Stands in the open thread with the reason; it goes to the field when the view goes. */
  | 'refused'
  /** Waits for its chat's field. */
  | 'back';

interface UnsentMessage extends Required<Question> {
  readonly place: string;
  readonly state: UnsentState;
  /** When it set out; null for what never did. */
  readonly since: number | null;
  /** Messages that had come back into this text. */
  readonly returned?: readonly ReturnedMessage[];
}

type WrittenText = Pick<Question, 'text' | 'attachments'> & Pick<UnsentMessage, 'returned'>;

interface OpenView extends ThreadRuntime {
  /** Where what is written there belongs. */
  chat: () => ActiveChat;
}

const NEW_CHAT = '';
/** A temporary chat that isn't made yet has a place of its own, which goes with it. */
const TEMPORARY_DRAFT = 'temporary ';

export function createUnsentTexts(): UnsentTexts {
  const fields = new Map<string, MessageField>();
  const messages = new Map<string, UnsentMessage>();
  const edits = new Map<string, BegunEdits>();
  /** Nobody is told of what is written in these. */
  const secretPlaces = new Set<string>();
  /** Where that belongs which comes back to a chat that has gone. */
  const homes = new Map<string, string>();
  let isLoaded = false;
  let open: OpenView | null = null;

  const placeIn = (chat: ActiveChat) => {
    const place = placeOf(chat);
    if (chat.temporary) secretPlaces.add(place);
    return place;
  };
  const isOpenAt = (place: string) => open !== null && placeIn(open.chat()) === place;
  const messagesAt = (place: string, ...states: readonly UnsentState[]) =>
    [...messages.values()].filter((message) => message.place === place && states.includes(message.state));

  const notes = createUnsentNotes((place): UnsentText => {
    const { text = '', attachments = [], returned = [] } = fields.get(place)?.state ?? {};
    const back = messagesAt(place, 'back');
    const came = [...back.flatMap(returnedIn), ...returned];
    const shown = open && isOpenAt(place) ? open.thread.state.messages : [];
    return {
      text: joined(...back.map((message) => message.text), text),
      files: unsentFiles([...back.flatMap((message) => message.attachments), ...attachments]),
      ...(came.length > 0 && { returned: came.map(keptMessage) }),
      ...(edits.get(place)?.kept(shown) ?? { edits: {} }),
      outgoing: messagesAt(place, 'leaving', 'refused').flatMap(returnedIn).map(keptMessage),
    };
  });
  const newChat = createObservable({ waits: false });
  const lookAtNewChat = () => {
    const { text = '', attachments = [] } = fields.get(NEW_CHAT)?.state ?? {};
    const isWaiting = !isEmpty({ text, attachments }) || messagesAt(NEW_CHAT, 'back').length > 0;
    const waits = isWaiting && !isOpenAt(NEW_CHAT);
    if (waits !== newChat.state.waits) newChat.set({ waits });
  };
  const note = (place: string) => {
    if (!secretPlaces.has(place)) notes.note(place);
    if (place === NEW_CHAT) queueMicrotask(lookAtNewChat);
  };

  /** Each step of a message. */
  const become = (message: UnsentMessage, next: UnsentState | 'gone') => {
    const { id, place } = message;
    if (next === 'gone') messages.delete(id);
    else messages.set(id, { ...message, state: next });
    if (next === 'back' && (!open || !isOpenAt(place) || isEmpty(open.field.state))) fill(place);
    note(place);
  };
  const putAside = (place: string, { text, attachments = [], returned = [] }: WrittenText) => {
    if (isEmpty({ text, attachments })) return;
    become({ id: crypto.randomUUID(), text, attachments, returned, place, state: 'back', since: null }, 'back');
  };

  /** Gives the place's field what waits for it: behind what stands there, or before. */
  const fill = (place: string, isBefore = false) => {
    const back = messagesAt(place, 'back');
    for (const { id } of back) messages.delete(id);
    const field = fieldAt(place);
    // Nothing stays of a temporary chat that was left before it was made.
    if (!field || back.length === 0) return;
    const { text, attachments, returned } = field.state;
    const texts = back.map((message) => message.text);
    const files = without(
      back.flatMap((message) => message.attachments),
      attachments,
    );
    field.set({
      text: isBefore ? joined(...texts, text) : joined(text, ...texts),
      attachments: isBefore ? [...files, ...attachments] : [...attachments, ...files],
      returned: [...returned, ...back.flatMap(returnedIn)],
    });
    if (open?.field === field) open.composer.takeUpFiles();
  };

  /** What the chat's history has is no longer to be sent. */
  const dropArrived = ({ field, thread, chat }: OpenView) => {
    if (field.state.returned.length === 0 && messages.size === 0) return;
    const asked = thread.state.messages.filter(({ role, engineId }) => role === 'user' && engineId !== undefined);
    const hasArrived = (message: ReturnedMessage) => asked.some((known) => isSame(known, message));
    for (const message of field.state.returned) if (hasArrived(message)) takeOut(field, message.id);
    for (const message of messagesAt(placeIn(chat()), 'refused', 'back')) {
      if (message.since !== null && returnedIn(message).some(hasArrived)) become(message, 'gone');
    }
  };

  const fieldAt = (place: string): MessageField | null => {
    const known = fields.get(place);
    if (known || place.startsWith(TEMPORARY_DRAFT)) return known ?? null;
    const field = createMessageField();
    fields.set(place, field);
    follow(field);
    return field;
  };
  const followed = new WeakSet<MessageField>();
  const follow = (field: MessageField) => {
    if (followed.has(field)) return;
    followed.add(field);
    let { text, attachments } = field.state;
    field.subscribe(() => {
      if (field.state.text === text && field.state.attachments === attachments) return;
      ({ text, attachments } = field.state);
      for (const [place, known] of fields) if (known === field) note(place);
    });
  };
  /** What stood in another field there waits for this one. */
  const placeField = (field: MessageField, to: string) => {
    const other = fields.get(to);
    if (other === field) return;
    for (const [place, known] of fields) {
      if (known !== field) continue;
      fields.delete(place);
      const begun = edits.get(place);
      edits.delete(place);
      if (begun) edits.set(to, begun);
      note(place);
    }
    fields.set(to, field);
    follow(field);
    if (other) putAside(to, other.state);
    note(to);
  };

  const editsAt = (place: string) => {
    const known = edits.get(place);
    if (known) return known;
    const begun: BegunEdits = new BegunEdits(() => {
      for (const [now, changed] of edits) if (changed === begun) note(now);
    });
    edits.set(place, begun);
    return begun;
  };

  return {
    newChat,
    fieldOf: (chat) => fieldAt(placeIn(chat)) ?? createMessageField(),
    editsOf(chat, shown = chat.initial) {
      const begun = editsAt(placeIn(chat));
      begun.recognise(shown);
      return begun;
    },
    holdsWork(chat) {
      const place = placeIn(chat);
      const { text = '', attachments = [] } = fields.get(place)?.state ?? {};
      return !isEmpty({ text, attachments }) || messagesAt(place, 'leaving', 'refused', 'back').length > 0;
    },
    textOf(chat) {
      const place = placeIn(chat);
      return joined(...messagesAt(place, 'back').map(({ text }) => text), fields.get(place)?.state.text);
    },
    hold(runtime, chat) {
      const view: OpenView = { ...runtime, chat };
      open = view;
      queueMicrotask(lookAtNewChat);
      placeField(view.field, placeIn(chat()));
      runtime.composer.takeUpFiles();
      dropArrived(view);
      const end = runtime.thread.subscribe(() => dropArrived(view));
      return () => {
        end();
        const place = placeIn(view.chat());
        for (const message of messagesAt(place, 'refused')) become(message, 'back');
        fill(place, true);
        open = null;
        if (place.startsWith(TEMPORARY_DRAFT)) for (const kept of [fields, edits]) kept.delete(place);
      };
    },
    chatChanged(chat) {
      if (open) placeField(open.field, placeIn(chat));
    },
    add(chat, text) {
      const place = placeIn(chat);
      if (open && isOpenAt(place)) open.composer.setText(joined(open.composer.state.text, text));
      else putAside(place, { text });
    },
    bringBack(chat, message) {
      const place = placeIn(chat);
      putAside(homes.get(place) ?? place, message);
    },
    moveToNewChat() {
      const left = open && sessionIdOf(open.chat());
      if (!open || left === null) return;
      // Where it was sent to is gone.
      if (open.composer.state.sending) open.composer.cancel();
      homes.set(left, NEW_CHAT);
      putAside(NEW_CHAT, { text: joined(...editsAt(left).values()) });
      editsAt(left).clear();
      for (const message of messagesAt(left, 'leaving', 'refused', 'back')) {
        become({ ...message, place: NEW_CHAT }, message.state);
      }
      placeField(open.field, NEW_CHAT);
      const next = draftSession();
      open.chat = () => next;
      note(left);
    },
    chatDeleted(sessionID) {
      if (isOpenAt(sessionID)) return;
      for (const { id } of messagesAt(sessionID, 'leaving', 'refused', 'back')) messages.delete(id);
      for (const kept of [fields, edits]) kept.delete(sessionID);
    },
    leave(chat, { id, text, attachments = [], insteadOf = id }) {
      // It may be asked again in its own place, while its words stand in the field.
      for (const field of fields.values()) takeOut(field, insteadOf);
      const before = messages.get(insteadOf);
      if (before) become(before, 'gone');
      const since = before?.id === id && before.state === 'leaving' ? before.since : Date.now();
      become({ id, text: text.trim(), attachments, place: placeIn(chat), state: 'leaving', since }, 'leaving');
    },
    arrived(messageId) {
      const message = messages.get(messageId);
      if (message) become(message, 'gone');
    },
    comeBack(messageId, { isShown, isInPlace }) {
      const message = messages.get(messageId);
      if (!message) return;
      const stands = isShown && open && isOpenAt(message.place) && (isInPlace || !isEmpty(open.field.state));
      become(message, stands ? 'refused' : 'back');
      if (!stands && isShown && open && isOpenAt(message.place)) open.thread.takeBack(messageId);
    },
    threadReset() {
      if (!open) return;
      const place = placeIn(open.chat());
      for (const message of messagesAt(place, 'refused')) become(message, 'back');
      fill(place);
    },
    hasRefused: (chat) => messagesAt(placeIn(chat), 'refused').length > 0,
    async load() {
      if (isLoaded) return;
      const left = await bridge().chat.unsentTexts();
      // Another one may have been faster.
      if (isLoaded || !left.ok) return;
      isLoaded = true;
      for (const [place, unsent] of Object.entries(left.value)) {
        for (const message of messagesLeft(place, unsent)) become(message, 'back');
        editsAt(place).takeUp(unsent);
      }
      if (open) dropArrived(open);
      notes.begin();
    },
  };
}

function returnedIn({ id, text, attachments, since, returned = [] }: UnsentMessage): readonly ReturnedMessage[] {
  return since === null ? returned : [{ id, text, attachments, since }];
}

function keptMessage({ id, text, attachments, since }: ReturnedMessage): OutgoingText {
  return { id, text, files: unsentFiles(attachments), since };
}

/** What an earlier page has left: a text, and the messages that were on their way. */
function messagesLeft(place: string, { text, files, returned = [], outgoing }: UnsentText): readonly UnsentMessage[] {
  const attachments = attachmentsOf(files);
  const written = {
    ...{ id: crypto.randomUUID(), text, attachments, place, since: null },
    returned: returned.map((message) => messageLeft(message, heldBy(message, attachments))),
  };
  const sent = outgoing.map((message) => ({ ...messageLeft(message, attachmentsOf(message.files)), place }));
  return [...(isEmpty(written) ? [] : [written]), ...sent].map((message) => ({ ...message, state: 'back' }));
}

const messageLeft = (
  { id = crypto.randomUUID(), text, since }: OutgoingText,
  attachments: readonly Attachment[],
): ReturnedMessage => ({ id, text, attachments, since });

/** Those of a text's attachments that one of its messages brought along. */
function heldBy({ files = [] }: OutgoingText, attachments: readonly Attachment[]): readonly Attachment[] {
  return attachments.filter((attachment) =>
    files.some(({ name, fileId }) => name === attachment.name && fileId === factsOf(attachment).fileIds?.[0]),
  );
}

export function placeOf(chat: ActiveChat): string {
  return sessionIdOf(chat) ?? (chat.temporary ? `${TEMPORARY_DRAFT}${chat.viewKey}` : NEW_CHAT);
}

/** A chat of which nothing but its place is known. */
export function chatAt(place: string): ActiveChat {
  return place === NEW_CHAT ? draftSession() : { ...draftSession(), id: place, draft: false };
}

/** Where the main process keeps what is said in the chat. */
export function keptPlaceOf(chat: ActiveChat): string | null {
  return chat.temporary ? null : placeOf(chat);
}

/** Whether a message of the chat's history is the one that set out: where the engine has lost its id, by words and time. */
function isSame(known: ThreadMessage, { id, text, since }: ReturnedMessage): boolean {
  const { typedId, content, metadata } = known;
  if (typedId !== undefined) return typedId === id;
  return isNamedByEngine(known) && (metadata?.custom.sentAt ?? 0) >= since && userText(content) === text;
}
