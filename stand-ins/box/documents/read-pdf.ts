import { getDocumentProxy } from 'unpdf';
import { DOCUMENT_READ_TIMEOUT_MS } from '../../../src/contract/file-limits.ts';
import type { Block, ReadBlocks } from './document-blocks.ts';
import { type PdfItem, type PdfLine, readLines, seenBlocks } from './pdf-lines.ts';
import { taggedBlocks } from './pdf-tags.ts';
import { splitCells } from './split-cells.ts';

/** The rest of a text, such as the headers of its pages, comes last: of more, nobody would see where it belongs. */
const MOST_UNNAMED = 0.4;

/** The text of a PDF with its headings and tables: as it names them, or else as they look. */
export const readPdf: ReadBlocks = async (bytes) => {
  const deadline = Date.now() + DOCUMENT_READ_TIMEOUT_MS;
  try {
    // The reader takes the bytes for good.
    const pdf = await getDocumentProxy(Uint8Array.from(bytes), { verbosity: 0 });
    try {
      const lines: PdfLine[][] = [];
      const unnamed: PdfLine[][] = [];
      const named: Block[][] = [];
      for (let number = 1; number <= pdf.numPages; number += 1) {
        if (Date.now() > deadline) return { refused: 'timeout' };
        const page = await pdf.getPage(number);
        const { items } = await page.getTextContent({ includeMarkedContent: true });
        const tagged = taggedBlocks(await page.getStructTree(), items);
        lines.push(linesOf(items));
        unnamed.push(linesOf(tagged.unnamed));
        named.push(tagged.blocks);
        page.cleanup();
      }
      if (lettersIn(lines) === 0) return { refused: 'no_text_layer' };
      if (lettersIn(unnamed) > lettersIn(lines) * MOST_UNNAMED) return withWholeTables(seenBlocks(lines));
      return [...withWholeTables(named), ...seenBlocks(unnamed).flat()];
    } finally {
      await pdf.loadingTask.destroy();
    }
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException';
    return isLocked ? { refused: 'password_protected' } : null;
  }
};

const linesOf = (items: readonly PdfItem[]) => splitCells(readLines(items));

const lettersIn = (pages: readonly (readonly PdfLine[])[]) =>
  pages.flat().reduce((sum, { text }) => sum + text.length, 0);

/** Puts a table together that goes on at the next page, where its header may be repeated. */
function withWholeTables(pages: readonly (readonly Block[])[]): Block[] {
  const blocks: Block[] = [];
  for (const [first, ...others] of pages) {
    const last = blocks.at(-1);
    const goesOn = first?.kind === 'table' && last?.kind === 'table' && first.rows[0]?.length === last.rows[0]?.length;
    if (goesOn) {
      const repeats = JSON.stringify(first.rows[0]) === JSON.stringify(last.rows[0]);
      blocks.splice(-1, 1, { ...last, rows: [...last.rows, ...first.rows.slice(repeats ? 1 : 0)] });
    } else if (first) blocks.push(first);
    for (const block of others) blocks.push(block);
  }
  return blocks;
}
