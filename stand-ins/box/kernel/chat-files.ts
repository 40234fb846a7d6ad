/*
 * Answers the questions that a running Python cell puts to the server about the files of its chat.
 * answerCells binds the database, the blobs and one owner, and returns a function that checks a
 * question, finds the file it names and reads it either as tables or as a mapped document. Tables
 * come from the stored bytes, while documents, outlines, parts and searches come from the document
 * images. Failures are thrown as sentences that a cell's author can act on.
 */
import { z } from 'zod';
import type { FileImageAnswer } from '../../../src/contract/files.ts';
import type { BoxParts } from '../box-parts.ts';
import { inSteps } from '../dashboards/in-steps.ts';
import { BadAddress } from '../document-map/addresses.ts';
import type { DocumentImages } from '../document-map/document-images.ts';
import type { Place } from '../document-map/document-map.ts';
import { tablesOf } from '../documents/document-tables.ts';
import type { DocumentTable } from '../documents/read-workbook.ts';
import { createStoredFiles, type StoredFile } from '../files/stored-files.ts';
import type { KernelOwner } from './cell-journal.ts';
import type { AnswerCell } from './chat-python.ts';
import { distinctNames, typedTable } from './typed-table.ts';

const file = z.string();
const budget = z.int().min(1).exactOptional();
/**
 * The question comes from the cell's process, so its shape is checked here before anything is
 * looked up.
 */
const questionSchema = z.discriminatedUnion('about', [
  z.object({ about: z.literal('files') }),
  z.object({ about: z.literal('table'), file, sheet: z.string().nullable() }),
  z.object({ about: z.literal('documents') }),
  z.object({ about: z.literal('document'), file }),
  z.object({ about: z.literal('outline'), file }),
  z.object({ about: z.literal('part'), file, address: z.string().exactOptional(), budget }),
  z.object({
    about: z.literal('words'),
    file: file.exactOptional(),
    query: z.string().min(1),
    exact: z.boolean(),
    offset: z.int().min(0).exactOptional(),
    budget,
  }),
]);

/**
 * Files with these endings are left out where documents are listed.
 */
const TABLE_FILE = /\.(csv|xlsx)$/i;

