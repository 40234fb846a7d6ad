import { attachedFileOf, SENDING_METADATA, TAKES_LIBRARY_FILE } from '../../../contract/tool-names.ts';
import { firstText } from '../../../shared/first-text.ts';
import { shownName } from '../../../shared/hidden-characters.ts';
import { readRefusal } from '../../connectors/connector-refusal.ts';
import { sameItems } from '../../state/unchanged.ts';
import type { MessagePart, TextPart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { type BrowserHandover, type BrowserPlace, browserPlace, handoverLineOf } from './browser-step.ts';
import { cellFailure, failureReason } from './failure-reason.ts';
import { browserHeadline, browserOutcome } from './outcome-words.ts';
import { type ActionKind, actionOf } from './wording/action-kinds.ts';
import { OUTLIVES_ITS_TURN } from './wording/office-tools.ts';
import { facts, text } from './wording/phrases.ts';
import { describeTool, isFailed, remarkLabel, stepLabel, toldLabel } from './wording/step-wording.ts';
import type { StepFact, StepStatus, StepTally, WordingContext } from './wording/tool-wording.ts';

/** One thing that happened on the way to an answer: a tool call, or what was said between two of them. */
export interface TurnStep {
  /** Unlike the other steps' of its answer, and the same for as long as the answer lives. */
  readonly key: string;
  /** Of its part among the answer's parts. */
  readonly index: number;
  readonly kind: 'tool' | 'remark';
  readonly status: StepStatus;
  readonly label: string;
  readonly object: string | null;
  readonly tally: StepTally | null;
  /** Why it failed, for the person. */
  readonly reason: string | null;
  readonly facts: readonly StepFact[];
  readonly subtask: SubtaskRef | null;
  readonly browser: BrowserPlace | null;
  readonly action: ActionKind | null;
  /** Never gathered with others. */
  readonly solo: boolean;
  /** It stands for this many refused attempts to show a dashboard. */
  readonly checks?: number;
}

interface SubtaskRef {
  /** The subtask's own engine session. */
  readonly session: string | null;
  readonly durationMs: number | null;
}

/** Where a step stands in its answer. */
export interface StepPlace {
  readonly index: number;
  readonly key: string;
  readonly state: TurnState;
  readonly context: WordingContext;
  /** The answer went on after this part. */
  readonly continued: boolean;
  /** The person is asked about this very call. */
  readonly awaiting: boolean;
  /** What the chat's browser waits for the person to do. */
  readonly browserHandover: BrowserHandover;
}

/** How an answer stands as a whole. */
export type TurnState = 'running' | 'stopped' | 'failed' | 'done';

interface BuiltStep {
  readonly step: TurnStep;
  readonly circumstances: readonly unknown[];
}

const built = new WeakMap<TextPart | ToolCallPart, BuiltStep>();

/** The step of a part: the same object as before unless something that it depends on has changed. */
export function cachedStep(part: TextPart | ToolCallPart, place: StepPlace): TurnStep {
  const circumstances = circumstancesOf(part, place);
  const known = built.get(part);
  if (known && sameItems(known.circumstances, circumstances)) return known.step;
  const step = buildStep(part, place);
  built.set(part, { step, circumstances });
  return step;
}

/** Everything besides the part itself; a call that has its outcome depends on less. */
function circumstancesOf(part: TextPart | ToolCallPart, place: StepPlace): readonly unknown[] {
  const { index, key, state, context, continued, awaiting, browserHandover } = place;
  if (part.type === 'text') return [index, key];
  const title = context.documents.get(text(part.args, 'documentId') ?? '');
  const settled = [index, key, context.connectors, title, hasFailed(part) && continued];
  return part.result === undefined ? [...settled, state, awaiting, browserHandover] : settled;
}

export const buildStep = (part: TextPart | ToolCallPart, place: StepPlace): TurnStep =>
  part.type === 'text' ? remarkStep(part, place) : toolStep(part, place);

export function toolStep(part: ToolCallPart, place: StepPlace): TurnStep {
  const { toolName, args, result, isError, artifact } = part;
  const { index, key, state, context } = place;
  const handover = state === 'running' ? handoverLineOf(toolName, place.browserHandover) : null;
  const status = statusAt(part, place, handover !== null);
  const done = status === 'done';

  const browser = browserPlace(part);
  const headline = browser && done ? browserHeadline(part) : null;
  const wording = describeTool(toolName, args, context, browser?.site, result);
  const refused = readRefusal(toolName, result, isError) !== null;
  const file = done && TAKES_LIBRARY_FILE.has(toolName) ? attachedFileOf(artifact?.metadata) : null;

  return {
    key,
    index,
    kind: 'tool',
    status,
    label:
      toldLabel({ wording, refused, handover: status === 'waiting' ? handover : null, headline, file }) ??
      stepLabel(wording, status, {
        goesOn: OUTLIVES_ITS_TURN.has(toolName) || artifact?.metadata?.[SENDING_METADATA] === true,
        turnStopped: state === 'stopped',
      }),
    object: wording.object,
    tally: wording.tally,
    reason: isFailed(status) && !refused ? (cellFailure(part) ?? failureReason(result)) : null,
    facts: file ? [...wording.facts, ...facts(['Файл', shownName(file.name)])] : wording.facts,
    subtask: subtaskOf(part),
    browser: browser && headline ? { ...browser, sign: headline.sign } : browser,
    action: actionOf(toolName, browserOutcome(part)),
    solo: toolName === SUBTASK_TOOL,
  };
}

/** To the engine, a cell that ended badly is a call like any other. */
const hasFailed = (part: ToolCallPart) => part.isError === true || cellFailure(part) !== null;

function statusAt(part: ToolCallPart, { state, continued, awaiting }: StepPlace, handedOver: boolean): StepStatus {
  if (part.artifact?.interrupted) return 'cancelled';
  if (hasFailed(part)) return continued ? 'failed-continued' : 'failed-final';
  if (part.result !== undefined) return 'done';
  // The program or the engine may have ended in the middle of it.
  if (state !== 'running') return 'cancelled';
  return awaiting || handedOver ? 'waiting' : 'running';
}

const SUBTASK_TOOL = 'task';

function subtaskOf({ toolName, artifact }: ToolCallPart): SubtaskRef | null {
  if (toolName !== SUBTASK_TOOL) return null;
  return { session: firstText(artifact?.metadata?.sessionId), durationMs: artifact?.durationMs ?? null };
}

/** What the agent said between two calls. */
const remarkStep = ({ text }: TextPart, { index, key }: StepPlace): TurnStep => ({
  key,
  index,
  kind: 'remark',
  status: 'done',
  label: remarkLabel(text),
  object: null,
  tally: null,
  reason: null,
  facts: [],
  subtask: null,
  browser: null,
  action: null,
  solo: false,
});

/** `occurrence` counts the steps before it that have the same call id. */
export const toolStepKey = (toolCallId: string, occurrence = 0) => `tool:${toolCallId}#${occurrence}`;

/** For each part, whether the answer went on after it: with text, or with calls that were made later. */
export function continuedAfter(parts: readonly MessagePart[]): readonly boolean[] {
  const continued: boolean[] = [];
  const laterCalls = new Set<string | undefined>();
  let laterText = false;
  for (const part of parts.toReversed()) {
    const step = part.type === 'tool-call' ? part.artifact?.step : undefined;
    const madeTogether = step !== undefined && laterCalls.has(step) ? 1 : 0;
    continued.push(laterText || laterCalls.size > madeTogether);
    if (part.type === 'tool-call') laterCalls.add(step);
    else laterText ||= saysSomething(part);
  }
  return continued.reverse();
}

export const saysSomething = (part: MessagePart) =>
  part.type === 'text' && (part.lifted?.markdown ?? part.text).trim() !== '';
