import type { Attachment } from '../thread-runtime/attachment.ts';
import { factsOf } from './attachment-facts.ts';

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
