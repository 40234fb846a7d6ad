import type { JsonObject } from '../../../contract/json-object.ts';
import type { LibraryFileRef } from '../../../contract/tool-names.ts';

/** What the engine's plugin has called a library tool with. */
export interface LibraryCall {
  /** The chat that it is called in. */
  readonly sessionID: string;
  readonly tool: string;
  readonly args: JsonObject;
  /** A tool that needs the person's word first finds the file, and takes it once they have agreed. */
  readonly step?: 'find' | 'take' | undefined;
  /** Where the engine works. */
  readonly directory?: string | undefined;
  /** The person has been asked about the file that was found. */
  readonly asked?: boolean | undefined;
  /** Aborts when nobody waits for the answer any more. */
  readonly signal: AbortSignal;
}

/** A file of this computer that the agent wants to store on the server. */
export interface LocalFile {
  readonly name: string;
  readonly sizeBytes: number;
  readonly localPath: string;
}

export interface LibraryRefusal {
  /** For the model. */
  readonly error: string;
}

export type LibraryAnswer =
  | {
      readonly output: string;
      /** The person is asked about it before it is taken. */
      readonly file?: LibraryFileRef;
      readonly local?: LocalFile;
      readonly metadata?: { readonly libraryFile: LibraryFileRef };
    }
  | LibraryRefusal;

export type LibraryTool = (call: LibraryCall) => Promise<LibraryAnswer>;

/** For a tool or a step that isn't there. */
export const UNKNOWN_TOOL: LibraryRefusal = { error: 'Orvanta does not know this library tool.' };
