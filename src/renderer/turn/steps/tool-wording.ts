import type { ConnectorView } from '../../connectors/connector-view.ts';

/** One labelled line of a step's details. */
export interface StepFact {
  readonly label: string;
  /** Never empty; may hold several lines. */
  readonly value: string;
}

/** What a finished call counts towards when the work is summed up. */
export type StepTally =
  | { readonly kind: 'read'; readonly noun: 'document' | 'file' | 'page'; readonly object: string | null }
  | { readonly kind: 'changed'; readonly noun: 'document' | 'file'; readonly object: string | null }
  | { readonly kind: 'search'; readonly object: string | null }
  | { readonly kind: 'connector'; readonly connector: string }
  | { readonly kind: 'subtask' };

/** How a tool call is told to the person. */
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

/** What a wording reads besides the call itself. */
export interface WordingContext {
  readonly connectors: readonly ConnectorView[];
  /** Titles of Office documents by their ids. */
  readonly documents: ReadonlyMap<string, string>;
}
