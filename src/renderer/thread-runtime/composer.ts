import { messageOf } from '../../shared/message-of.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { toast } from '../kit/toast-store.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import type { Attachment, AttachmentAdapter } from './attachment.ts';
import type { Question, Thread } from './thread.ts';

export interface ComposerState extends Required<Question> {
  /** The message leaves as soon as its files can go with it. */
  readonly sending: boolean;
}

/** What the person is about to send. */
export interface Composer extends Observable<ComposerState> {
  /** What the file chooser offers; null where no files can be attached. */
  accept(): string | null;
  /** Why no files can be attached, for the person; null where they can. */
  refusal(): string | null;
  /** Whoever rewrites a message that is about to leave sends it anew. */
  setText(text: string): void;
  /** A file is prepared while it waits here. An attachment is taken only once, and goes on from where it was. */
  add(added: File | Attachment): Promise<void>;
  remove(id: string): Promise<void>;
  /** Lets go of what a message in the thread holds as well, so that it isn't sent twice. */
  leaveTo(question: Question): void;
  /** Sends what stands here as a new message, unless that is nothing or an answer is being written. */
  send(): Promise<void>;
  /** Gives up a message whose attachments are still being made ready, or else the running answer. */
  cancel(): void;
}

const NOT_SENT = 'Сообщение не отправлено';

export function createComposer(thread: Thread, adapter: AttachmentAdapter | null): Composer {
  const composer = createObservable<ComposerState>({ text: '', attachments: [], sending: false });
  let leaving: Required<Question> | null = null;
  /** What the person was told of the last try. */
  let told: ReturnType<typeof toast> | null = null;

  const held = (id: string) => composer.state.attachments.some((attachment) => attachment.id === id);
  const append = (attachment: Attachment) => composer.set({ attachments: [...composer.state.attachments, attachment] });
  const update = (newest: Attachment) =>
    composer.set({ attachments: composer.state.attachments.map((old) => (old.id === newest.id ? newest : old)) });
  const without = (attachments: readonly Attachment[] = []) =>
    composer.state.attachments.filter(({ id }) => !attachments.some((gone) => gone.id === id));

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
    append(attachment);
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
    composer.set({ sending: false });
  }

  /** What can go along of the message's attachments; null when the message stays, which the person is told. */
  async function readyAttachments(message: Required<Question>): Promise<readonly Attachment[] | null> {
    leaving = message;
    composer.set({ sending: true });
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
    if (refusals.length > 0) {
      told = toast({ variant: 'destructive', title: NOT_SENT, description: refusals.join(' ') });
      return null;
    }
    return wanted.flatMap(({ result }) => (result.ok ? result.value : []));
  }

  function setText(text: string) {
    if (leaving && !text.startsWith(leaving.text)) stay();
    composer.set({ text });
  }

  return Object.assign(composer, {
    setText,
    accept: () => adapter?.accept || null,
    refusal: () => (adapter ? adapter.refusal : 'Сюда файлы не прикрепляются'),
    async add(added: File | Attachment) {
      if (added instanceof File) await prepare(added);
      else if (!held(added.id)) await takeBack(added);
    },
    async remove(id: string) {
      const removed = composer.state.attachments.find((attachment) => attachment.id === id);
      if (!removed) return;
      composer.set({ attachments: without([removed]) });
      await adapter?.remove(removed);
    },
    leaveTo({ text, attachments }: Question) {
      if (composer.state.text !== text) return;
      setText('');
      composer.set({ attachments: without(attachments) });
    },
    async send() {
      const { text, attachments, sending } = composer.state;
      const isNothing = text.trim() === '' && attachments.length === 0;
      if (isNothing || thread.state.running || sending) return;
      told?.dismiss();
      const ready = attachments.length === 0 ? [] : await readyAttachments({ text, attachments });
      if (ready === null || (text.trim() === '' && ready.length === 0)) return;
      // What was written and attached meanwhile belongs to the next message.
      composer.set({ text: composer.state.text.slice(text.length), attachments: without(attachments) });
      thread.append({ text, attachments: ready });
    },
    cancel() {
      if (leaving) stay();
      else thread.cancel();
    },
  });
}

/** Each reason once, behind the names of all files that it holds for. */
function reasonsOf(refused: readonly { readonly name: string; readonly reason: string }[]): string[] {
  return [...new Set(refused.map(({ reason }) => reason))].map((reason) => {
    const names = refused.flatMap((each) => (each.reason === reason ? `«${each.name}»` : []));
    return `${names.join(', ')}: ${reason}`;
  });
}
