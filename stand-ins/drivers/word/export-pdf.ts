/*
 * Lays a Word document out as HTML, has a browser print it to PDF bytes, and writes these to a
 * draft in the document's own folder. The draft then gets the first free name, and the caller gets
 * that path with a way to delete the file again. A failed drawing ends as editor_failed, a failed
 * write or a lack of names as export_unavailable.
 */
import { constants } from 'node:fs';
import { copyFile, link, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { messageOf } from '../../../src/shared/message-of.ts';
import { drawPage } from '../files/drawing-browser.ts';
import { newDraft } from '../files/held-file.ts';
import { OperationFailure } from '../operation-failure.ts';
import { pageLayout } from './page-layout.ts';
import type { WordPackage } from './word-package.ts';

const MAX_NAMES = 1000;

interface ExportedPdf {
  readonly path: string;
  /** Takes it back. */
  remove(): Promise<void>;
}

/** Puts a PDF of the document beside its file, under a name that no file has yet. */
export async function exportPdf(documentPath: string, document: WordPackage): Promise<ExportedPdf> {
  const { html, ...paper } = await pageLayout(document);
  let pdf: Buffer;
  try {
    pdf = await drawPage(html, (page) => page.pdf({ ...paper, printBackground: true }));
  } catch (cause) {
    throw new OperationFailure('editor_failed', `The PDF could not be drawn: ${messageOf(cause)}`, { cause });
  }
  const folder = dirname(documentPath);
  const draft = newDraft(folder);
  const stem = basename(documentPath, extname(documentPath));
  try {
    await writeFile(draft, pdf, { flag: 'wx', flush: true });
    for (let count = 1; count <= MAX_NAMES; count += 1) {
      // For Report.docx the names tried are Report.pdf, Report (2).pdf and so on up to Report
      // (1000).pdf.
      const path = join(folder, `${stem}${count > 1 ? ` (${count})` : ''}.pdf`);
      if (await placeNew(draft, path)) return { path, remove: () => rm(path, { force: true }) };
    }
  } catch (cause) {
    throw new OperationFailure('export_unavailable', `The folder takes no PDF: ${messageOf(cause)}`, { cause });
  } finally {
    // Runs on success too: the PDF keeps its own name when the draft's goes. A failed removal is
    // swallowed, so it can't turn a finished export into an error.
    await rm(draft, { force: true }).catch(() => {});
  }
  throw new OperationFailure('export_unavailable', 'All names for the PDF are taken.');
}

/** False when a file has the name already: it is never replaced. */
async function placeNew(draft: string, path: string): Promise<boolean> {
  try {
    // Whole from the first moment on; some disks have no links.
    await link(draft, path).catch((error: unknown) => {
      // A taken name must not reach the copy. Other errors do, and COPYFILE_EXCL refuses to
      // overwrite just as link does.
      if (isTaken(error)) throw error;
      return copyFile(draft, path, constants.COPYFILE_EXCL);
    });
    return true;
  } catch (error) {
    if (isTaken(error)) return false;
    throw error;
  }
}

const isTaken = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'EEXIST';
