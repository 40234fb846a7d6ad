/*
 * Maps the file channels to the account's files service, turning ids into text on the way.
 * Replacing, opening and revealing also involve the local copies in libraryCopies and the desktop.
 */
import { dirname } from 'node:path';
import { refusal, success } from '../../shared/result.ts';
import type { AccountBlock } from '../account/account-block.ts';
import type { App } from '../app.ts';
import { openLibraryFile } from '../files/open-library-file.ts';
import { replaceLibraryFile } from '../files/replace-library-file.ts';
import { faultKind } from '../log/logger.ts';
import type { GroupRows } from './request-row.ts';

const withoutAccount = refusal('unreachable');

/** The person's files on the organisation's server. */
export const filesRows: GroupRows<'files'> = {
  filesList: { withoutAccount, run: ({ files }, query) => files.list(query ?? {}) },
  filesUsage: { withoutAccount, run: ({ files }, fileId) => files.usage(String(fileId)) },
  filesSave: { withoutAccount, run: ({ files }, fileId) => files.save(String(fileId)) },
  filesDelete: {
    withoutAccount,
    // Only 'derived' selects that mode; a missing or unknown value falls back to 'file'.
    run: ({ files }, { fileId, mode }) => files.remove(String(fileId), mode === 'derived' ? 'derived' : 'file'),
  },
  filesRestore: { withoutAccount, run: ({ files }, fileId) => files.restore(String(fileId)) },
  filesReplace: {
    withoutAccount,
    run: ({ files }, asked, { fileDialogs, libraryCopies, logger }) => {
      const fileId = String(asked);
      // The file is replaced all the same.
      const warn = (error: unknown): undefined => {
        // Logs only the kind of the fault and yields undefined, so both uses below carry on as if
        // there were no copy.
        logger.warn('Copies of a library file could not be looked after', faultKind(error));
      };
      return replaceLibraryFile(
        {
          // Whoever has worked in a copy most likely wants it there.
          async pick() {
            // No changed copy and a failed lookup look the same here: the dialog is then given no
            // folder.
            const copy = await libraryCopies.changedCopy(fileId).catch(warn);
            return fileDialogs.pickReplacement(copy ? dirname(copy) : undefined);
          },
          post: files.postBytes,
          // Tells the copies which bytes are now stored; a failure is logged and doesn't fail the
          // replacement.
          onStored: (bytes) => libraryCopies.noteStored(fileId, bytes).catch(warn),
        },
        fileId,
      );
    },
  },
  filesContent: {
    withoutAccount,
    async run({ files }, fileId) {
      const fetched = await files.content(String(fileId));
      // The page gets the bare bytes, without the other members of the fetched value; a refusal
      // passes unchanged.
      return fetched.ok ? success(fetched.value.bytes) : fetched;
    },
  },
  filesOpen: { withoutAccount, run: open('open') },
  filesReveal: { withoutAccount, run: open('reveal') },
  filesUnlink: {
    withoutAccount,
    run: ({ files }, { fileId, threadId }) => files.unlink(String(fileId), String(threadId)),
  },
};

/**
 * Builds the run function for both channels, which differ only in the last argument. The file's
 * content, the copies and the opener are put together at each call, from the account and app of
 * that request.
 */
function open(how: 'open' | 'reveal') {
  return ({ files }: AccountBlock, fileId: unknown, { desktop, logger, libraryCopies }: App) =>
    openLibraryFile(
      { content: files.content, copies: libraryCopies, opener: desktop.opener, logger },
      String(fileId),
      how,
    );
}
