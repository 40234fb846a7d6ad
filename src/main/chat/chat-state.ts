import type { PlantedPreset } from '../../contract/chat-metadata.ts';
import type { TablesWait } from '../../shared/tables-wait.ts';
import type { TemporaryChats } from './sessions/temporary-chats.ts';

/** A message on its way to the engine. */
export interface OutgoingTurn {
  readonly stop: AbortController;
  /** What it waits for, while its documents are made ready. */
  status: TablesWait | null;
  /** Files that hold to the chat only through this message. */
  ownLinks: readonly string[];
  /** Set while the person may choose to go on with the parts of a table. */
  partsChosen: (() => void) | null;
}

/** What an account's chats know besides the engine; it goes with the account. By session id where it is a map or a set. */
export interface ChatState {
  readonly temporary: TemporaryChats;
  readonly presets: Map<string, PlantedPreset>;
  /** Chats whose marks (temporary, preset) were read or set in this run. */
  readonly known: Set<string>;
  /** Temporary chats of this run: the clearing at its start leaves them. */
  readonly createdHere: Set<string>;
  /** Folders of chats that the engine doesn't list yet. */
  readonly unclaimed: Set<string>;

  readonly outgoing: Map<string, OutgoingTurn>;
  /** Turns that are being started without the window, and those that a stop reached before. */
  readonly headless: Set<string>;
  readonly headlessStopped: Set<string>;
  /** How many turns and compactions went to the engine. */
  readonly turnsSent: Map<string, number>;
  /** How many are at it to stop the chat's turn. */
  readonly stopping: Map<string, number>;
  /** Chats with a running turn by the window's last word. */
  activeTurns: readonly string[] | null;
  /** The account goes away: what is under way is left to the next start. */
  closing: boolean;
}

export function createChatState(temporary: TemporaryChats): ChatState {
  return {
    temporary,
    presets: new Map(),
    known: new Set(),
    createdHere: new Set(),
    unclaimed: new Set(),
    outgoing: new Map(),
    headless: new Set(),
    headlessStopped: new Set(),
    turnsSent: new Map(),
    stopping: new Map(),
    activeTurns: null,
    closing: false,
  };
}

/** Whoever still waits for the chat's last turn to stop must not stop what is sent now. */
export function countTurn({ turnsSent }: Pick<ChatState, 'turnsSent'>, sessionID: string): void {
  turnsSent.set(sessionID, (turnsSent.get(sessionID) ?? 0) + 1);
}
