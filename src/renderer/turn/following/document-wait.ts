import type { Attachment } from '../../thread-runtime/attachment.ts';

/** Documents that left with a message before they were read. */
export interface DocumentWait {
  readonly names: readonly string[];
  /** The server reads all of them. */
  readonly documents: boolean;
  /** Never fails. */
  readonly settled: Promise<SettledDocuments>;
  /** Ends the waiting, not the reading. */
  cancel(): void;
}

export interface SettledDocuments {
  /** All attachments of the message, each with its text or a note in place of it. */
  readonly ready: readonly Attachment[];
  readonly failed: readonly FailedDocument[];
}

export interface FailedDocument {
  readonly name: string;
  /** For the person. */
  readonly reason: string;
}
