import { toast } from '../../kit/toast-store.ts';
import type { Composer } from '../../thread-runtime/composer.ts';

/** Has files join the message, or says why they can't. */
export function attachFiles(composer: Composer, files: Iterable<File>): void {
  const given = [...files];
  const refused = composer.refusal();
  if (given.length > 0 && refused !== null) toast({ title: refused });
  else for (const file of given) composer.add(file).catch(console.error);
}

/**
 * The files that a paste is about. What is copied in a document comes with a picture of itself, which nobody means who
 * pastes a text.
 */
export function pastedFiles({ files, types }: DataTransfer): readonly File[] {
  return types.includes('text/plain') && types.includes('text/html') ? [] : [...files];
}
