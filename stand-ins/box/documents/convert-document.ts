import type { DocumentConversion, DocumentFailureCode } from '../../../src/contract/documents.ts';
import { countTokens } from '../language-model/count-tokens.ts';
import { type CsvTable, readCsv } from './read-csv.ts';
import { readDocx } from './read-docx.ts';
import { readPdf } from './read-pdf.ts';

/** Null when the bytes are no such file. */
type Converted = string | null | { readonly refused: DocumentFailureCode };
type Conversion = (bytes: Uint8Array, title: string) => Converted | Promise<Converted>;

const asItStands: Conversion = (bytes) => readText(bytes);
const asTable: Conversion = (bytes, title) => {
  const text = readText(bytes);
  if (text === null || text.trim() === '') return text;
  const table = readCsv(text);
  return table && tablePassport(title, table);
};

const CONVERSIONS: Readonly<Record<string, Conversion>> = {
  '.txt': asItStands,
  '.md': asItStands,
  '.markdown': asItStands,
  '.csv': asTable,
  '.docx': readDocx,
  '.pdf': readPdf,
};

/** The media types of the files that `convertDocument` takes. */
export const CONVERTED_MIMES = [
  'text/plain',
  'text/markdown',
  'text/csv',
  'application/pdf',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
];

export async function convertDocument(
  { title, extension }: { readonly title: string; readonly extension: string | null },
  bytes: Uint8Array,
): Promise<DocumentConversion | DocumentFailureCode> {
  const convert = CONVERSIONS[extension ?? ''];
  if (!convert) return 'unsupported_type';
  const markdown = await convert(bytes, title);
  if (markdown === null) return 'convert_failed';
  if (typeof markdown === 'object') return markdown.refused;
  if (markdown.trim() === '') return 'empty_file';
  return { markdown, truncated: false, sourceChars: markdown.length, tokensEstimate: countTokens(markdown) };
}

/** The text of a file's bytes; null when they are none. */
export function readText(bytes: Uint8Array): string | null {
  const text = decoded(bytes);
  return text.includes('\0') ? null : text;
}

function decoded(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // Russian spreadsheets still write tables this way.
    return new TextDecoder('windows-1251').decode(bytes);
  }
}

const ROWS_SHOWN = 10;
/** Of a longer table only the beginning is described. */
const ROWS_READ = 100_000;

/** What a model is told of a table in place of its rows. */
export function tablePassport(title: string, { columns, rows }: CsvTable): string {
  const shown = rows.slice(0, ROWS_SHOWN);
  const isCut = rows.length > ROWS_READ;
  const lines = [columns, columns.map(() => '---'), ...shown].map((cells) => `| ${cells.map(inCell).join(' | ')} |`);
  return [
    '# Datasets',
    `## ${title}`,
    `Columns: ${columns.join(', ')}\nRows: ${isCut ? ROWS_READ : rows.length}`,
    isCut && 'Внимание: файл прочитан не до конца.',
    rows.length > ROWS_SHOWN && `The first ${ROWS_SHOWN} rows:`,
    lines.join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

const inCell = (text: string) => text.replaceAll('|', '\\|').replace(/\s+/g, ' ');
