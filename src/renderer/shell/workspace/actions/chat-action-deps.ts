import type { ListedPreset } from '../../../../contract/presets.ts';
import type { LocalSession } from '../../../../shared/engine-session.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { OpenChat } from '../open-chat.ts';
import type { Question } from '../questions.ts';

/** What opening, making, copying and leaving chats needs. */
export interface ChatActionDeps {
  readonly open: OpenChat;
  /** The model that the next message goes to. */
  chosenModel(): string | null;
  /** The preset that the chat was started from, as it is now; null without one. */
  presetOf(chat: ActiveChat): ListedPreset | null;
  /** The agent is at work in this chat, or in one of its subtasks. */
  isAtWork(sessionID: string): boolean;
  /** The person has begun to change messages of this chat, and their view counts them from the first. */
  hasEdits(sessionID: string): Promise<boolean>;
  /** The chat of this id, if it is on this device. Waits for an engine that starts: until then nobody can tell. */
  ownSession(id: string): Promise<LocalSession | undefined>;
  /** The list of this device's chats is out of date. */
  refreshSessions(): void;
  /** What a new chat is called for as long as it has the title it was born with. */
  rememberFirstWords(sessionID: string, birth: string, words: string): void;
  /** Puts a text behind what the person has written for their next chat. */
  addToNewChat(text: string): void;
  joinGroup(sessionID: string, groupId: string): void;
  ask(question: Question): Promise<boolean>;
  /** Puts the person back where they write. */
  focusComposer(): void;
  /** Takes away the screen that lies over the chat. */
  liftCover(): void;
  /** Tells the person that something they wanted did not happen. */
  tellFailure(title: string, reason: string): void;
}
