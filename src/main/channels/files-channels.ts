import { refusal } from '../../shared/result.ts';
import type { AccountBlock } from '../account/account-block.ts';
import type { App } from '../app.ts';
import { openLibraryFile } from '../files/open-library-file.ts';
import { replaceLibraryFile } from '../files/replace-library-file.ts';
import type { GroupRows } from './request-row.ts';

const withoutAccount = refusal('unreachable');

/** The person's files on the organisation's server. */
export const filesRows: GroupRows<'files'> = {
  filesList: { withoutAccount, run: ({ files }, query) => files.list(query ?? {}) },
  filesUsage: { withoutAccount, run: ({ files }, fileId) => files.usage(String(fileId)) },
  filesSave: { withoutAccount, run: ({ files }, fileId) => files.save(String(fileId)) },
  filesDelete: {
    withoutAccount,
    run: ({ files }, { fileId, mode }) => files.remove(String(fileId), mode === 'derived' ? 'derived' : 'file'),
  },
  filesRestore: { withoutAccount, run: ({ files }, fileId) => files.restore(String(fileId)) },
  filesReplace: {
    withoutAccount,
    run: ({ files }, fileId, { fileDialogs }) =>
      replaceLibraryFile({ pick: fileDialogs.pickReplacement, post: files.postBytes }, String(fileId)),
  },
  filesOpen: { withoutAccount, run: open('open') },
  filesReveal: { withoutAccount, run: open('reveal') },
  filesUnlink: {
    withoutAccount,
    run: ({ files }, { fileId, threadId }) => files.unlink(String(fileId), String(threadId)),
  },
};

function open(how: 'open' | 'reveal') {
  return ({ files }: AccountBlock, fileId: unknown, { desktop, logger, openedFiles }: App) =>
    openLibraryFile(
      { content: files.content, cacheFolder: openedFiles, opener: desktop.opener, logger },
      String(fileId),
      how,
    );
}
