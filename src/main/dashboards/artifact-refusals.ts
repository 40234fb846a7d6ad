/*
 * Words the answers that the model reads when its dashboard isn't shown. Fixed causes are plain
 * constants; writeRefused picks the text for a write that ended without a saved dashboard, while
 * specRefused and cardsRefused list points to mend. Results of those two carry reasons, the rest
 * carry only an error, and callers can tell the two kinds apart by that. Many texts also say
 * whether to call show_artifact again and with what, so a change of wording changes what the model
 * does next.
 */
import {
  CARD_NOT_OPENED,
  ONE_BLOCK_CHANGED,
  pointLines,
  SPEC_NOT_ACCEPTED,
  SPEC_REQUIRED,
  VERSION_TWO_ONLY,
} from '../../dashboard-spec/refusal-phrases.ts';
import type { DashboardWrite } from '../server/library/box-artifacts.ts';
import type { SpecRefusal } from './spec-attempts.ts';

// What the model reads when it gets no dashboard.

export const TEMPORARY =
  'Nothing was shown: this is a temporary chat, and dashboards are computed and kept on the server, which a temporary chat does not use. Tell the person a dashboard needs a regular chat. Do not call show_artifact again in this chat.';
export const NO_MODEL = 'Orvanta could not tell which model made this call. Try again in a moment.';
export const BAD_ID =
  'artifactId must be the id from an earlier show_artifact receipt in this chat; omit it to make a new dashboard.';
/**
 * The opening phrase comes from refusal-phrases.ts, as in the two texts below, so an edit there
 * changes these answers too.
 */
export const BLOCK_PATCH_REFUSED = `${ONE_BLOCK_CHANGED} is not supported: send the full version 2 spec with the same artifactId, the other blocks as they were.`;
export const NO_SPEC = `${SPEC_REQUIRED}: the whole dashboard as one version 2 object (version: 2, title, datasets, slices, blocks).`;
/**
 * Joined with spaces into one paragraph. The JSON samples show the model the exact shape to send,
 * so they have to follow the spec whenever its fields change.
 */
export const VERSION_ONE_REFUSED = [
  `Dashboards are ${VERSION_TWO_ONLY}: a spec with numbers written into values is not accepted, for a new dashboard or a change of an old one.`,
  'Send version: 2 with datasets, slices and blocks; every number comes from a slice.',
  'When the data is a published dataset, refer to it as {"id": "ds_…", "version": N}.',
  'When the numbers are in this chat (from the web, from the person\'s words, or totals from a file\'s description), put the table itself into datasets: {"id": "t1", "title": "…", "origin": "web" | "conversation" | "passport", "columns": [{"name": "…"}], "rows": [[…]], "sources": ["…"]}.',
  'Slices refer to that table by its id, as to any dataset.',
].join(' ');

/**
 * This text and the next two share one cause, an unreadable chat history, but name the step that
 * needed it: checking chart types, checking sources, or numbering a version.
 */
export const NO_HISTORY_FOR_CHARTS =
  "Orvanta could not read this chat's history to check the dashboard's chart types against the file's suggestions and the cards opened here, so nothing was shown. Call show_artifact again with the same spec in a moment.";
export const NO_HISTORY_FOR_SOURCES =
  "Orvanta could not read this chat's history to check the dashboard's sources against the pages and messages of this turn, so nothing was shown. Call show_artifact again with the same spec in a moment.";
export const NO_HISTORY =
  "Orvanta could not read this chat's history to number the new version. Try again in a moment.";

/**
 * For an id this chat doesn't know. The two texts below are for dashboards that did exist: one was
 * never saved on the server, the other is no longer found there.
 */
export const unknownDashboard = (artifactId: string) =>
  `artifactId "${artifactId}" is not a dashboard of this chat. Use the artifactId from an earlier show_artifact receipt here, or omit it to make a new dashboard.`;
export const LOCAL_PICTURE =
  'This dashboard lives only in this chat and was never saved on the server, so it cannot get a new version. Call show_artifact without artifactId to make a new dashboard.';

const GONE_FROM_SERVER =
  'This dashboard is no longer on the server under this account. Call show_artifact without artifactId to make a new dashboard.';
