import type { JsonObject } from '../../../../contract/json-object.ts';
import type { ConnectorView } from '../../../connectors/connector-list.ts';

/** Puts the calls of one tool into words. */
export type Describe = (call: DescribedCall) => ToolWording;

export interface DescribedCall {
  readonly args: Readonly<JsonObject>;
  readonly context: WordingContext;
  /** The host of the page that a browser step acted on. */
  readonly site: string | null;
  readonly result: string | undefined;
}

/** The words for a tool call. */
export interface ToolWording {
  /** While the call runs or waits. */
  readonly present: string;
  /** Once it is done. */
  readonly past: string;
  /** What the call is about. */
  readonly object: string | null;
  readonly tally: StepTally | null;
  readonly facts: readonly StepFact[];
}

/** One labelled line of a step's details. */
export interface StepFact {
  readonly label: string;
  /** Never empty; may hold several lines. */
  readonly value: string;
  /** Written for a machine, where each blank counts. */
  readonly code?: true;
}

/** What a finished call counts towards when the work is summed up. */
export type StepTally =
  | { readonly kind: 'read'; readonly noun: 'document' | 'file' | 'page'; readonly object: string | null }
  | { readonly kind: 'changed'; readonly noun: 'document' | 'file'; readonly object: string | null }
  | { readonly kind: 'made'; readonly noun: 'file'; readonly object: string | null }
  | { readonly kind: 'search'; readonly object: string | null }
  | { readonly kind: 'connector'; readonly connector: string }
  | { readonly kind: 'subtask' };

/** What a wording reads besides the call itself. */
export interface WordingContext {
  readonly connectors: readonly ConnectorView[];
  /** Titles of Office documents by their ids. */
  readonly documents: ReadonlyMap<string, string>;
}

/** Of what is being done, and of what was done. */
export type Verbs = readonly [present: string, past: string];

/** `waiting` is for the person; after a `failed-continued` step the answer went on. */
export type StepStatus = 'running' | 'waiting' | 'done' | 'cancelled' | 'failed-continued' | 'failed-final';
