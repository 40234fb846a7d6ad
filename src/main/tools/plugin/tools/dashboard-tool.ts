/*
 * Defines the tool with which the model shows a dashboard, and passes each call on to the
 * application's artifact route. A call first finds the chat that its session belongs to and is
 * refused if that is another session; then it looks up the model and sends the arguments. The
 * specification isn't examined here: the route's answer, a receipt or an error, is what the model
 * learns from.
 */
import type { JsonObject } from '../../../../contract/json-object.ts';
import { SHOW_ARTIFACT } from '../../../../contract/tool-names.ts';
import {
  INLINE_DATASET_MAX_ROWS,
  INLINE_DATASET_MAX_TABLES,
  MAX_ARTIFACT_BODY_BYTES,
} from '../../../../dashboard-spec/vocabulary.ts';
import { callRoute, outputAndMetadata, type ToolHost } from '../calls/ask-application.ts';
import { chatOf, modelOf } from '../engine-conversations.ts';
import type { SchemaBuilder, ToolContext, ToolDefinition } from '../engine-interface.ts';

/**
 * Binary megabytes, without rounding: a limit of 1,572,864 bytes would read as 1.5 in the texts
 * below.
 */
const MEGABYTES = MAX_ARTIFACT_BODY_BYTES / 1024 / 1024;

/**
 * The model reads this as one paragraph, since the parts are joined with spaces. The limits are
 * filled in from the constants of the dashboard vocabulary, so a changed limit changes the text
 * with it. The names in the prose, such as run_python, artifactId and origin, are plain text and
 * have to be kept in step by hand.
 */
const DESCRIPTION = [
  'Shows the person a dashboard (numbers, charts, tables and findings) in the «Дашборд» tab beside the chat.',
  'Call it when the person asks to see data visually and the data is in this chat; never invent numbers, and do not call it without data.',
  "spec is the whole dashboard in version 2 (version: 2, title, datasets, slices, blocks) as one object. The server computes every number from the slices. The receipt's notes say what to fix (an empty slice, a catalogue rule, a finding that does not hold): fix it in the same turn with another call; the calls of one turn make one version.",
  'A dataset that has an id (of a file, or published with run_python) is referred to by its id and version.',
  `Numbers without a dataset (from the web, from the person's words or from the totals of a file's passport) may travel as an inline table in datasets: id, title, origin ("web", "conversation" or "passport"), columns (each with a name and an optional type), rows and optional sources; at most ${INLINE_DATASET_MAX_ROWS} rows a table, ${INLINE_DATASET_MAX_TABLES} tables and ${MEGABYTES} MB for the whole call. The slices name the table's id. A column name may not begin with "_". The server saves the table as a dataset and computes the slices as it does for a file. A table from the web names its sources; with origin "passport" the rows behind a point cannot be opened.`,
  "Every number has a source, and a dataset names its sources. A web source carries links (url and an optional title) only to pages that were opened or found by a web search in this turn, one link a page, never an address from memory. A file source names the file as «Мои файлы» shows it. The person's words go into a verbatim quote. A connector source carries the address of the record that the connector gave. Orvanta checks the addresses against the pages of this turn and the quotes against the person's messages, and sets the fields message and unconfirmed itself: never write them. An address that this turn did not see shows no link and is marked «адрес не подтверждён», and the notes say so: open or find the page in this turn and call again, or keep the address and let the mark tell the person.",
  'A specification that breaks the format comes back as an error that lists every problem with the path of its block: fix all of them and call again with the full specification.',
  "The receipt names the dashboard's artifactId and version. To change it, call again with the full new specification and the same artifactId, which makes its next version; without artifactId the call makes a new dashboard.",
  "A chart type other than the one that the file suggests for its slice needs that type's card to be read in this chat first; otherwise the refusal names the card's path.",
  "When the person's message carries a block or a point of a dashboard that they pointed at, change that block in the full specification and leave the other blocks as they were.",
].join(' ');

/**
 * Tells the model what to do next, because the same rows sent again would meet the same limit.
 */
const SPEC_TOO_LARGE = `The spec is too large to show (over ${MEGABYTES} MB). Put aggregated rows into an inline table, not the source rows, and call again.`;
const PICTURE_FROM_SUBTASK =
  'A subtask cannot show a dashboard to the person. Return the numbers to the main chat; the main chat calls show_artifact.';

/**
 * Keyed by the tool's name, so that the result can be merged with the records of other tools. The
 * schema admits spec as an object or as a string, and both arguments are optional, so a call
 * without spec fits it too.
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
 * Session, directory and abort signal come from the engine's context and not from the model's
 * arguments, so the model can't name another session by them. The message's id travels as turn.
 */
async function showArtifact(host: ToolHost, args: JsonObject, context: ToolContext) {
  const { sessionID, messageID: turn, directory, abort } = context;
  const chat = await chatOf(host.client, sessionID, abort);
  // A subtask has a session of its own, so its id differs from the chat's. The check stands before
  // the model lookup and the request, so a refused subtask costs neither.
  if (chat !== sessionID) throw new Error(PICTURE_FROM_SUBTASK);
  const model = await modelOf(host.client, context);
  // The arguments go on unchanged, under args, apart from what the engine supplies. Status 413, a
  // body over the size limit, is given its own explanation, which tells the model to aggregate the
  // rows.
  const answer = await callRoute(host, {
    url: host.settings.artifactUrl,
    tool: SHOW_ARTIFACT,
    body: { sessionID, directory, model, args, turn },
    abort,
    explain: { 413: SPEC_TOO_LARGE },
  });
  return outputAndMetadata(answer);
}
