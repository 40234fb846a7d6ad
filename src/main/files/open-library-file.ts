import { join } from 'node:path';
import { fileIdSchema } from '../../contract/files.ts';
import type { Opener } from '../../platform/services/opener.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../data-folder/private-files.ts';
import { faultKind } from '../log/fault-kind.ts';
import type { Logger } from '../log/logger.ts';
import type { BoxFiles } from '../server/library/box-files.ts';
import { isRunnable, openedFileName } from './opened-file-name.ts';

export interface OpenLibraryFileDeps {
  readonly content: BoxFiles['content'];
  /** Where the local copies lie. */
  cacheFolder(): Promise<string>;
  readonly opener: Pick<Opener, 'openFile' | 'showInFolder'>;
  readonly logger: Pick<Logger, 'warn'>;
}

/** Brings a library file to this computer and hands it to its program or to the file manager. Answers where it lies. */
export async function openLibraryFile(
  { content, cacheFolder, opener, logger }: OpenLibraryFileDeps,
  fileId: string,
  how: 'open' | 'reveal',
): Promise<Result<string>> {
  if (!fileIdSchema.safeParse(fileId).success) return refusal('not_found');
  const fetched = await content(fileId);
  if (!fetched.ok) return fetched;
  const name = openedFileName(fetched.value.name);
  if (how === 'open' && isRunnable(name)) return refusal('runnable');

  let path: string;
  try {
    const folder = join(await cacheFolder(), fileId);
    await makePrivateDirectoryAsync(folder);
    path = join(folder, name);
    await writeFileAtomicAsync(path, fetched.value.bytes);
  } catch (error) {
    logger.warn('A library file could not be written to this computer', faultKind(error));
    return refusal('not_written');
  }
  try {
    await (how === 'open' ? opener.openFile(path) : opener.showInFolder(path));
  } catch (error) {
    logger.warn('A library file could not be handed to the system', faultKind(error));
    return refusal('no_app');
  }
  return success(path);
}
