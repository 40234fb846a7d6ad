/*
 * Passes requests about local folders and files to app.saving and existingFolders; no account is
 * asked for.
 */
import type { App } from '../app.ts';
import { existingFolders } from '../window/existing-folders.ts';
import type { RequestHandlers } from './register-channels.ts';

/** The person's own folders and files. */
export function chatSavingHandlers(app: Pick<App, 'saving'>) {
  return {
    chatPickFolder: () => app.saving.pickFolder(),
    chatExistingFolders: (paths) => existingFolders(paths),
    // A path of another type becomes the empty text, so revealPath is handed a string in each
    // case.
    chatRevealPath: (path) => app.saving.revealPath(typeof path === 'string' ? path : ''),
    chatSaveMarkdown: (request) => app.saving.saveThreadMarkdown(request),
    chatSaveImage: (request) => app.saving.saveChatImage(request),
  } satisfies Partial<RequestHandlers>;
}
