/*
 * Turns a file's name and bytes into a list of headings, texts and tables. The extension picks the
 * reader; unknown types and files without bytes are refused before anything is read, and a refusal
 * or null from a reader is handed on. Text formats share a wrapper that decodes the bytes,
 * Markdown is rendered to HTML and then read as a web page, and CSV files take the same way as
 * workbooks.
 */
import MarkdownIt from 'markdown-it';
import { documentExtensionOf } from '../../../src/contract/documents.ts';
import { type Block, type DocumentBlocks, type ReadBlocks, tableBlock, textBlock } from './document-blocks.ts';
import { tablesOf } from './document-tables.ts';
import { htmlBlocks } from './html-blocks.ts';
import { readDocx } from './read-docx.ts';
import { readPdf } from './read-pdf.ts';
import { readPresentation } from './read-presentation.ts';
import { readText } from './read-text.ts';
import type { DocumentTable } from './read-workbook.ts';
import type { TotalRows } from './total-rows.ts';

/**
 * Makes a reader of bytes from a reader of text. Running out of stack is a RangeError in
 * JavaScript, so too deep a nesting gives null, while other errors go on to the caller.
 */
const ofText =
  (read: (text: string) => readonly Block[]): ReadBlocks =>
  (bytes) => {
    const text = readText(bytes);
    try {
      return text === null ? null : read(text);
    } catch (error) {
      // No page that anybody reads is nested thousands of times.
      if (error instanceof RangeError) return null;
      throw error;
    }
  };

/** A log has no paragraphs. */
const MOST_LINES = 20;

/** Lines that stand together are a paragraph. */
function plainBlocks(text: string): Block[] {
  const blocks: Block[] = [];
  let lines: string[] = [];
  // The empty line added at the end closes the last paragraph. 45 lines without a gap give blocks
  // of 20, 20 and 5.
  for (const line of [...text.split('\n'), '']) {
    if (line.trim() !== '') lines.push(line);
    if (line.trim() !== '' && lines.length < MOST_LINES) continue;
    blocks.push(...textBlock([{ text: lines.join('\n') }]));
    lines = [];
  }
  return blocks;
}

const markdownBlocks = (text: string) => htmlBlocks(new MarkdownIt().render(text));

const readTables: ReadBlocks = async (bytes, name) => {
  const tables = await tablesOf(name, bytes);
  return tables && 'refused' in tables ? tables : (tables?.flatMap(blocksOfTable) ?? null);
};

const blocksOfTable = ({ sheet, notes, columns, allRows }: DocumentTable & TotalRows): Block[] => [
  ...(sheet === null ? [] : [{ kind: 'heading', level: 1, text: sheet } as const]),
  ...notes.flatMap((note) => textBlock([{ text: note }])),
  ...tableBlock(sheet, [columns, ...allRows]),
];

const READERS: Readonly<Record<string, ReadBlocks>> = {
  '.txt': ofText(plainBlocks),
  '.md': ofText(markdownBlocks),
  '.markdown': ofText(markdownBlocks),
  '.html': ofText(htmlBlocks),
  '.htm': ofText(htmlBlocks),
  '.csv': readTables,
  '.xlsx': readTables,
  '.docx': readDocx,
  '.pptx': readPresentation,
  '.pdf': readPdf,
};

/** What a file says, piece by piece. */
export async function blocksOf(name: string, bytes: Uint8Array): Promise<DocumentBlocks> {
  const read = READERS[documentExtensionOf(name) ?? ''];
  if (!read) return { refused: 'unsupported_type' };
  if (bytes.length === 0) return { refused: 'empty_file' };
  const blocks = await read(bytes, name);
  // A reader that finds nothing returns an empty list, which is told like a file without bytes.
  return Array.isArray(blocks) && blocks.length === 0 ? { refused: 'empty_file' } : blocks;
}
