import { createRecentMap } from '../../../state/recent-map.ts';
import type { Edits, ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';

/** What the person has written but not sent. It waits until its chat is opened again; all new chats share one place. */
export interface UnsentTexts {
  /** What the chat's next view begins with. */
  textOf(chat: ActiveChat): string;
  /** Changes of earlier messages, which the chat's next view goes on with. */
  editsOf(chat: ActiveChat): Edits;
  /** The open chat's composer goes on with what waits for it. What stands there waits again once it is let go. */
  hold(runtime: ThreadRuntime, chat: () => ActiveChat): () => void;
  /** Brings back the text of a message that got nowhere after its chat was left. */
  bringBack(chat: ActiveChat, text: string): void;
  /** Remembers the text of a message on its way, in case the program ends first. Call what it gives once it arrived or came back. */
  keepUntilSent(chat: ActiveChat, text: string): () => void;
}

interface OpenView extends Pick<ThreadRuntime, 'composer' | 'edits'> {
  readonly chat: () => ActiveChat;
}

const NEW_CHAT = '';

export function createUnsentTexts(): UnsentTexts {
  const waiting = createRecentMap<string, string>();
  const waitingEdits = createRecentMap<string, Edits>();
  let open: OpenView | null = null;

  const keep = (chat: ActiveChat, text: string) => {
    const place = placeOf(chat);
    if (place !== null) waiting.set(place, joined(waiting.get(place), text));
  };
  const handOver = ({ composer, chat }: OpenView) => {
    const place = placeOf(chat());
    const text = place !== null && waiting.get(place);
    if (!text) return;
    waiting.set(place, '');
    composer.setText(text);
  };

  return {
    textOf(chat) {
      const place = placeOf(chat);
      if (place === null) return '';
      // The view that is open still has its text when the next one of the same chat is built.
      const written = open && placeOf(open.chat()) === place ? open.composer.state.text : '';
      return joined(waiting.get(place), written);
    },
    editsOf(chat) {
      const id = sessionIdOf(chat);
      if (id === null) return new Map();
      return open && sessionIdOf(open.chat()) === id ? open.edits : (waitingEdits.get(id) ?? new Map());
    },
    hold({ composer, edits }, chat) {
      open = { composer, edits, chat };
      handOver(open);
      return () => {
        open = null;
        keep(chat(), composer.state.text);
        const id = sessionIdOf(chat());
        if (id !== null) waitingEdits.set(id, edits);
      };
    },
    bringBack(chat, text) {
      keep(chat, text);
      if (open?.composer.state.text === '') handOver(open);
    },
    keepUntilSent: () => () => {},
  };
}

/** Null for a temporary chat that isn't made yet: nothing of it stays. */
function placeOf(chat: ActiveChat): string | null {
  return sessionIdOf(chat) ?? (chat.temporary ? null : NEW_CHAT);
}

function joined(...texts: readonly (string | undefined)[]): string {
  return texts.filter(Boolean).join('\n\n');
}
