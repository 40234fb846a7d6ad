/*
 * Opens the browser's own file dialog through an input that is never put on the page, and hands
 * what is chosen to attachFiles; a composer that refuses files answers with a toast instead.
 */
import { toast } from '../../kit/toast-store.ts';
import type { Composer } from '../../thread-runtime/composer.ts';
import { attachFiles } from './attach-files.ts';

/** Asks the person for files, which join the message. */
export function chooseFiles(composer: Composer): void {
  const refused = composer.refusal();
  if (refused !== null) {
    toast({ title: refused });
    return;
  }
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.accept = composer.accept() ?? '';
  chooser.addEventListener('change', () => attachFiles(composer, chooser.files ?? []));
  chooser.click();
}
