import type { Composer } from '../../thread-runtime/composer.ts';

/** Asks the person for files, which join the message. */
export function chooseFiles(composer: Composer): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.accept = composer.accept() ?? '';
  chooser.addEventListener('change', () => {
    for (const file of chooser.files ?? []) composer.add(file).catch(console.error);
  });
  chooser.click();
}
