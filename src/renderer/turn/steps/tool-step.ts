/*
 * Builds the step for one part of an answer, either a remark or a tool call. For a call, the
 * status is settled first, from the part and its place, because the headline, the file, the
 * failure reason and the label all depend on it. The label is then the first special wording that
 * applies, or else the plain one from the tool's own wording. Nothing is remembered between calls.
 */
import { attachedFileOf, type LibraryFileRef, TAKES_LIBRARY_FILE } from '../../../contract/tool-names.ts';
import { firstText } from '../../../shared/first-text.ts';
import type { TextPart, ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnState } from '../view/turn-view.ts';
import { actionOf } from './action-kinds.ts';
import { type Headline, spiritHeadline } from './browser-answer.ts';
import { browserPlace } from './browser-place.ts';
import { readRefusal } from './connector-refusal.ts';
import { describeTool } from './describe-tool.ts';
import { failureReason } from './failure-reason.ts';
import { type BrowserHandover, handoverLineOf } from './handover-line.ts';
import { remarkLabel } from './remark-label.ts';
import { isFailed, refusedLabel, stepLabel } from './step-label.ts';
import { stepOutput } from './step-output.ts';
import type { ToolWording, WordingContext } from './tool-wording.ts';
import type { StepStatus, SubtaskRef, TurnStep } from './turn-step.ts';
import { capitalized, facts, quoted } from './wording/phrases.ts';

/** Where a step stands in its answer. */
export interface StepPlace {
  readonly index: number;
  /**
   * `toolStepKey` makes such keys for calls: the id "call" with one earlier occurrence gives
   * "tool:call#1", so a repeated id still has its own key.
   */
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

/** `occurrence` counts the steps before it that have the same call id. */
export const toolStepKey = (toolCallId: string, occurrence = 0) => `tool:${toolCallId}#${occurrence}`;

export const buildStep = (part: TextPart | ToolCallPart, place: StepPlace): TurnStep =>
  part.type === 'text' ? remarkStep(part, place) : toolStep(part, place);

export function toolStep(part: ToolCallPart, place: StepPlace): TurnStep {
  const { toolName, args, result, isError, artifact } = part;
  const { index, key, state, context } = place;
  // Looked up only while the turn runs. Its presence can make the status `waiting`, and its words
  // reach the label only if that happened, so a call that already has a result or an error keeps
  // its own label.
  const handover = state === 'running' ? handoverLineOf(toolName, place.browserHandover) : null;
  const status = statusAt(part, place, handover !== null);
  const done = status === 'done';

  const browser = browserPlace(part);
  const headline = browser && done ? spiritHeadline(stepOutput(result)) : null;
  const wording = describeTool(toolName, args, context, browser?.site, result);
  // A refusal replaces the label and leaves `reason` null, so the failure is not explained twice.
  const refused = readRefusal(toolName, result, isError) !== null;
  const file = done && TAKES_LIBRARY_FILE.has(toolName) ? attachedFileOf(artifact?.metadata) : null;

  return {
    key,
    index,
    kind: 'tool',
    status,
    label:
      toldLabel({ wording, refused, handover: status === 'waiting' ? handover : null, headline, file }) ??
      stepLabel(wording, status, state === 'stopped'),
    object: wording.object,
    tally: wording.tally,
    reason: isFailed(status) && !refused ? failureReason(result) : null,
    facts: file ? [...wording.facts, ...facts(['Файл', file.name])] : wording.facts,
    subtask: subtaskOf(part),
    browser: browser && headline ? { ...browser, sign: headline.sign } : browser,
    action: actionOf(toolName),
    solo: toolName === SUBTASK_TOOL,
  };
}

function statusAt(
  { isError, result, artifact }: ToolCallPart,
  { state, continued, awaiting }: StepPlace,
  handedOver: boolean,
): StepStatus {
  // The order of these checks is the rule: an interrupted call is cancelled even if it also
  // carries an error or a result, and an error outranks a result.
  if (artifact?.interrupted) return 'cancelled';
  if (isError) return continued ? 'failed-continued' : 'failed-final';
  // Compared with undefined, not by truthiness: an empty string is an outcome too.
  if (result !== undefined) return 'done';
  // The program or the engine may have ended in the middle of it.
  if (state !== 'running') return 'cancelled';
  // Reached only by a call without an outcome in a running turn.
  return awaiting || handedOver ? 'waiting' : 'running';
}

interface Told {
  readonly wording: ToolWording;
  readonly refused: boolean;
  readonly handover: string | null;
  readonly headline: Headline | null;
  readonly file: LibraryFileRef | null;
}

/** What says more than the tool's own words. */
function toldLabel({ wording, refused, handover, headline, file }: Told): string | null {
  // First, since a refused call should not be told by its usual failure label.
  if (refused) return refusedLabel(wording);
  if (handover) return handover;
  if (headline) return capitalized(headline.text);
  // Without a file this yields null, which lets `??` in `toolStep` fall through to `stepLabel`.
  return file && `Orvanta взял файл ${quoted(file.name)}`;
}

const SUBTASK_TOOL = 'task';

function subtaskOf({ toolName, artifact }: ToolCallPart): SubtaskRef | null {
  if (toolName !== SUBTASK_TOOL) return null;
  // Read from the artifact alone, so a subtask that still runs can already have its session.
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