/**
 * Asks for the same spec again, unlike a refused spec: here nothing in it needs mending.
 */
const SERVER_BUSY =
  'The server is busy computing other dashboards, nothing was shown. Call show_artifact again with the same spec in a moment.';

/**
 * A saved write has no refusal, so the type keeps it out of writeRefused.
 */
type UnsavedWrite = Exclude<DashboardWrite, { readonly kind: 'saved' }>;

/**
 * The Record type demands a text for every kind but refused, so a new kind of DashboardWrite won't
 * compile until it has one here. Only unclear forbids a repeat in the same turn, because the
 * dashboard may already be saved.
 */
const NOT_ANSWERED: Readonly<Record<Exclude<UnsavedWrite['kind'], 'refused'>, string>> = {
  unreachable:
    'Nothing was shown: the server could not be reached, so this dashboard was not built. Tell the person the server is unavailable right now and the dashboard is not shown, so they can try again a little later. Do not draw the numbers yourself as if it were the dashboard.',
  signed_out:
    "Nothing was shown: the server did not accept this account's session. Tell the person to sign in again and repeat the request. Do not draw the numbers yourself as if it were the dashboard.",
  server_failed:
    'Nothing was shown: the server failed while building this dashboard. Tell the person the server had a failure and they can try again a little later. Do not draw the numbers yourself as if it were the dashboard.',
  unclear:
    'The server answered in a form Orvanta could not read, so the dashboard is not shown and it is unknown whether it was saved. Tell the person exactly that. Do not call show_artifact again for it in this turn: a repeat could leave a second copy.',
};

/** A refusal with reasons is one that the model can mend; it counts as an attempt. */
export type ArtifactRefusal = SpecRefusal | { readonly error: string; readonly reasons?: undefined };

/**
 * The reasons go out twice: as lines of the error for the model and as a list for the caller.
 * Without cards the key is absent, not undefined; an empty list still sets it.
 */
export function specRefused(reasons: readonly string[], cards?: readonly string[]): SpecRefusal {
  const opening = `${SPEC_NOT_ACCEPTED}, nothing was shown. Fix every point and call show_artifact again with the full spec:`;
  return { error: [opening, ...pointLines(reasons)].join('\n'), reasons, ...(cards && { cards }) };
}

/**
 * The order of the checks matters. The codes not_found and busy win even if errors came along,
 * since changing the spec would help with neither. Other codes become a mendable refusal when
 * there are errors; with an empty list the text can only name the code.
 */
export function writeRefused(write: UnsavedWrite): ArtifactRefusal {
  if (write.kind !== 'refused') return { error: NOT_ANSWERED[write.kind] };
  const { code, errors } = write;
  if (code === 'not_found') return { error: GONE_FROM_SERVER };
  if (code === 'busy') return { error: SERVER_BUSY };
  if (errors.length > 0) return specRefused(errors);
  return {
    error: `The server did not accept this dashboard (${code}), nothing was shown. Keep the spec to aggregates in plain text (no control characters) and call again.`,
  };
}

/**
 * A chart whose type needs a card that wasn't opened; card tells the model what to read.
 */
interface ChartWithoutCard {
  readonly block: string;
  readonly type: string;
  readonly slice: string;
  readonly card: string;
}

/**
 * Gives one point for each card, not for each chart. If blocks "a" and "b" both need card X, the
 * model reads a single point naming both places, while the cards list passed on holds X twice. An
 * empty list of charts would still produce a refusal, so call it only when some chart lacks its
 * card.
 */
export function cardsRefused(charts: readonly ChartWithoutCard[]): SpecRefusal {
  const cards = charts.map(({ card }) => card);
  const points = [...new Set(cards)].map((card) => {
    const drawn = charts.filter((chart) => chart.card === card);
    const places = drawn.map(({ block, slice }) => `"${block}" (slice "${slice}")`).join(', ');
    // The type is taken from the first chart of the group, so charts that share a card are
    // expected to share their type.
    return `Chart type "${drawn[0]?.type}" on ${places}: no hint in the passport gives it for this slice, and its ${CARD_NOT_OPENED} in this chat. Read ${card}, then call show_artifact again. Only a slice's hinted type under the passport's slice id goes without a card.`;
  });
  return specRefused(points, cards);
}
