/*
 * Describes to the model the tools for the person's files and for putting a picture on a slide,
 * and ties each to the call that does the work. The tools are built once from shared argument
 * schemas and sentences, and every execution goes through one small adapter that gathers the host,
 * the address, the arguments and the engine's context. The five tools that read a document share a
 * single call and differ there by the tool name they pass. No state is kept between calls.
 */
import {
  FILES_ATTACH,
  FILES_FIND,
  FILES_OUTLINE,
  FILES_READ,
  FILES_SEARCH,
  FILES_SUMMARY,
  FILES_TABLES,
  FILES_UPLOAD_LOCAL,
  PRESENTATION_ADD_PICTURE,
} from '../../contract/tool-names.ts';
import type { ToolHost } from '../calls/ask-application.ts';
import {
  addPresentationPicture,
  attachFromLibrary,
  type LibraryCall,
  readDocumentImage,
  searchLibrary,
  uploadLocalFile,
} from '../calls/library-calls.ts';
import type { SchemaBuilder, ToolDefinition, ToolResult } from '../engine-interface.ts';

/**
 * The tail of a sentence: it starts in lower case and has no full stop, so that each description
 * can go on in its own way. The outline follows it with a colon and a list, the reading tool with
 * a full stop. A text that uses it has to lead up to "by".
 */
const BY_FILE_ID =
  "by the document's fileId («fil_…», found in the files attribute of the document's wrapper in the prompt, or in the answer of files_attach and files_upload_local)";
/**
 * Shared by the five document tools, which may be given a file the chat doesn't have yet. It
 * prepares the model for a question to the person in the middle of what looks like plain reading.
 */
const LINKED_FIRST =
  "A file that is not in this chat yet is linked to it first; depending on the chat's mode, the person may be asked.";

/**
 * Joins with single spaces, so every argument has to be a finished sentence with its own full
 * stop. An argument that ends without one would run into the next.
 */
const description = (...sentences: string[]) => sentences.join(' ');

/**
 * The address comes as a plain string, although libraryUrl in the settings may be null, so the
 * caller decides whether these tools exist at all. Everything declared before the returned object
 * is used while that object is being built, so it has to stay above it.
 */
