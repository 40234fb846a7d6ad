import type { ArtifactProblemCode, ArtifactVersionView, ArtifactView } from '../../contract/artifacts.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import {
  ARTIFACT_ATTEMPTS_METADATA,
  ARTIFACT_ID_PATTERN,
  ARTIFACT_METADATA,
  ARTIFACT_SOURCES_METADATA,
  type ArtifactReceipt,
  historyReceipts,
  historySources,
} from '../../dashboard-spec/artifact-receipt.ts';
import { dashboardOfCall, readSpecInput } from '../../dashboard-spec/input/read-spec-input.ts';
import { drawingNotes } from '../../dashboard-spec/shown/drawing-notes.ts';
import { sliceResultsSchema } from '../../dashboard-spec/slices/slice-results.ts';
import { parseArtifactSpecV2, READ_OPTIONS_V2, readInputV2 } from '../../dashboard-spec/version-2/parse-spec-v2.ts';
import { isArtifactSpecV2 } from '../../dashboard-spec/version-2/spec-v2.ts';
import type { EngineMessage } from '../../shared/engine-session.ts';
import { createLanes } from '../../shared/lanes.ts';
import { createRecentMap } from '../../shared/recent-map.ts';
import { chartsOf, chartsWithoutCard } from '../chat/chart-cards/chart-cards.ts';
import type { BoxArtifacts, DashboardDraft } from '../server/library/box-artifacts.ts';
import { ARTIFACT_MODELS, type Model, modelRefusal } from './artifact-models.ts';
import {
  type ArtifactRefusal,
  BAD_ID,
  BLOCK_PATCH_REFUSED,
  cardsRefused,
  LOCAL_PICTURE,
  NO_HISTORY,
  NO_HISTORY_FOR_CHARTS,
  NO_HISTORY_FOR_SOURCES,
  NO_MODEL,
  NO_SPEC,
  specRefused,
  TEMPORARY,
  unknownDashboard,
  VERSION_ONE_REFUSED,
  writeRefused,
} from './artifact-refusals.ts';
import { type ConfirmedSources, confirmSources, needsCheck } from './confirm-sources.ts';
import { createSpecAttempts } from './spec-attempts.ts';
import { turnTrail } from './turn-trail.ts';

const SAVED =
  'Shown to the person and saved on the server. To change this dashboard, call show_artifact again with the full spec and this artifactId.';

const CHART_NOT_DRAWN: ArtifactProblemCode = 'chart_not_drawn';

/** The model's call of the tool, as the engine's plugin posts it. */
interface ArtifactCall {
  readonly sessionID: string;
  readonly directory: string;
  /** Null when the plugin couldn't tell. */
  readonly model: string | null;
  readonly args: JsonObject;
  /** The message that opened the turn. */
  readonly turn: string | null;
  /** Aborted once nobody waits for the answer: the turn was stopped, or the engine is gone. */
  readonly abandoned: AbortSignal;
}

interface DashboardCall extends ArtifactCall {
  /** The chat, and which of its dashboards. */
  readonly about: string;
}

interface ShownArtifact {
  readonly output: string;
  readonly metadata: JsonObject;
}

export type ShowArtifact = (call: ArtifactCall) => Promise<ShownArtifact | { readonly error: string }>;

type History = readonly EngineMessage[];

export interface ShowArtifactDeps {
  /** Null when it can't be read. */
  history(sessionID: string, directory: string): Promise<History | null>;
  /** The models that the engine offers. */
  catalog(): readonly Model[];
  readonly server: Pick<BoxArtifacts, 'create' | 'addVersion' | 'head' | 'version'>;
  temporary(sessionID: string): boolean;
  /** The path of a chart type's card; null for a type without one. */
  chartCard(type: string): string | null;
  readonly allowed?: readonly string[];
}

/** A dashboard as the model sent it, read but not checked. */
interface Draft {
  readonly spec: JsonObject;
  readonly repaired: readonly string[];
  readonly cut: boolean;
}

