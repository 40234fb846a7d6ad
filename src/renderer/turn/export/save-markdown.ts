/*
 * Takes the text of a chat to a file or to the clipboard and tells the outcome in a toast. Both
 * ways first go through `composed`, which reports its own failure, so they end quietly when it
 * gives null.
 */
import type { SaveOutcome } from '../../../shared/file-dialog-outcomes.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';

/** Makes the text of the whole chat; null when it can't be read. */
export type ComposeMarkdown = () => Promise<string | null>;

/** Has the person choose a file for the chat. */
export async function downloadMarkdown(title: string, compose: ComposeMarkdown): Promise<void> {
  const markdown = await composed(compose);
  if (markdown === null) return;
  // A rejected call becomes a failure without a reason, which brings up the general advice below.
  // Any state other than `saved` and `failed` ends without a toast.
  const saved = await bridge()
    .chat.saveMarkdown({ title, markdown })
    .catch((): SaveOutcome => ({ state: 'failed' }));
  if (saved.state === 'saved') toast({ title: 'Чат сохранён', description: shownName(saved.path) });
  if (saved.state === 'failed') {
    toast({
      variant: 'destructive',
      title: 'Не удалось сохранить чат',
      description: saved.reason ?? 'Попробуйте ещё раз или выберите другую папку.',
    });
  }
}

export async function copyMarkdown(compose: ComposeMarkdown): Promise<void> {
  const markdown = await composed(compose);
  if (markdown !== null && (await copyToClipboard(markdown))) toast({ title: 'Скопировано' });
}

/**
 * A null and a thrown error end in the same toast; the error is logged as well. Callers mustn't
 * report a null again.
 */
async function composed(compose: ComposeMarkdown): Promise<string | null> {
  try {
    const markdown = await compose();
    if (markdown !== null) return markdown;
  } catch (error) {
    console.error(error);
  }
  toast({ variant: 'destructive', title: 'Не удалось выгрузить чат', description: 'Попробуйте ещё раз.' });
  return null;
}
