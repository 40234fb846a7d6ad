/** Names one engine session: its id and the folder in which the engine keeps it. */
export interface SessionRef {
  readonly sessionID: string;
  readonly directory: string;
}

/** The workplace that a chat was opened from. */
export interface PlantedPreset {
  readonly id: string;
  readonly sites: readonly string[];
}

export interface NewSession {
  readonly workingDirectory: string | null;
  readonly temporary: boolean;
  readonly preset?: PlantedPreset | undefined;
}

export interface CreatedSession {
  readonly id: string;
  readonly directory: string;
  readonly workingDirectory: string | null;
  /** The real path of `workingDirectory`. */
  readonly resolvedWorkingDirectory: string | null;
  readonly title: string | null;
}

/** A chat that the engine of this device keeps. */
export interface LocalSession {
  readonly id: string;
  readonly title: string | null;
  readonly updatedAt: number | null;
  readonly directory: string | null;
  readonly workingDirectory: string | null;
  readonly resolvedWorkingDirectory: string | null;
  readonly projectID: string | null;
  readonly parentID: string | null;
  /** Made before chats had folders of their own. */
  readonly legacy: boolean;
}

export interface WorkingDirectory {
  readonly workingDirectory: string | null;
  readonly resolvedWorkingDirectory: string | null;
}

export interface WorkingDirectoryChange extends SessionRef {
  readonly workingDirectory: string | null;
}

export interface SessionFork extends WorkingDirectoryChange {
  /** The copy ends before this message. */
  readonly messageID?: string | undefined;
  /** The chat has read pages in its browser. */
  readonly browserRead?: true | undefined;
}

/** Continues a chat that lives on another device. */
export interface ThreadFork {
  readonly workingDirectory: string | null;
  readonly parentThreadId: string;
  readonly forkedFromMessageId: string;
}

/** One entry of a session's history, as the engine gives it. */
export interface EngineMessage {
  readonly info: Readonly<Record<string, unknown>>;
  readonly parts: readonly Readonly<Record<string, unknown>>[];
}

export type CompactionState = 'idle' | 'running' | 'failed';