/** Answers the model's calls to show a dashboard. All it refuses for a reason is an answer, too. */
export function createShowArtifact(deps: ShowArtifactDeps): ShowArtifact {
  const { server, chartCard, allowed = ARTIFACT_MODELS } = deps;
  /** The dashboards that were written since the account came up, with their sources if those were checked. */
  const written = createRecentMap<string, readonly unknown[] | null>();
  /** Dashboards that were saved when nobody waited any more, by what their calls were about. The model doesn't know them. */
  const unheard = new Map<string, string>();
  const attempts = createSpecAttempts();
  const inLane = createLanes();

  /** What can be said without the chat's history. */
  function refusalAtOnce({ sessionID, model, args }: ArtifactCall): ArtifactRefusal | null {
    const { artifactId, blockId = null, spec = null } = args;
    if (deps.temporary(sessionID)) return { error: TEMPORARY };
    if (model === null) return { error: NO_MODEL };
    const unfit = modelRefusal(model, deps.catalog(), allowed);
    if (unfit !== null) return { error: unfit };
    if (artifactId !== undefined && !isArtifactId(artifactId)) return { error: BAD_ID };
    if (blockId !== null) return specRefused([BLOCK_PATCH_REFUSED]);
    return spec === null ? { error: NO_SPEC, reasons: [NO_SPEC] } : null;
  }

  async function cardRefusal(
    spec: JsonObject,
    readHistory: () => Promise<History | null>,
    artifactId: string | undefined,
  ): Promise<ArtifactRefusal | null> {
    const charts = chartsOf(spec).flatMap((chart) => {
      const card = chartCard(chart.type);
      return card === null ? [] : [{ ...chart, card }];
    });
    if (charts.length === 0) return null;
    const history = await readHistory();
    if (!history) return { error: NO_HISTORY_FOR_CHARTS };
    const unread = chartsWithoutCard({ spec, charts, history, artifactId });
    return unread.length > 0 ? cardsRefused(unread) : null;
  }

  async function show(call: DashboardCall, draft: Draft): Promise<ShownArtifact | ArtifactRefusal> {
    const { sessionID, directory, turn, args } = call;
    const artifactId = isArtifactId(args.artifactId) ? args.artifactId : undefined;
    let reading: Promise<History | null> | null = null;
    const readHistory = () => {
      reading ??= deps.history(sessionID, directory);
      return reading;
    };

    const unread = await cardRefusal(draft.spec, readHistory, artifactId);
    if (unread) return unread;

    const known = artifactId === undefined ? undefined : written.get(dashboardKey(sessionID, artifactId));
    const { sources } = draft.spec;
    let confirmed: ConfirmedSources | null = null;
    if (Array.isArray(sources) && sources.every(isJsonObject) && sources.some(needsCheck)) {
      const history = await readHistory();
      if (!history) return { error: NO_HISTORY_FOR_SOURCES };
      const earlier = known ?? (artifactId === undefined ? [] : historySources(history, artifactId));
      confirmed = confirmSources(sources, turnTrail(history, turn), earlier);
    }

    if (artifactId !== undefined) {
      const history = await readHistory();
      if (!history) return { error: NO_HISTORY };
      // The receipt of a call that has just ended may not stand in the history yet.
      const unfit = known === undefined ? versionRefusal(history, artifactId) : null;
      if (unfit !== null && !(await isSavedFor(sessionID, artifactId))) return { error: unfit };
    }

    const request = {
      spec: confirmed?.changed ? { ...draft.spec, sources: confirmed.sources } : draft.spec,
      threadId: sessionID,
      // The server keeps one version of a turn: half a dashboard would replace the whole one of a step before.
      turnId: draft.cut || turn === null ? undefined : turn,
    };
    const write = await save(call, request, artifactId);
    if (write.kind !== 'saved') return writeRefused(write);

    const key = dashboardKey(sessionID, write.view.artifact.id);
    written.set(key, confirmed?.sources ?? written.get(key) ?? null);
    const notes = [...(await notesOf(write.view)), ...(confirmed?.notes ?? [])];
    return shownArtifact(write.view, draft.repaired, notes, confirmed);
  }

  /** What the server tells of a version. Of its drawing this application knows more. */
  async function notesOf({ artifact, version, notes = [] }: ArtifactView): Promise<readonly string[]> {
    const drawing = notesOfDrawing(version) ?? (await savedNotes(artifact.id, version.n));
    const theirs = drawing ? notes.filter(({ code }) => code !== CHART_NOT_DRAWN) : notes;
    return [...theirs.map(({ message }) => message), ...(drawing ?? [])];
  }

  async function savedNotes(artifactId: string, version: number) {
    const saved = await server.version(artifactId, version);
    return saved.ok ? notesOfDrawing(saved.value) : null;
  }

  /** One whose turn was stopped while the server counted stands in the chat without a receipt. */
  async function isSavedFor(sessionID: string, artifactId: string): Promise<boolean> {
    const head = await server.head(artifactId);
    return head.ok && head.value.artifact.sourceThreadId === sessionID;
  }

  /** One that was saved for nobody gets its next version when it is asked for again, in place of a second copy. */
  async function save({ about, abandoned }: DashboardCall, draft: DashboardDraft, artifactId?: string) {
    const known = artifactId ?? unheard.get(about);
    const write = await (known === undefined ? server.create(draft) : server.addVersion(known, draft));
    if (write.kind === 'saved' && abandoned.aborted) unheard.set(about, write.view.artifact.id);
    else if (write.kind === 'saved' || (write.kind === 'refused' && write.code === 'not_found')) unheard.delete(about);
    return write;
  }

  return async (call) => {
    const sent = readSpecInput(call.args.spec);
    const about = dashboardKey(call.sessionID, dashboardOfCall({ ...call.args, spec: sent.ok ? sent.value : null }));
    const draft = refusalAtOnce(call) ?? readDraft(sent);
    const outcome = 'error' in draft ? draft : await inLane(about, () => show({ ...call, about }, draft));
    if ('error' in outcome && !outcome.reasons) return { error: outcome.error };
    const dashboard = `${about}\0${call.turn}`;
    if ('error' in outcome) return { error: attempts.refused(dashboard, outcome) };
    const refused = attempts.shown(dashboard);
    if (refused.length === 0) return outcome;
    return { ...outcome, metadata: { ...outcome.metadata, [ARTIFACT_ATTEMPTS_METADATA]: refused } };
  };
}

