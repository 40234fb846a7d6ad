import { mkdtemp, readFile, rename } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { fileIdSchema } from '../../contract/files.ts';
import type { Opener } from '../../platform/services/opener.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../data-folder/private-files.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import type { BoxFiles } from '../server/library/box-files.ts';

interface OpenLibraryFileDeps {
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
  if (how === 'open' && RUNNABLE.has(extname(name).toLowerCase())) return refusal('runnable');

  let path: string;
  try {
    const folder = join(await cacheFolder(), fileId);
    await makePrivateDirectoryAsync(folder);
    path = join(folder, name);
    await keepEarlierCopy(path, fetched.value.bytes);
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

/** The person may have gone on working in the copy that they opened before. */
async function keepEarlierCopy(path: string, bytes: Uint8Array): Promise<void> {
  try {
    const earlier = await readFile(path);
    if (!earlier.equals(bytes)) await rename(path, join(dirname(path), `Копия ${Date.now()} ${basename(path)}`));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}

/** What the system starts in place of showing it. */
const RUNNABLE = new Set(
  (
    '.app .appref-ms .application .bat .cmd .com .command .cpl .desktop .exe .gadget .hta .inf .jar .js .jse .lnk ' +
    '.msc .msi .msp .pif .pkg .ps1 .psm1 .reg .scf .scr .sh .terminal .tool .url .vb .vbe .vbs .webloc .workflow ' +
    '.ws .wsc .wsf .wsh'
  ).split(' '),
);

// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them
const NOT_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g;
const DOTS_AND_BLANKS_AROUND = /^[.\s]+|[.\s]+$/g;
const EXTENSION = /\.[^.\s]{1,16}$/;

/** The name under which a library file lies on this computer. */
export function openedFileName(name: string): string {
  const clean = name.replace(NOT_IN_NAMES, '_').replace(DOTS_AND_BLANKS_AROUND, '');
  const extension = EXTENSION.exec(clean)?.[0] ?? '';
  return safeFileName(clean.slice(0, clean.length - extension.length), extension, 'file');
}

/** Gives the folder of local copies of library files: made with the first copy, the same for the whole run. */
export function createOpenedFilesFolder(temporary: () => string): () => Promise<string> {
  let made: Promise<string> | null = null;
  const make = async () => {
    try {
      return await mkdtemp(join(temporary(), 'orvanta-files-'));
    } catch (error) {
      made = null;
      throw error;
    }
  };
  return () => (made ??= make());
}
