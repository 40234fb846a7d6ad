import type { App } from '../../app.ts';

/** A temporary chat lasts as long as the page that shows it. */
export async function discardTemporaryChats({ accounts }: Pick<App, 'accounts'>): Promise<void> {
  await accounts.current()?.chat.discardTemporary?.();
}
