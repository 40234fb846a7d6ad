import { shownName } from '../../shared/hidden-characters.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { toast } from '../kit/toast-store.ts';
import type { Observable } from '../state/observable.ts';
import type { Attachment, AttachmentAdapter } from './attachment.ts';
import { isEmpty, type MessageDraft, type MessageField, without, writeIn } from './message-field.ts';
import type { Thread } from './thread.ts';

/** Where the person writes the next message. */
export interface Composer extends Observable<MessageDraft> {
  /** What the file chooser offers; null where no files can be attached. */
  accept(): string | null;
  /** Why no files can be attached, for the person; null where they can. */
  refusal(): string | null;
  /** Whoever rewrites a message that is about to leave sends it anew. */
  setText(text: string): void;
  /** A file is prepared while it waits here. An attachment is taken only once, and goes on from where it was. */
  add(added: File | Attachment): Promise<void>;
  remove(id: string): Promise<void>;
  /** Makes files ready that another composer held, or that came back with their message. */
  takeUpFiles(): void;
  /** Sends what stands here as a new message, unless that is nothing or an answer is being written. */
  send(): Promise<void>;
  /** Gives up a message whose attachments are still being made ready, or else the running answer. */
  cancel(): void;
}

const NOT_SENT = 'Сообщение не отправлено';

export function createComposer(thread: Thread, adapter: AttachmentAdapter | null, field: MessageField): Composer {
  let leaving: MessageDraft | null = null;
  /** Attachments whose newest states come here. */
  const followed = new Set<string>();
  /** What the person was told of the last try. */
  let told: ReturnType<typeof toast> | null = null;

  const held = (id: string) => field.state.attachments.some((attachment) => attachment.id === id);
  const append = (attachment: Attachment) => {
    followed.add(attachment.id);
    field.set({ attachments: [...field.state.attachments, attachment] });
  };
  const update = (newest: Attachment) =>
    field.set({ attachments: field.state.attachments.map((old) => (old.id === newest.id ? newest : old)) });

  const letGo = (attachments: readonly Attachment[]) => {
    for (const { id } of attachments) followed.delete(id);
    field.set({ attachments: without(field.state.attachments, attachments) });
  };

  async function prepare(file: File) {
    if (!adapter) throw new Error('This thread takes no files');
    let shown = false;
    for await (const attachment of adapter.add({ file })) {
      if (!shown) append(attachment);
      else if (held(attachment.id)) update(attachment);
      else return;
      shown = true;
    }
  }

  async function takeBack(attachment: Attachment) {
    for await (const newer of adapter?.takeBack(attachment) ?? []) {
      if (!held(newer.id)) return;
      update(newer);
    }
  }

  async function completed(attachment: Attachment): Promise<Result<Attachment>> {
    if (attachment.status.type === 'complete' || !adapter) return success(attachment);
    return adapter.send(attachment).catch((error: unknown) => refusal(messageOf(error)));
  }

  function stay() {
    leaving = null;
    field.set({ sending: false });
  }

  /** What can go along of the message's attachments; null when the message stays, which the person is told. */
  async function readyAttachments(message: MessageDraft): Promise<readonly Attachment[] | null> {
    leaving = message;
    field.set({ sending: true });
    const made = await Promise.all(message.attachments.map(completed));
    if (leaving !== message) return null;
    stay();
    // One that was removed meanwhile doesn't matter any more.
    const wanted = message.attachments.flatMap(({ id, name }, index) =>
      held(id) ? { name, result: made[index]! } : [],
    );
    const refusals = reasonsOf(
      wanted.flatMap(({ name, result }) => (result.ok ? [] : { name, reason: result.reason })),
    );
    // An earlier message may be being answered anew by now.
    if (thread.state.running) refusals.push('Пока готовились файлы, начался другой ответ.');
    // Words that had come back turned out to have arrived.
    else if (!field.state.text.startsWith(message.text)) {
      if (isEmpty(field.state)) return null;
      refusals.push('Пока готовились файлы, часть сообщения уже дошла.');
    }
    if (refusals.length > 0) {
      told = toast({ variant: 'destructive', title: NOT_SENT, description: refusals.join(' ') });
      return null;
    }
    return wanted.flatMap(({ result }) => (result.ok ? result.value : []));
  }

  function setText(text: string) {
    if (leaving && !text.startsWith(leaving.text)) stay();
    writeIn(field, text);
  }

  return {
    get state() {
      return field.state;
    },
    subscribe: field.subscribe,
    setText,
    accept: () => adapter?.accept || null,
    refusal: () => (adapter ? adapter.refusal : 'Сюда файлы не прикрепляются'),
    async add(added: File | Attachment) {
      if (added instanceof File) await prepare(added);
      else if (!held(added.id)) {
        append(added);
        await takeBack(added);
      }
    },
    async remove(id: string) {
      const removed = field.state.attachments.find((attachment) => attachment.id === id);
      if (!removed) return;
      letGo([removed]);
      await adapter?.remove(removed);
    },
    takeUpFiles() {
      for (const attachment of field.state.attachments) {
        if (followed.has(attachment.id)) continue;
        followed.add(attachment.id);
        takeBack(attachment).catch(console.error);
      }
    },
    async send() {
      const { state: message } = field;
      const { id, text, attachments, sending } = message;
      if (isEmpty({ text: text.trim(), attachments }) || thread.state.running || sending) return;
      told?.dismiss();
      const ready = attachments.length === 0 ? [] : await readyAttachments(message);
      if (ready === null || (text.trim() === '' && ready.length === 0)) return;
      // What was written and attached meanwhile belongs to the next message.
      letGo(attachments);
      writeIn(field, field.state.text.slice(text.length));
      field.set({ id: crypto.randomUUID() });
      thread.append({ id, text, attachments: ready });
    },
    cancel() {
      if (leaving) stay();
      else thread.cancel();
    },
  };
}

/** Each reason once, behind the names of all files that it holds for. */
function reasonsOf(refused: readonly { readonly name: string; readonly reason: string }[]): string[] {
  return [...new Set(refused.map(({ reason }) => reason))].map((reason) => {
    const names = refused.flatMap((each) => (each.reason === reason ? `«${shownName(each.name)}»` : []));
    return `${names.join(', ')}: ${reason}`;
  });
}
