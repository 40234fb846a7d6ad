import type { Attachment } from '../thread-runtime/attachment.ts';

/** What is known of an attachment besides what every thread reads. */
export interface AttachmentFacts {
  /** The server's names for the stored file. */
  readonly fileIds?: readonly string[];
  /** The message left before the document was read. */
  readonly awaiting?: true;
  /** Why the document went without its text. */
  readonly leftOut?: string;
  /** The server holds the file and makes it ready, since this moment. */
  readonly preparing?: { readonly since: number };
  readonly ready?: true;
  /** Only the beginning of the file could be read. */
  readonly partial?: true;
  readonly stillPreparing?: true;
}

export function factsOf(attachment: Attachment): AttachmentFacts {
  return attachment as Attachment & AttachmentFacts;
}
