import { BROWSER_WATCH } from '../../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import type { ConnectorView } from '../../connectors/connector-list.ts';
import { readRefusal } from '../../connectors/connector-refusal.ts';
import { unbuiltReason } from '../../dashboards/data/person-reasons.ts';
import type { MessagePart, MessageStatus, TextPart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { isCompactionPart } from '../messages/answer-part.ts';
import { failureDetail, failureOf, type StatusLineState, statusLine } from '../status/status-wording.ts';
import type { BrowserHandover } from '../steps/browser-step.ts';
import { documentTitles } from '../steps/document-titles.ts';
import { browserOutcome } from '../steps/outcome-words.ts';
import { foldedStep, type SpecFolds, specFolds } from '../steps/spec-folds.ts';
import {
  cachedStep,
  continuedAfter,
  type StepPlace,
  saysSomething,
  type TurnState,
  type TurnStep,
  toolStepKey,
} from '../steps/turn-step.ts';
import { artifactCards, type EditResult, resultCards, type TurnArtifact } from './answer-cards.ts';
import { type FeedItem, feedOf, type StepRun, stepRuns } from './turn-feed.ts';
import { planOfParts, type TurnPlan } from './turn-plan.ts';
import { type WebSource, webSources } from './web-sources.ts';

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
      durationMs: state === 'done' ? workedMs(parts, input.durationMs) : input.durationMs,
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

const WAITS_FOR_PRESS: ReadonlySet<BrowserOutcome | null> = new Set([
  'person-decided',
  'person-undecided',
  'handover-gone',
]);

/** The agent has asked the person something, or left them the last press in a form. */
const waitedForPerson = (part: ToolCallPart) =>
  part.toolName === 'question' || (part.toolName === BROWSER_WATCH && WAITS_FOR_PRESS.has(browserOutcome(part)));

/** How long the agent itself was at work: while it waited for the person, it wasn't. */
function workedMs(parts: readonly MessagePart[], durationMs: number | null): number | null {
  // Those of one step wait at the same time.
  const waits = new Map<string, number>();
  for (const part of parts) {
    if (part.type !== 'tool-call' || !waitedForPerson(part)) continue;
    const { step = part.toolCallId, durationMs: wait = 0 } = part.artifact ?? {};
    waits.set(step, Math.max(wait, waits.get(step) ?? 0));
  }
  return durationMs && [...waits.values()].reduce((rest, wait) => Math.max(0, rest - wait), durationMs);
}

interface Circumstances extends Pick<StepPlace, 'state' | 'context' | 'browserHandover'> {
  readonly awaiting: boolean;
  /** The call that the pending decision is about. */
  readonly decisionCall: string | null;
}

const isWork = (part: MessagePart) => part.type === 'tool-call' && !isCompactionPart(part);

const hasStep = (part: MessagePart): part is TextPart | ToolCallPart => isWork(part) || saysSomething(part);

/** What happened up to the last tool call; the text after it is the answer. */
function stepsOfTurn(
  parts: readonly MessagePart[],
  folds: SpecFolds,
  { awaiting, decisionCall, ...circumstances }: Circumstances,
): TurnStep[] {
  const end = parts.findLastIndex(isWork) + 1;
  const continued = continuedAfter(parts);
  const occurrences = new Map<string, number>();
  return parts.slice(0, end).flatMap((part, index) => {
    if (!hasStep(part) || folds.hidden.has(index)) return [];
    const call = part.type === 'tool-call' ? part : null;
    const occurrence = occurrences.get(call?.toolCallId ?? '') ?? 0;
    if (call) occurrences.set(call.toolCallId, occurrence + 1);
    const step = cachedStep(part, {
      index,
      key: call ? toolStepKey(call.toolCallId, occurrence) : `text:${index}`,
      continued: continued[index] === true,
      awaiting: awaiting && (call?.toolCallId === decisionCall || call?.toolName === 'question'),
      ...circumstances,
    });
    const fold = folds.at.get(index);
    return fold ? foldedStep(step, fold) : step;
  });
}