export function libraryTools(z: SchemaBuilder, host: ToolHost, url: string): Record<string, ToolDefinition> {
  // The required form, for tools that work on exactly one document. The search within documents
  // declares its own optional one, since leaving it out there means every document of the chat.
  const fileId = z.string().describe("The document's fileId (fil_…).");
  // Uses wholeNumber, which is declared below. That works because the function is first called in
  // the returned object, when the constant already has its value; a call between the two lines
  // would throw. The number given is only wording: budget(8000) tells the model "about 8000 if not
  // given", and no default is put into the arguments, so a missing budget stays missing in what is
  // passed on.
  const budget = (tokens: number) =>
    wholeNumber.describe(`Optional size of the answer in tokens, about ${tokens} if not given, 30000 at most.`);
  // One base for budgets and offsets alike. In zod, describe returns a new schema and leaves this
  // one as it was, so each argument can have its own text without changing the others. Fractions
  // such as 2.5 fail the schema.
  const wholeNumber = z.number().int().optional();
  // Leaving the argument out and giving an empty string both pass this schema. Some descriptions
  // below give "Empty" a meaning, so an empty string has to be expected in the arguments.
  const optionalText = z.string().optional();

  // Turns a library call into the execute function that the engine expects. The outer function
  // runs while the tools are built, the inner one at each execution, which packs its own args and
  // context into a new object, so parallel calls don't mix. The promise is returned as it is: a
  // failure of the call reaches the engine as the failure of the tool.
  const run =
    (call: (library: LibraryCall) => Promise<ToolResult>): ToolDefinition['execute'] =>
    (args, context) =>
      call({ host, url, args, context });
  // Fixes the tool name for a call shared by several tools. The name given has to be the same
  // constant as the key that the tool is listed under: with FILES_READ passed under FILES_FIND, a
  // search would be carried out as a read, and no type would object, since both are strings.
  const readDocument = (tool: string) => run((call) => readDocumentImage(tool, call));

  // The keys are the names the model calls, and the descriptions send it from one tool to another,
  // so a change to one tool often touches the text of others. Long answers are read on in
  // different ways: the outline by a section address in after, tables by offset, and a search by
  // offset together with the snapshot of the answer before. For example, after 20 matches the
  // model passes offset 20 and that snapshot, and if the documents have changed, it is told to
  // start again from 0.
  return {
    [FILES_SEARCH]: {
      description: description(
        "Searches the person's library «Файлы» (the files that they uploaded or attached to earlier chats) by file name and by the column names of prepared tables.",
        'Use it when the person refers to data given before and the file is not attached to this chat.',
        'The answer lists fileId, name, size, date added and matched columns; read a file into this chat with files_attach.',
      ),
      args: {
        query: optionalText.describe(
          'A part of the file name or of a column name to look for, such as «продажи», «Q3» or «ИНН». Empty lists the most recent files.',
        ),
      },
      execute: run(searchLibrary),
    },
    [FILES_ATTACH]: {
      description: description(
        'Reads one file from «Файлы» into this chat by the fileId that files_search gave; the file is linked to the chat.',
        'A short document comes back whole; a long one as a card with its contents and skeleton, to be read on with files_outline, files_read and files_find; a table as its passport and first rows.',
        'A file uploaded long ago may need preparing, and the call waits for it.',
        "Depending on the chat's mode the person may be asked first; if they decline, ask which file they mean.",
      ),
      args: { fileId: z.string().describe('The fileId of one file from a files_search answer (fil_…).') },
      execute: run(attachFromLibrary),
    },
    [FILES_OUTLINE]: {
      description: description(
        `Shows the map of a document attached to this chat or from the library ${BY_FILE_ID}: its sections with their addresses and sizes in tokens.`,
        'Use it before reading a long document: it tells where things are without loading the text.',
        'The answer ends with the share of the map shown and how to get the rest: under opens one branch, after continues a map too long for one answer.',
        LINKED_FIRST,
      ),
      args: {
        fileId,
        under: optionalText.describe('Optional section address such as s3 or s3.2: only this branch of the map.'),
        after: optionalText.describe('Optional section address from a previous answer: the part of the map after it.'),
        budget: budget(3000),
      },
      execute: readDocument(FILES_OUTLINE),
    },
    [FILES_READ]: {
      description: description(
        `Reads a part of a document by its address, or the whole document in portions, ${BY_FILE_ID}.`,
        'An address is a section with its subsections (s3.2), a block (s3.2/p5), rows of a table (s3.2/t6:r10-30) or a range (s3.2/p5..s3.4); without one, reading starts at the beginning.',
        'Every answer ends with how much is shown and, when something is left, the exact address to read on with. A read may need several calls: make them, or say what you have not read, rather than guess.',
        LINKED_FIRST,
      ),
      args: {
        fileId,
        address: optionalText.describe(
          'Optional address of what to read: a section (s3.2), a block (s3.2/p5), table rows (s3.2/t6:r10-30), a range (s3.2/p5..s3.4). Empty reads from the beginning.',
        ),
        budget: budget(8000),
      },
      execute: readDocument(FILES_READ),
    },
    [FILES_FIND]: {
      description: description(
        'Finds a word or phrase in a document and shows every place with its address and the text around it. Without fileId it searches every document of this chat and names the document.',
        'A word is found in all its forms («договор» finds «договора», «договорами») and the answer shows the form found; a phrase in quotes, or exact true, finds the words as written; case is ignored.',
        'Every answer ends with the true number of matches, how many are shown, how to get the next part with offset and snapshot, and how to narrow the search. Read the text around a match by its address with files_read.',
        'Use it for exact words, names and numbers. There is no search by meaning: find a topic with files_outline.',
        LINKED_FIRST,
      ),
      args: {
        query: z.string().describe('The word or phrase to find. A phrase in quotes is searched as written.'),
        fileId: optionalText.describe(
          'Optional fileId of one document (fil_…). Without it every document of this chat is searched.',
        ),
        exact: z
          .boolean()
          .optional()
          .describe('Optional: true searches the words as written, without their other forms.'),
        offset: wholeNumber.describe(
          'Optional number of matches to skip, from the end of a previous answer, to see the next part.',
        ),
        snapshot: optionalText.describe(
          'With offset: the snapshot from the end of the previous answer. If the documents changed since then, the answer says to start again from offset 0.',
        ),
        under: optionalText.describe(
          'Optional section address such as s3 or s3.2: only this branch of the document; needs fileId.',
        ),
        budget: budget(2000),
      },
      execute: readDocument(FILES_FIND),
    },
    [FILES_SUMMARY]: {
      description: description(
        `Gives a ready summary of a document, or of one section, ${BY_FILE_ID}.`,
        'Use it for «о чём это», to decide what to read, and to answer about a whole long document without loading it.',
        'The summary is built in the background: right after a document arrives the answer may be that it is still being built, while the document can already be read with files_outline and files_read.',
        'A summary built from a part of the text says so at its start; tell the person when you use one.',
        LINKED_FIRST,
      ),
      args: {
        fileId,
        address: optionalText.describe(
          'Optional section address such as s3 or s3.2: the summary of this section. Empty gives the summary of the whole document.',
        ),
      },
      execute: readDocument(FILES_SUMMARY),
    },
    [FILES_TABLES]: {
      description: description(
        `Lists the tables of a document ${BY_FILE_ID}: each with its address, caption, numbers of rows and columns and its first three rows.`,
        'Use it to find the table that holds a value, then read its rows with files_read and an address such as s3.2/t6:r10-30: every portion repeats the header, and a table torn across pages reads as one table.',
        'The answer says how many tables are shown of how many, and the offset to see the next ones.',
        LINKED_FIRST,
      ),
      args: {
        fileId,
        offset: wholeNumber.describe(
          'Optional number of tables to skip, from the end of a previous answer, to see the next ones.',
        ),
        budget: budget(3000),
      },
      execute: readDocument(FILES_TABLES),
    },
    [FILES_UPLOAD_LOCAL]: {
      description: description(
        "Uploads one file from this chat's working folder to the server, so that run_python can read it (orvanta.files(), orvanta.read()) and Orvanta can prepare it.",
        'Use it for a file in the folder that the built-in read cannot open (a spreadsheet such as xlsx or csv, a PDF, a Word document) instead of reading its bytes.',
        'The person is asked first; if they decline, the file stays on their computer: continue without it and tell them what is missing.',
        'The answer gives the fileId and what is in the file: a short document whole; a long one as a card with its contents and skeleton, to be read on with files_outline, files_read and files_find by this fileId; a table as its passport and first rows.',
      ),
      args: {
        path: z
          .string()
          .describe("The file's path inside the chat's working folder, absolute or relative to the folder."),
      },
      execute: run(uploadLocalFile),
    },
    [PRESENTATION_ADD_PICTURE]: {
      description: description(
        "Puts a picture from this chat's working folder on a slide of the presentation that is open in PowerPoint; the change goes straight into the open presentation, and the file is not saved.",
        "Only files inside the chat's working folder can be used: a picture that the person attached to a message has no file here, so ask them to put it into the folder.",
        "The picture keeps its proportions, and the answer is a receipt with the new shape's slideId and shapeId.",
      ),
      args: {
        documentId: z.string().describe('Presentation id from presentation_status.'),
        slideId: z.number().int().describe('slideId from presentation_read.'),
        path: z
          .string()
          .describe("The image file's path inside the chat's working folder, absolute or relative to the folder."),
        left: z.number().describe("Distance from the slide's left edge in points."),
        top: z.number().describe("Distance from the slide's top edge in points."),
        width: z.number().optional().describe("Width in points. Default: the picture's own."),
        height: z.number().optional().describe("Height in points. Default: the picture's own."),
        alt: optionalText.describe('Alternative text for the picture.'),
        undoLabel: z.string().describe("Short name of the change in the person's words, e.g. «логотип на титульном»."),
      },
      execute: run(addPresentationPicture),
    },
  };
}
