import type { EarlierMessages } from '../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import type { TurnToResume } from './session/catching-up/use-resumed-turn.ts';

/** All that the window knows of the chat that is open. */
export interface ActiveChat {
  /** Of the engine session; empty for a draft; of the server's thread for a read-only chat. */
  readonly id: string;
  /** Where the engine keeps the session; empty for a draft and for a read-only chat. */
  readonly directory: string;
  /** As the person chose it. */
  readonly workingDirectory: string | null;
  /** Its real path. */
  readonly resolvedWorkingDirectory: string | null;
  readonly projectID: string | null;
  /** What its view shows when it is built. */
  readonly initial: readonly MessageRecord[];
  /** What comes before `initial`, which is read once that is shown. */
  readonly earlier?: EarlierMessages;
  /** Made before chats had folders of their own: its working folder can't be changed. */
  readonly legacy: boolean;
  /** It lives on another device. */
  readonly readOnly: boolean;
  /** It exists in this window only, until something is sent. */
  readonly draft?: boolean;
  /** Names the view of a draft, which goes on when the draft becomes a session. */
  readonly viewKey?: string;
  /** Nothing of it is remembered, and it goes when it is left. */
  readonly temporary?: boolean;
  readonly presetId?: string;
  /** The sidebar group that a draft joins once it is a session. */
  readonly groupId?: string;
  /** Of a read-only chat, as the server has it. */
  readonly title?: string | null;
  /** Where a read-only chat is continued from. */
  readonly forkFromMessageId?: string;
  readonly unfinished?: TurnToResume;
  /** Raised whenever the same chat is opened anew, which builds its view again. */
  readonly reading?: number;
  /** Its history couldn't be read: nothing can be sent until it is there. */
  readonly unread?: true;
}

/** Null while there is no chat that others could know. */
export function sessionIdOf(chat: ActiveChat | null): string | null {
  return chat === null || chat.draft ? null : chat.id;
}

/** The chat that lists show as the open one: they know nothing of temporary ones. */
export function sidebarActiveId(chat: ActiveChat | null): string | null {
  return chat?.temporary ? null : sessionIdOf(chat);
}

/** The chat's view is built anew whenever this changes. */
export function viewIdentity({ viewKey, id, reading = 0 }: ActiveChat): string {
  return `${viewKey ?? id}#${reading}`;
}

let made = 0;

export interface DraftOptions {
  readonly temporary?: boolean;
  readonly folder?: string | null;
  readonly groupId?: string | null;
  readonly presetId?: string;
}

/** A chat that exists in this window only. */
export function draftSession({ temporary = false, folder = null, groupId, presetId }: DraftOptions = {}): ActiveChat {
  made += 1;
  return {
    id: '',
    directory: '',
    workingDirectory: folder,
    resolvedWorkingDirectory: folder,
    projectID: null,
    initial: [],
    legacy: false,
    readOnly: false,
    draft: true,
    viewKey: `draft-${made}`,
    ...(temporary && { temporary }),
    ...(groupId && { groupId }),
    ...(presetId && { presetId }),
  };
}
