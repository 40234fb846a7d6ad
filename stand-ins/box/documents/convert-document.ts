import type { DocumentConversion, DocumentFailureCode } from '../../../src/contract/documents.ts';
import { countTokens } from '../model/count-tokens.ts';
import { readCsv } from './read-csv.ts';
import { readText } from './read-text.ts';
import { tablePassport } from './table-passport.ts';

type Conversion = (text: string, title: string) => string | null;

const asItStands: Conversion = (text) => text;
const asTable: Conversion = (text, title) => {
  const table = readCsv(text);
  return table && tablePassport(title, table);
};

const CONVERSIONS: Readonly<Record<string, Conversion>> = {
  '.txt': asItStands,
  '.md': asItStands,
  '.markdown': asItStands,
  '.csv': asTable,
};

/** The media types of the files that `convertDocument` takes. */
export const CONVERTED_MIMES = ['text/plain', 'text/markdown', 'text/csv'];

export function convertDocument(
  { title, extension }: { readonly title: string; readonly extension: string | null },
  bytes: Uint8Array,
): DocumentConversion | DocumentFailureCode {
  const convert = CONVERSIONS[extension ?? ''];
  if (!convert) return 'unsupported_type';
  const text = readText(bytes);
  if (text === null) return 'convert_failed';
  if (text.trim() === '') return 'empty_file';
  const markdown = convert(text, title);
  if (markdown === null) return 'convert_failed';
  return { markdown, truncated: false, sourceChars: markdown.length, tokensEstimate: countTokens(markdown) };
}
