import { shownName } from '../../../shared/hidden-characters.ts';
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

/** Why something of this message can't go, or can't go yet; null when all of it can. */
export function sendHint(text: string, chips: readonly Attachment[]): string | null {
  const refused = chips.flatMap(({ status, name }) => (status.type === 'incomplete' ? `«${shownName(name)}»` : []));
  const reading = chips.some((chip) => chip.status.type === 'running' && !isReady(chip));
  const hints = [
    ...(refused.length === 1 ? [`${refused[0]} не прочитался и не уйдёт с сообщением`] : []),
    ...(refused.length > 1 ? [`${refused.join(', ')} не прочитались и не уйдут с сообщением`] : []),
    ...(reading && !hasSomethingToSend(text, chips) ? ['Документ ещё читается'] : []),
  ];
  return hints.join('. ') || null;
}
