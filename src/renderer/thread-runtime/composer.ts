import { messageOf } from '../../shared/message-of.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import type { Attachment, AttachmentAdapter } from './attachment.ts';
import type { Thread } from './thread.ts';

export interface ComposerState {
  readonly text: string;
  readonly attachments: readonly Attachment[];
}

/** What the person is about to send. */
export interface Composer extends Observable<ComposerState> {
  /** What the file chooser offers; null where no files can be attached. */
  accept(): string | null;
  setText(text: string): void;
  /** A file is prepared while it waits here; a finished attachment is taken as it is, and only once. */
  add(added: File | Attachment): Promise<void>;
  remove(id: string): Promise<void>;
  /** Sends what stands here as a new message, unless that is nothing or an answer is being written. */
  send(): Promise<void>;
  /** Gives up a message whose attachments are still being made ready, or else the running answer. */
  cancel(): void;
}

export function createComposer(thread: Thread, adapter: AttachmentAdapter | null): Composer {
  const composer = createObservable<ComposerState>({ text: '', attachments: [] });
  let sending: symbol | null = null;

  const held = (id: string) => composer.state.attachments.some((attachment) => attachment.id === id);
  const update = (newest: Attachment) =>
    composer.set({ attachments: composer.state.attachments.map((old) => (old.id === newest.id ? newest : old)) });

  async function prepare(file: File) {
    if (!adapter) throw new Error('This thread takes no files');
    let shown = false;
    for await (const attachment of adapter.add({ file })) {
      if (!shown) composer.set({ attachments: [...composer.state.attachments, attachment] });
      else if (held(attachment.id)) update(attachment);
      else return;
      shown = true;
    }
  }

  /** Null when one of them can't go: it stays here and says why. */
  async function completed(attachments: readonly Attachment[]): Promise<readonly Attachment[] | null> {
    const made = await Promise.all(
      attachments.map(async (attachment) => {
        try {
          return attachment.status.type === 'complete' || !adapter ? attachment : await adapter.send(attachment);
        } catch (error) {
          update({ ...attachment, status: { type: 'incomplete', reason: 'error', message: messageOf(error) } });
          return null;
        }
      }),
    );
    const complete = made.filter((attachment) => attachment !== null);
    return complete.length === made.length ? complete : null;
  }

  return Object.assign(composer, {
    accept: () => adapter?.accept || null,
    setText: (text: string) => composer.set({ text }),
    async add(added: File | Attachment) {
      if (added instanceof File) await prepare(added);
      else if (!held(added.id)) composer.set({ attachments: [...composer.state.attachments, added] });
    },
    async remove(id: string) {
      const removed = composer.state.attachments.find((attachment) => attachment.id === id);
      if (!removed) return;
      composer.set({ attachments: composer.state.attachments.filter((attachment) => attachment !== removed) });
      await adapter?.remove(removed);
    },
    async send() {
      const { text, attachments } = composer.state;
      const nothing = text.trim() === '' && attachments.length === 0;
      if (nothing || thread.state.running || sending) return;
      const sent = Symbol('send');
      sending = sent;
      const complete = attachments.length > 0 ? await completed(attachments) : [];
      if (sending !== sent) return;
      sending = null;
      // An earlier message may be being answered anew by now: this one waits here.
      if (complete === null || thread.state.running) return;
      const now = composer.state;
      // What was written and attached meanwhile belongs to the next message.
      composer.set({
        text: now.text.startsWith(text) ? now.text.slice(text.length) : now.text,
        attachments: now.attachments.filter(({ id }) => !attachments.some((sent) => sent.id === id)),
      });
      thread.append({ text, attachments: complete });
    },
    cancel() {
      if (sending) sending = null;
      else thread.cancel();
    },
  });
}
