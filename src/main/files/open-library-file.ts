/*
 * Fetches a library file, lays it down as a local copy and passes the copy's path to the opener.
 * `openLibraryFile` checks the id before fetching and the cleaned name before writing. If fetching
 * or writing fails, it looks for a copy with the person's own changes and hands that over; without
 * one, the refusal that led there is the answer.
 */
import { extname } from 'node:path';
import { fileIdSchema } from '../../contract/files.ts';
import type { Opener } from '../../platform/services/opener.ts';
import type { OpenedFile } from '../../shared/opened-file.ts';
import { type Refusal, refusal, success } from '../../shared/result.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import { DISK_FULL, fileTrouble } from '../data-folder/file-trouble.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import type { BoxFiles } from '../server/library/box-files.ts';
import type { LibraryCopies } from './library-copies.ts';

interface OpenLibraryFileDeps {
  readonly content: BoxFiles['content'];
  readonly copies: Pick<LibraryCopies, 'place' | 'changedCopy'>;
  readonly opener: Pick<Opener, 'openFile' | 'showInFolder'>;
  readonly logger: Pick<Logger, 'warn'>;
}

/** Brings a library file to this computer and hands it to its program or to the file manager. Answers where it lies. */
export async function openLibraryFile(
  { content, copies, opener, logger }: OpenLibraryFileDeps,
  fileId: string,
  how: 'open' | 'reveal',
): Promise<OpenedFile> {
  // The id becomes the name of a folder in the copies, so nothing like `../fil` may get past this
  // line.
  if (!fileIdSchema.safeParse(fileId).success) return refusal('not_found');
  const isRefused = (name: string) => how === 'open' && RUNNABLE.has(extname(name).toLowerCase());
  // Null means that it went well, so callers can put their success behind `??`.
  const handOver = async (path: string): Promise<Refusal | null> => {
    try {
      await (how === 'open' ? opener.openFile(path) : opener.showInFolder(path));
      return null;
    } catch (error) {
      logger.warn('A library file could not be handed to the system', faultKind(error));
      return refusal('no_app');
    }
  };

  /** Whoever has worked in a copy goes on in it without the server's version. */
  const withoutServer = async (why: Refusal): Promise<OpenedFile> => {
    // A fault in this search counts as no copy: the person should learn the first reason, not this
    // one.
    const own = await copies.changedCopy(fileId).catch(() => null);
    // The check is needed here too, because `reveal` may have placed a runnable file earlier.
    if (own === null || isRefused(own)) return why;
    return (await handOver(own)) ?? { ...success(own), changed: 'alone' };
  };

  const fetched = await content(fileId);
  if (!fetched.ok) return withoutServer(fetched);
  const name = openedFileName(fetched.value.name);
  // Takes the cleaned name, since cleaning can bring an extension to the end: `report.exe . `
  // becomes `report.exe`.
  if (isRefused(name)) return refusal('runnable');

  let copy: Awaited<ReturnType<LibraryCopies['place']>>;
  try {
    copy = await copies.place(fileId, name, fetched.value.bytes);
  } catch (error) {
    logger.warn('A library file could not be written to this computer', faultKind(error));
    return withoutServer(refusal(fileTrouble(error) === DISK_FULL ? 'disk_full' : 'not_written'));
  }
  // With `beside`, the path is that of the person's changed copy; the server's version lies next
  // to it.
  return (await handOver(copy.path)) ?? { ...success(copy.path), ...(copy.changed && { changed: 'beside' }) };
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
/**
 * Takes the last part only, so `a.tar.gz` gives `.gz`. An ending of more than 16 characters, or
 * one with a blank in it, counts as part of the name.
 */
const EXTENSION = /\.[^.\s]{1,16}$/;

/** The name under which a library file lies on this computer. */
export function openedFileName(name: string): string {
  const clean = name.replace(NOT_IN_NAMES, '_').replace(DOTS_AND_BLANKS_AROUND, '');
  const extension = EXTENSION.exec(clean)?.[0] ?? '';
  return safeFileName(clean.slice(0, clean.length - extension.length), extension, 'file');
}