const isArtifactId = (value: unknown): value is string => typeof value === 'string' && ARTIFACT_ID_PATTERN.test(value);

const dashboardKey = (sessionID: string, artifactId: string) => `${sessionID}\0${artifactId}`;

function readDraft(whole: ReturnType<typeof readSpecInput>): Draft | ArtifactRefusal {
  if (!whole.ok) return specRefused([whole.reason]);
  if (!isArtifactSpecV2(whole.value)) return specRefused([VERSION_ONE_REFUSED]);
  const fields = readInputV2(whole.value);
  if (!fields.ok) return specRefused(fields.errors.map(({ message }) => message));
  return {
    spec: asJsonObject(fields.value),
    repaired: [...whole.repaired, ...fields.repaired],
    cut: whole.cut || fields.cut,
  };
}

/** Why the chat can give this dashboard no new version. */
function versionRefusal(history: History, artifactId: string): string | null {
  const receipts = historyReceipts(history).filter((receipt) => receipt.artifactId === artifactId);
  if (receipts.length === 0) return unknownDashboard(artifactId);
  return receipts.some(({ saved }) => saved) ? null : LOCAL_PICTURE;
}

/** Where the drawing differs from what was asked for; null if the version doesn't hold what was computed for it. */
function notesOfDrawing({ spec, sliceResults }: ArtifactVersionView): readonly string[] | null {
  const read = parseArtifactSpecV2(spec, READ_OPTIONS_V2);
  const { data: results } = sliceResultsSchema.safeParse(sliceResults ?? spec.sliceResults);
  return read.ok && results ? drawingNotes(read.spec, results) : null;
}

function shownArtifact(
  { artifact, version, repaired: theirs = [] }: ArtifactView,
  mended: readonly string[],
  notes: readonly string[],
  confirmed: ConfirmedSources | null,
): ShownArtifact {
  const receipt: ArtifactReceipt = { artifactId: artifact.id, version: version.n, saved: true, title: artifact.title };
  const repaired = [...mended, ...theirs];
  const output = { ...receipt, ...(repaired.length > 0 && { repaired }), ...(notes.length > 0 && { notes }) };
  return {
    output: `${JSON.stringify(output)}\n${SAVED}`,
    metadata: {
      [ARTIFACT_METADATA]: receipt,
      ...(confirmed && { [ARTIFACT_SOURCES_METADATA]: confirmed.sources }),
    },
  };
}
