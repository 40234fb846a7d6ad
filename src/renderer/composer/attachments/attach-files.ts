import { toast } from '../../kit/toast-store.ts';
import type { Composer } from '../../thread-runtime/composer.ts';
import { FOLDER_MIME } from './file-types.ts';

/** Asks the person for files, which join the message. */
export function chooseFiles(composer: Composer): void {
  if (refuses(composer)) return;
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.accept = composer.accept() ?? '';
  chooser.addEventListener('change', () => attachFiles(composer, chooser.files ?? []));
  chooser.click();
}

/** Has files join the message, or says why they can't. */
export function attachFiles(composer: Composer, files: Iterable<File>): void {
  const given = [...files];
  if (given.length === 0 || refuses(composer)) return;
  for (const file of given) composer.add(file).catch(console.error);
}

function refuses(composer: Composer): boolean {
  const refused = composer.refusal();
  if (refused !== null) toast({ title: refused });
  return refused !== null;
}

/**
 * The files that a paste is about. What is copied in a document comes with a picture of itself, which nobody means who
 * pastes a text.
 */
export function pastedFiles(pasted: DataTransfer): readonly File[] {
  const { types } = pasted;
  return types.includes('text/plain') && types.includes('text/html') ? [] : filesOf(pasted);
}

/** What is dropped or pasted. Only its type tells a folder from a file there. */
export function filesOf({ items }: DataTransfer): readonly File[] {
  return [...items].flatMap((item) => {
    const file = item.getAsFile();
    const isFolder = item.webkitGetAsEntry()?.isDirectory;
    return file && isFolder ? new File([], file.name, { type: FOLDER_MIME }) : (file ?? []);
  });
}
