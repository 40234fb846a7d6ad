import { createObservable, type Observable } from '../observable.ts';
import type { Thread } from './thread.ts';

export interface ComposerState {
  readonly text: string;
}

export interface Composer extends Observable<ComposerState> {
  setText(text: string): void;
  /** Sends the text as a new message, unless there is none or an answer is being written. */
  send(): void;
}

export function createComposer(thread: Thread): Composer {
  const composer = createObservable<ComposerState>({ text: '' });
  return Object.assign(composer, {
    setText: (text: string) => composer.set({ text }),
    send() {
      const { text } = composer.state;
      if (text.trim() === '' || thread.state.running) return;
      composer.set({ text: '' });
      thread.append(text);
    },
  });
}
