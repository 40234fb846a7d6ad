/** Names one engine session: its id and the folder in which the engine keeps it. */
export interface SessionRef {
  readonly sessionID: string;
  readonly directory: string;
}

export interface NewSession {
  readonly workingDirectory: string | null;
  readonly temporary: boolean;
}

export interface CreatedSession {
  readonly id: string;
  readonly directory: string;
  readonly workingDirectory: string | null;
  /** The real path of `workingDirectory`. */
  readonly resolvedWorkingDirectory: string | null;
  readonly title: string | null;
}

/** One entry of a session's history, as the engine gives it. */
export interface EngineMessage {
  readonly info: Readonly<Record<string, unknown>>;
  readonly parts: readonly Readonly<Record<string, unknown>>[];
}
