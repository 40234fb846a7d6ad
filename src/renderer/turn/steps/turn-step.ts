import type { RussianForms } from '../../../shared/plural-ru.ts';
import type { StepFact, StepTally } from './tool-wording.ts';

/** `waiting` is for the person; after a `failed-continued` step the answer went on. */
export type StepStatus = 'running' | 'waiting' | 'done' | 'cancelled' | 'failed-continued' | 'failed-final';

/** How an action on a page went, as the answer to it says. */
export type AnswerSign = 'done' | 'failed' | 'nothing' | 'person' | 'opened';

/** Where a browser step acted. */
export interface BrowserPlace {
  readonly tabId: string | null;
  /** The host, without "www". */
  readonly site: string | null;
  /** Pictures of the page, as data addresses. */
  readonly images: readonly string[];
  readonly sign?: AnswerSign;
}

export interface SubtaskRef {
  /** The subtask's own engine session. */
  readonly session: string | null;
  readonly durationMs: number | null;
}

/** How steps of one kind are counted together: «посмотрел 3 папки». */
export interface ActionKind {
  readonly key: string;
  readonly verb: string;
  readonly one: string;
  readonly many?: RussianForms;
  /** Counted as repetitions: «перешёл по ссылке 2 раза». */
  readonly repeats?: true;
}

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
