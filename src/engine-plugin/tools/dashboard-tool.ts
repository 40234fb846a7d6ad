/*
 * Defines the tool that shows a dashboard and passes its call on to the artifact route. Most of
 * the code is wording for the model, with its limits taken from shared constants. A call first
 * settles which chat it belongs to, then which model and turn it comes from, and only then goes to
 * the server, whose answer becomes the tool's result. The spec isn't examined on the way.
 */
import type { JsonObject } from '../../contract/json-object.ts';
import { SHOW_ARTIFACT } from '../../contract/tool-names.ts';
import {
  INLINE_DATASET_MAX_ROWS,
  INLINE_DATASET_MAX_TABLES,
  MAX_ARTIFACT_BODY_BYTES,
  UNCONFIRMED_LINK,
} from '../../dashboard-spec/vocabulary.ts';
import { callRoute, outputAndMetadata, type ToolHost } from '../calls/ask-application.ts';
import { chatOf, originOf } from '../engine-conversations.ts';
import type { SchemaBuilder, ToolContext, ToolDefinition } from '../engine-interface.ts';

/**
 * Bytes turned into the figure the model reads: 2097152 would give 2, and 1572864 would give 1.5.
 * It isn't rounded, so the byte limit should be one that divides into a readable number.
 */
const MEGABYTES = MAX_ARTIFACT_BODY_BYTES / 1024 / 1024;

/**
 * The pieces are joined by single spaces into one text, so each has to end as a full sentence.
 * Row, table and size limits and the mark for an unconfirmed link are filled in from the
 * vocabulary, so the text follows when these change.
 */
const DESCRIPTION = [
  'Show the person a dashboard — numbers, charts, tables and findings — in the «Дашборд» tab beside the chat.',
  'Call it when the person asks to show data visually and the data is in this chat; never invent numbers, and do not call it without data.',
  "spec is the whole dashboard in version 2 (version: 2, title, datasets, slices, blocks), as one object: the server computes every number from the slices, and the receipt's notes say what to fix (empty slice, catalog rule, a finding that does not hold) — fix them in this turn and call again; calls of one turn make one version.",
  'A dataset with an id (ds_…) — a file\'s dataset or one published from the sandbox — is referred to as {"id": "ds_…", "version": N}.',
  `When the numbers have no dataset (from the web, the person's words or a file's passport totals), a version 2 spec may carry them as an inline table in datasets: { id, title, origin: web | conversation | passport, columns: [{ name, type? }], rows: [[…]], sources? }, at most ${INLINE_DATASET_MAX_ROWS} rows, at most ${INLINE_DATASET_MAX_TABLES} tables, the whole call at most ${MEGABYTES} MB, and slices name its id; a column name cannot start with "_"; the server saves it as a dataset and computes the slices as for a file.`,
  'A web table names its sources; origin passport means the rows behind a point cannot be opened.',
  'Every number has a source in sources; a dataset names its sources in datasets[].sources.',
  'A web source carries links [{url, title?}]: only pages you opened or found by a web search in this turn, never an address from memory; a source of several pages has one link per page (per company).',
  "A file source names the file as in «Мои файлы» (file); the person's words go into quote, verbatim; a connector source carries the record's address the connector gave, if any.",
  "Orvanta checks addresses against the pages of this turn and quotes against the person's messages in this chat, and sets message and unconfirmed itself — never write message or unconfirmed.",
  `An address the turn did not see shows no link and is marked «${UNCONFIRMED_LINK}»: the receipt's notes say so — open the page (webfetch) or find it by a search in this turn and call again; if it cannot be opened, keep the address and let the mark tell the person.`,
  'A spec that breaks the format comes back as an error listing every problem with its block path: fix all of them and call again with the full spec.',
  "The receipt names the dashboard's artifactId and version.",
  'To change a dashboard, call again with the full new spec and the same artifactId: that makes its next version.',
  'Without artifactId the call makes a new dashboard.',
  "A chart type other than the one the file suggests for its slice needs its card read in this chat first; otherwise the refusal names the card's path.",
  "When the person's message carries a dashboard block or point they pointed at, change that block in the full spec and leave the other blocks as they were.",
].join(' ');

/**
 * Tells the model a way out, aggregated rows, because sending the same spec again would meet the
 * same limit.
 */
export const SPEC_TOO_LARGE = `The spec is too large to show (over ${MEGABYTES} MB). Put aggregated rows into an inline table, not the source rows, and call again.`;
const PICTURE_FROM_SUBTASK =
  'A subtask cannot show a dashboard to the person. Return the numbers to the main chat; the main chat calls show_artifact.';

/**
 * Both arguments are optional in the schema, and spec may be an object or a string. A call without
 * spec therefore passes the schema and reaches the route, with args just as the model gave them.
 */
export const dashboardTool = (z: SchemaBuilder, host: ToolHost): Record<string, ToolDefinition> => ({
  [SHOW_ARTIFACT]: {
    description: DESCRIPTION,
    args: {
      artifactId: z
        .string()
        .optional()
        .describe(
          'The artifactId from an earlier show_artifact receipt in this chat, to make a new version of that dashboard. Omit it for a new dashboard.',
        ),
      spec: z
        .union([z.record(z.string(), z.unknown()), z.string()])
        .optional()
        .describe(
          'The whole dashboard in version 2: an object with version: 2, title, datasets, slices and blocks (and sources, and rows for the layout).',
        ),
    },
    execute: (args, context) => showArtifact(host, args, context),
  },
});

/**
 * For a subtask, chatOf gives the chat that it belongs to, which differs from its own sessionID.
 * Such a call is refused before anything is sent, and the message asks for the numbers to be
 * returned to the main chat.
 */
async function showArtifact(host: ToolHost, args: JsonObject, context: ToolContext) {
  const { sessionID, directory, abort } = context;
  const chat = await chatOf(host.client, sessionID, abort);
  if (chat !== sessionID) throw new Error(PICTURE_FROM_SUBTASK);
  // Asked for only after the subtask check, so a refused call doesn't cost this lookup.
  const { model, turn } = await originOf(host.client, context);
  // Status 413 means that the request body was too large, and for it the model is given advice
  // that fits a spec. The abort signal goes along, so that a stopped turn can stop the request
  // too.
  const answer = await callRoute(host, {
    url: host.settings.artifactUrl,
    tool: SHOW_ARTIFACT,
    body: { sessionID, directory, model, args, turn },
    abort,
    explain: { 413: SPEC_TOO_LARGE },
  });
  return outputAndMetadata(answer);
}
