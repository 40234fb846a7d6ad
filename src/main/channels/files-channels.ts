import type { Argument } from '../../bridge/channels.ts';
import type { App } from '../app.ts';
import { openLibraryFile } from '../files/open-library-file.ts';
import { createOpenedFilesFolder } from '../files/opened-files-folder.ts';
import { replaceLibraryFile } from '../files/replace-library-file.ts';
import { accountOperation, accountOperations } from './account-operation.ts';
import type { GroupHandlers } from './register-channels.ts';

type Fields<Key extends 'filesDelete' | 'filesUnlink'> = { readonly [Field in keyof Argument<Key>]?: unknown };

export function filesHandlers(app: Pick<App, 'accounts' | 'desktop' | 'logger' | 'saving'>): GroupHandlers<'files'> {
  const account = accountOperations(app);
  const cacheFolder = createOpenedFilesFolder(() => app.desktop.application.paths.temporary);
  const open = (how: 'open' | 'reveal') => async (fileId: unknown) => {
    const content = await accountOperation(app, 'files', 'content');
    const { desktop, logger } = app;
    return openLibraryFile({ content, cacheFolder, opener: desktop.opener, logger }, String(fileId), how);
  };
  return {
    filesList: (query) => account('files', 'list')(query ?? {}),
    filesUsage: (fileId: unknown) => account('files', 'usage')(String(fileId)),
    filesSave: (fileId: unknown) => account('files', 'save')(String(fileId)),
    filesDelete: ({ fileId, mode }: Fields<'filesDelete'>) =>
      account('files', 'remove')(String(fileId), mode === 'derived' ? 'derived' : 'file'),
    filesRestore: (fileId: unknown) => account('files', 'restore')(String(fileId)),
    async filesReplace(fileId: unknown) {
      // Before the dialog: nobody picks a file for an account that isn't there, or has it sent to the next one.
      const post = await accountOperation(app, 'files', 'postBytes');
      return replaceLibraryFile({ pick: app.saving.pickReplacement, post }, String(fileId));
    },
    filesOpen: open('open'),
    filesReveal: open('reveal'),
    filesUnlink: ({ fileId, threadId }: Fields<'filesUnlink'>) =>
      account('files', 'unlink')(String(fileId), String(threadId)),
  };
}
