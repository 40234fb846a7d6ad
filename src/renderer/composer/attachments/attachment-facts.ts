import type { Attachment } from '../../thread-runtime/attachment.ts';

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

/** Whether a message would carry anything: a file that is still being read, or was refused, can't go. */
export function hasSomethingToSend(text: string, chips: readonly Attachment[]): boolean {
  return text.trim() !== '' || chips.some(isReady);
}

function isReady(chip: Attachment): boolean {
  switch (chip.status.type) {
    case 'complete':
    case 'requires-action':
      return true;
    case 'running':
      return factsOf(chip).preparing !== undefined;
    case 'incomplete':
      return false;
  }
}