/** What `orvanta` asks of the server: a cell sees its own chat's files and no others. What is thrown, the cell hears. */
export function answerCells(
  parts: Pick<BoxParts, 'database' | 'blobs'>,
  images: DocumentImages,
  { personId, threadId }: KernelOwner,
): AnswerCell {
  const stored = createStoredFiles(parts);
  // Read anew for each question, so a file linked to the chat or taken from it between two cells
  // counts at once.
  const all = () => stored.all(personId, 'files', threadId);

  // An id wins over a name. Names are compared without case or outer spaces and in one Unicode
  // form, so " Продажи.CSV " finds "Продажи.csv". Of several files with the same name, the first
  // in the list is taken.
  const find = (asked: string): StoredFile => {
    const files = all();
    const name = asked.trim().normalize().toLowerCase();
    const found =
      files.find(({ id }) => id === asked) ?? files.find((each) => each.name.normalize().toLowerCase() === name);
    if (found) return found;
    const names = files.map((each) => `"${each.name}"`).join(', ');
    throw new Error(`No file of this chat is named "${asked}". ${names ? `It has ${names}.` : 'It has none.'}`);
  };

  // Tells three outcomes apart: null is a damaged file, `refused` carries a reason, and a list is
  // a success, even an empty one.
  const readTables = async ({ name, sha256 }: StoredFile): Promise<readonly DocumentTable[]> => {
    const tables = await tablesOf(name, parts.blobs.get(sha256));
    if (tables === null) throw new Error(`"${name}" is damaged.`);
    if ('refused' in tables) throw new Error(`"${name}" can't be read: ${tables.refused}.`);
    return tables;
  };

  /** A file that can't be read has a row, too, and hides no other. */
  const listTables = async (each: StoredFile) => {
    const listed = (table: { sheet: string | null; rows: number | null; columns: string | null }) => ({
      ...{ file_id: each.id, name: each.name, ...table },
      // No table of this server is assembled from several files.
      ...{ table: null, table_dataset: null },
    });
    // A failure becomes one row of nulls, so a damaged file stays visible. A file that was read
    // but holds no tables gives an empty list and thus no row.
    const tables = await readTables(each).catch(() => null);
    if (!tables) return [listed({ sheet: null, rows: null, columns: null })];
    return tables.map(({ sheet, rows, columns }) =>
      listed({ sheet, rows: rows.length, columns: distinctNames(columns).join(', ') }),
    );
  };

  const readTable = async (asked: StoredFile, sheet: string | null) => {
    const tables = await readTables(asked);
    // This must come before the reduce below, which throws its own error on an empty list.
    if (tables.length === 0) throw new Error(`"${asked.name}" is no table: orvanta.document() reads it.`);
    // Without a sheet named, the table with the most rows is taken, and the first of equals: of 3,
    // 7 and 7 rows, the second table.
    const longest = tables.reduce((most, table) => (table.rows.length > most.rows.length ? table : most));
    const table = sheet === null ? longest : tables.find((each) => each.sheet === sheet);
    if (table) {
      const columns = await inSteps(typedTable(table));
      // A table without a sheet name leaves just the version's id here, with no slash behind it.
      return { columns, rows: table.rows.length, source: [asked.version_id, table.sheet].filter(Boolean).join('/') };
    }
    // Naming the sheets that exist lets the cell's author correct the call.
    const names = tables.map((each) => (each.sheet === null ? 'one table without a name' : `"${each.sheet}"`));
    throw new Error(`"${asked.name}" has no sheet "${sheet}". It has ${names.join(', ')}.`);
  };

  const readDocument = async (asked: StoredFile) => {
    const read = await images.map(asked);
    if (read.state !== 'mapped') throw new Error(`"${asked.name}" can't be read: ${stateOf(read)}.`);
    return { file_id: asked.id, name: asked.name, blocks: read.map.places.map(blockForCells) };
  };

  // Goes by the ending of the name alone, without opening the file.
  const documents = () => all().filter(({ name }) => !TABLE_FILE.test(name));

  return async (given) => {
    const question = questionSchema.parse(given);
    switch (question.about) {
      case 'files':
        // Each file gives a list of rows, one for each table, and flat joins them in the order of
        // the files.
        return (await Promise.all(all().map(listTables))).flat();
      case 'table':
        return readTable(find(question.file), question.sheet);
      case 'documents': {
        // Kinds of file that can't be mapped are left out, while those that failed or aren't ready
        // stay in the list with their state.
        const read = await Promise.all(documents().map(async (each) => ({ each, image: await images.map(each) })));
        return read.flatMap(({ each, image }) =>
          image.state === 'unsupported'
            ? []
            : [{ file_id: each.id, name: each.name, state: stateOf(image), bytes: each.size_bytes }],
        );
      }
      case 'document':
        return readDocument(find(question.file));
      case 'outline':
        return textOf(await images.outline(find(question.file), {}));
      case 'part': {
        // What remains without `about` and `file` is the query itself, holding just the keys that
        // the cell sent.
        const { about: _, file: asked, ...query } = question;
        return textOf(await images.read(find(asked), query));
      }
      case 'words': {
        const { about: _, file: asked, ...query } = question;
        // Without a file the search goes through the whole chat, tables included, since it takes
        // all() and not documents().
        return textOf(await (asked === undefined ? images.findInAll(all(), query) : images.find(find(asked), query)));
      }
    }
  };
}

/**
 * Joins state and reason with a colon, or gives the state alone where there is no reason.
 */
const stateOf = (image: { readonly state: string; readonly reason?: string }) =>
  image.state === 'mapped' ? 'ready' : [image.state, image.reason].filter(Boolean).join(': ');

/**
 * A bad address arrives as a returned value, not as a throw; here it becomes an error, so that the
 * cell hears it as one.
 */
function textOf(answer: FileImageAnswer | BadAddress): string {
  if (answer instanceof BadAddress) throw new Error(answer.message);
  if (answer.state !== 'ready') throw new Error(`The document can't be read: ${stateOf(answer)}.`);
  return answer.text;
}

/**
 * A table's text is its caption, or empty without one; its contents go in columns and rows.
 */
const blockForCells = ({ address, block }: Place) =>
  block.kind === 'table'
    ? { address, kind: block.kind, text: block.caption ?? '', columns: block.columns, rows: block.rows }
    : { address, kind: block.kind, text: block.text };
