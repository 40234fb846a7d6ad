import type { TurnStep } from '../steps/turn-step.ts';
import type { StatusLineState } from './status-line-state.ts';
import type { WebSource } from './web-source.ts';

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
