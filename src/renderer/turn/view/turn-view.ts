import type { ConnectorView } from '../../connectors/connector-view.ts';
import { unbuiltReason } from '../../dashboards/person-reasons.ts';
import type { MessagePart, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { isCompactionPart } from '../messages/compaction-part.ts';
import { readRefusal } from '../steps/connector-refusal.ts';
import { saysSomething } from '../steps/continued-after.ts';
import { documentTitles } from '../steps/document-titles.ts';
import type { BrowserHandover } from '../steps/handover-line.ts';
import { specFolds } from '../steps/spec-folds.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import { resultCards } from './edit-results.ts';
import { failureDetail, failureOf, statusLine } from './status-line.ts';
import type { StatusLineState } from './status-line-state.ts';
import { stepRuns } from './step-runs.ts';
import { isWork, stepsOfTurn } from './steps-of-turn.ts';
import { artifactCards } from './turn-artifacts.ts';
import { feedOf } from './turn-feed.ts';
import { planOfParts } from './turn-plan.ts';
import type { WebSource } from './web-source.ts';
import { webSources } from './web-sources.ts';

export type TurnState = 'running' | 'stopped' | 'failed' | 'done';

/** Finished steps that stand together under one title. */
export interface StepRun {
  readonly group: string;
  /** Parts from the first step to the last, those still running among them. */
  readonly from: number;
  readonly to: number;
  readonly steps: readonly TurnStep[];
  /** Where all of them were, when that is one site. */
  readonly site: string | null;
  readonly tabId: string | null;
  readonly title: string;
}

export type FeedItem =
  | { readonly kind: 'plan'; readonly index: number }
  | { readonly kind: 'group'; readonly run: StepRun }
  | { readonly kind: 'compaction'; readonly index: number; readonly summary: string }
  | { readonly kind: 'text'; readonly index: number }
  | { readonly kind: 'step'; readonly step: TurnStep };

export interface PlanStep {
  readonly text: string;
  readonly state: 'done' | 'current' | 'pending';
}

export interface TurnPlan {
  readonly steps: readonly PlanStep[];
  readonly done: number;
  readonly total: number;
  readonly finished: boolean;
}

/** What the answer changed in one Office document. */
export interface EditResult {
  readonly documentId: string;
  readonly title: string | null;
  readonly changes: number;
  /** In how many batches, each of which can be undone. */
  readonly undos: number;
}

/** A dashboard that the answer shows. */
export interface TurnArtifact {
  readonly key: string;
  readonly artifactId: string;
  readonly version: number;
  readonly title: string;
  readonly unsaved: boolean;
}

/** Everything that is drawn for one answer. */
export interface TurnView {
  readonly state: TurnState;
  readonly steps: readonly TurnStep[];
  readonly feed: readonly FeedItem[];
  readonly plan: TurnPlan | null;
  readonly status: StatusLineState;
  /** Of a failed turn, for a report. */
  readonly detail: string | null;
  /** The first step whose call a connector refused. */
  readonly refusalStep: string | null;
  readonly results: readonly EditResult[];
  readonly artifacts: readonly TurnArtifact[];
  readonly sources: readonly WebSource[];
  readonly runs: readonly StepRun[];
  /** A dashboard couldn't be built, and there are no attempts left. */
  readonly unbuilt: { readonly reason: string } | null;
}

export interface TurnViewInput {
  readonly parts: readonly MessagePart[];
  /** Absent means complete. */
  readonly status: MessageStatus | undefined;
  readonly durationMs: number | null;
  readonly connectors?: readonly ConnectorView[];
  /** Titles of the thread's Office documents by their ids. */
  readonly documents?: ReadonlyMap<string, string>;
  /** The person is asked for a permission or an answer; about which call, if it is known. */
  readonly awaitingDecision?: boolean;
  readonly decisionCall?: string | null;
  /** Steps that were drawn alone before. */
  readonly pinned?: ReadonlySet<string>;
  /** It is known when the answer was finished. */
  readonly finished?: boolean;
  readonly browserHandover?: BrowserHandover;
  /** Chooses among the words for thinking. */
  readonly seed?: string;
  readonly elapsedMs?: number;
}

// An empty value is the same object each time: views that draw it can skip their work.
const NOTHING: readonly never[] = [];
const NO_TITLES: ReadonlyMap<string, string> = new Map();
const NO_STEPS: ReadonlySet<string> = new Set();

/** Made anew with every word that arrives; whatever hasn't changed in it is the same object again. */
export function turnView(input: TurnViewInput): TurnView {
  const { parts, status, connectors = NOTHING, documents = NO_TITLES, pinned = NO_STEPS } = input;
  const silent = input.finished === true && !parts.some(saysSomething);
  const state = turnState(status, silent);
  const running = state === 'running';
  const awaiting = running && input.awaitingDecision === true;
  const titles = documentTitles(parts);
  const context = { connectors, documents: titles.size > 0 ? new Map([...documents, ...titles]) : documents };
  const folds = specFolds(parts, state);
  const { decisionCall = null, browserHandover = null } = input;
  const steps = stepsOfTurn(parts, folds, { state, context, awaiting, decisionCall, browserHandover });
  const dividers = parts.flatMap((part, index) => (isCompactionPart(part) ? index : []));
  const runs = stepRuns(steps, pinned, dividers);
  const unbuilt = [...folds.at.values()].find(({ kind, spent }) => kind === 'unbuilt' && spent);
  return {
    state,
    steps,
    runs,
    feed: feedOf(parts, steps, runs, pinned),
    plan: planOfParts(parts),
    status: statusLine({
      state,
      steps,
      answer: parts.slice(parts.findLastIndex(isWork) + 1),
      status,
      durationMs: input.durationMs,
      awaiting,
      thinking: { seed: input.seed ?? '', elapsedMs: input.elapsedMs ?? 0 },
    }),
    detail: failureDetail(state, status),
    refusalStep: steps.find(({ index }) => refused(parts[index]))?.key ?? null,
    results: running ? NOTHING : orNothing(resultCards(parts, context.documents)),
    artifacts: orNothing(artifactCards(parts, running)),
    sources: running ? NOTHING : orNothing(webSources(parts)),
    unbuilt: unbuilt ? { reason: unbuiltReason(unbuilt.refusals.at(-1)?.result) } : null,
  };
}

const orNothing = <Item>(items: readonly Item[]) => (items.length > 0 ? items : NOTHING);

const refused = (part: MessagePart | undefined) =>
  part?.type === 'tool-call' && readRefusal(part.toolName, part.result, part.isError) !== null;

function turnState(status: MessageStatus | undefined, silent: boolean): TurnState {
  if (status?.type === 'running') return 'running';
  if (status?.type === 'incomplete') {
    return status.reason === 'cancelled' || failureOf(status).limit ? 'stopped' : 'failed';
  }
  return silent ? 'failed' : 'done';
}
