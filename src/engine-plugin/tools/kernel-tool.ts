/*
 * Defines the tool that runs a Python cell and passes it on to the kernel route. The variables
 * live on the server, so nothing is kept here between calls; what ties the cells together is the
 * chat's id sent with each of them. Limits for the title and the running time come from the
 * settings, not from the contract's modules.
 */
import { RUN_PYTHON } from '../../contract/tool-names.ts';
import { callRoute, type ToolHost } from '../calls/ask-application.ts';
import { chatOf } from '../engine-conversations.ts';
import type { SchemaBuilder, ToolDefinition } from '../engine-interface.ts';

/**
 * The only guide the model has to the orvanta module, joined into one text by spaces. Names and
 * arguments written here have to match what the sandbox offers, or the model writes cells that
 * fail.
 */
const DESCRIPTION = [
  "Runs Python (pandas, numpy, duckdb) in this chat's sandbox on the server: a kernel that keeps its variables between calls, like a notebook.",
  'The last expression of a cell is shown; a DataFrame comes back as its shape, types, first rows and describe, so print only what is needed.',
  "The sandbox has no network. It sees only this chat's attached files and the person's own datasets and mappers, through the module orvanta, which is already imported.",
  "orvanta.files() lists the attached files, a row per table: the sheets of a workbook are rows of their own with the sheet's name in sheet. orvanta.read(name_or_file_id, sheet=None) gives a table cleaned, with typed dates and a hidden _src column (file version, sheet and row of each record); without sheet=, or a row of files(), it gives only the longest sheet.",
  'A file that is a part of a table assembled from several parts names that table in table: read the whole with orvanta.dataset(table) instead of joining the parts. A part whose table_dataset is set in files() does not read at all: read the whole with orvanta.dataset(table_dataset) and filter by _src.',
  'orvanta.sql(query) runs DuckDB over the attached files (a sheet is "file name/sheet", the bare file name is its longest sheet), the datasets (by name, in double quotes) and the DataFrames of the kernel. Use column names there, never the "cNN" labels of the file passport.',
  "orvanta.dataset(name) gives a dataset published earlier, in any chat. orvanta.group(df, by, total=('column', 'sum')) aggregates and keeps the source rows of every group in _src.",
  'orvanta.mapper(name, fn) saves a function as a named transformation, and orvanta.mapper(name) loads it in any chat. orvanta.publish(df, name) saves a table as a dataset for dashboards: the chain of successful cells is replayed in a clean kernel and must give the same table; the answer names the id and the version of the dataset.',
  "orvanta.documents() lists the chat's text documents (PDF, DOCX, PPTX, HTML, TXT, MD) of any size, with their state and size. orvanta.document(name_or_file_id) gives one of them: text (the whole text), blocks() (a DataFrame of blocks with the addresses that files_read takes), tables() and table(number_or_address) (a table as a DataFrame of strings, torn pieces joined, with a hidden _address column), read(address) and outline(), which work as the library's document tools do.",
  'orvanta.find(query, file=None, exact=False, budget=None, offset=None) searches as files_find does, with word forms, and prints the same; its result has total and matches, a DataFrame of every match.',
  'Use the sandbox for what the file passport and its slices do not answer (joining files, cohorts, computed columns), and publish what a dashboard will show.',
].join(' ');

/**
 * The address is a parameter of type string, while kernelUrl in the settings may be null: the
 * caller has to make sure that there is one before it builds the tool.
 */
export function kernelTool(z: SchemaBuilder, host: ToolHost, url: string): Record<string, ToolDefinition> {
  // The title limit goes into the wording alone. The limit in seconds is used twice, as the
  // schema's upper bound and in the text: with 600, the model reads "1–600 seconds", and 601 fails
  // the schema.
  const { cellTitleMaxChars, cellMaxSeconds } = host.settings.contract;
  return {
    [RUN_PYTHON]: {
      description: DESCRIPTION,
      args: {
        code: z.string().describe('The Python cell to run. Variables from earlier cells of this chat are still there.'),
        title: z
          .string()
          .describe(
            `What this cell does, in the person's language, one short line (under ${cellTitleMaxChars} characters), e.g. «Склеиваю 4 файла закупок». It is shown to the person in the turn feed.`,
          ),
        timeoutSeconds: z
          .number()
          .int()
          .min(1)
          .max(cellMaxSeconds)
          .optional()
          .describe(`How long the cell may run, 1–${cellMaxSeconds} seconds; 120 when omitted.`),
      },
      async execute(args, { sessionID: session, abort }) {
        // A subtask's cell is sent under the id of the chat that it belongs to, so it meets the
        // same variables and files as the main chat. With the subtask's own id, the server would
        // be asked about another session.
        const sessionID = await chatOf(host.client, session, abort);
        const { output } = await callRoute(host, { url, tool: RUN_PYTHON, body: { sessionID, args }, abort });
        // Only the text is handed back; other fields of the answer are dropped here.
        return output;
      },
    },
  };
}
