/*
 * Converts an uploaded file to Markdown, by a way chosen from the extension of its name. Text
 * files are read as they are, documents become blocks that are written out one by one, and CSV
 * files and workbooks become a "passport", which describes each table and shows only its first
 * rows. Each way gives a text, null or a refusal, and `convertDocument` turns these into a result
 * or a failure code.
 */
import {
  type DocumentConversion,
  type DocumentFailureCode,
  documentExtensionOf,
} from '../../../src/contract/documents.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import { countTokens } from '../language-model/count-tokens.ts';
import { type Block, type Refused, rowLine } from './document-blocks.ts';
import { tablesOf } from './document-tables.ts';
import type { CsvTable } from './read-csv.ts';
import { blocksOf } from './read-document.ts';
import { readText } from './read-text.ts';
import type { TotalRows } from './total-rows.ts';

/** Null when the bytes are no such file. */
type Converted = string | null | Refused;
type Conversion = (name: string, bytes: Uint8Array) => Converted | Promise<Converted>;

const asItStands: Conversion = (_, bytes) => readText(bytes);
/**
 * A file without tables gives an empty text, which ends as "empty_file"; null and refusals are
 * passed on untouched.
 */
const asPassport: Conversion = async (name, bytes) => {
  const tables = await tablesOf(name, bytes);
  if (!tables || 'refused' in tables) return tables;
  const titled = tables.map((table) => ({
    title: table.sheet === null ? name : `${name}, «${table.sheet}»`,
    ...table,
  }));
  return titled.length > 0 ? tablePassport(titled) : '';
};
const asMarkdown: Conversion = async (name, bytes) => {
  const blocks = await blocksOf(name, bytes);
  // Null must stay null, since it means a failed conversion, while an empty list of blocks becomes
  // an empty text.
  return blocks && 'refused' in blocks ? blocks : (blocks?.map(markdownOf).join('\n\n') ?? null);
};

const OFFICE_MIME = 'application/vnd.openxmlformats-officedocument';
const CONVERSIONS: Readonly<Record<string, { readonly mime: string; readonly convert: Conversion }>> = {
  '.txt': { mime: 'text/plain', convert: asItStands },
  '.md': { mime: 'text/markdown', convert: asItStands },
  '.markdown': { mime: 'text/markdown', convert: asItStands },
  '.html': { mime: 'text/html', convert: asMarkdown },
  '.htm': { mime: 'text/html', convert: asMarkdown },
  '.csv': { mime: 'text/csv', convert: asPassport },
  '.xlsx': { mime: `${OFFICE_MIME}.spreadsheetml.sheet`, convert: asPassport },
  '.docx': { mime: `${OFFICE_MIME}.wordprocessingml.document`, convert: asMarkdown },
  '.pptx': { mime: `${OFFICE_MIME}.presentationml.presentation`, convert: asMarkdown },
  '.pdf': { mime: 'application/pdf', convert: asMarkdown },
};

/** The media types of the files that `convertDocument` takes. */
export const CONVERTED_MIMES = [...new Set(Object.values(CONVERSIONS).map(({ mime }) => mime))];

/** The name tells what the file is, and its table is called by it. */
export async function convertDocument(
  name: string,
  bytes: Uint8Array,
): Promise<DocumentConversion | DocumentFailureCode> {
  // A name without a known extension finds no entry and is refused before its bytes are read.
  const conversion = CONVERSIONS[documentExtensionOf(name) ?? ''];
  if (!conversion) return 'unsupported_type';
  const markdown = await conversion.convert(name, bytes);
  // Has to come before the test for an object, because typeof null is "object", too.
  if (markdown === null) return 'convert_failed';
  if (typeof markdown === 'object') return markdown.refused;
  if (markdown.trim() === '') return 'empty_file';
  return { markdown, truncated: false, sourceChars: markdown.length, tokensEstimate: countTokens(markdown) };
}

function markdownOf(block: Block): string {
  if (block.kind === 'text') return block.markdown;
  if (block.kind === 'heading') return `${'#'.repeat(block.level)} ${block.text}`;
  // The first row of a table block is its header, so it is taken off before the separator goes in.
  const [columns = [], ...rows] = block.rows;
  // The empty line keeps the caption a paragraph of its own above the table.
  return [...(block.caption ? [block.caption, ''] : []), tableLines({ columns, rows })].join('\n');
}

/**
 * Markdown needs the row of dashes after the header to see a table at all.
 */
const tableLines = ({ columns, rows }: CsvTable) =>
  [columns, columns.map(() => '---'), ...rows].map(rowLine).join('\n');

/**
 * Holds for the rows and for the totals of each table.
 */
const ROWS_SHOWN = 10;
const MAX_NOTES = 1000;
/** Of a longer table only the beginning is described. */
const ROWS_READ = 100_000;

/**
 * The totals come apart from the rows, so that a reader doesn't add them up with the rest.
 */
interface TitledTable extends CsvTable, Omit<TotalRows, 'allRows'> {
  readonly title: string;
  readonly notes?: readonly string[];
  readonly hidden?: number;
}

/** What a model is told of tables in place of their rows. */
export const tablePassport = (tables: readonly TitledTable[]) =>
  ['# Datasets', ...tables.map(describeTable)].join('\n\n');

function describeTable({ title, notes = [], columns, rows, totals, hidden = 0 }: TitledTable): string {
  // For 250,000 rows the passport gives the number as 100000 and adds a warning, in Russian, that
  // the file was not read to its end.
  const isCut = rows.length > ROWS_READ;
  // Parts that don't apply are false and are filtered out. A table of 10 rows or fewer is shown
  // whole, without the line about the first rows; one without rows still shows its header.
  return [
    `## ${title}`,
    // It may tell the unit of all numbers.
    notes.length > 0 && `Above the table: ${cutText(notes.join(' / '), MAX_NOTES)}`,
    `Columns: ${columns.join(', ')}\nRows: ${isCut ? ROWS_READ : rows.length}`,
    isCut && 'Внимание: файл прочитан не до конца.',
    hidden > 0 && `Rows that are hidden in the workbook, by a filter or by hand, are among them: ${hidden}.`,
    rows.length > ROWS_SHOWN && `The first ${ROWS_SHOWN} rows:`,
    tableLines({ columns, rows: rows.slice(0, ROWS_SHOWN) }),
    totals.length > 0 &&
      `Totals stand in the file, too. They are not among its rows:\n\n${tableLines({ columns, rows: totals.slice(0, ROWS_SHOWN) })}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
