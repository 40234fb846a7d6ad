import type { SaveOutcome } from './file-dialog-outcomes.ts';
import type { WithheldRows } from './html-export.ts';
import type { Refusal, Success } from './result.ts';

/** One version of a dashboard that the server keeps. */
export interface DashboardTarget {
  readonly artifactId: string;
  readonly version: number;
}

/** `offline` marks what this device has kept, answered while the server can't be reached. */
export type KeptAnswer<Value> = (Success<Value> & { readonly offline?: true }) | Refusal;

/** The message says more than the reason. */
export type RecordsAnswer<Value> = Success<Value> | (Refusal & { readonly message?: string });

/** The records behind a block, arranged as the person sees them. */
export interface RecordsArrangement extends DashboardTarget {
  readonly block: string;
  readonly points?: readonly unknown[];
  readonly where?: readonly unknown[];
  readonly order?: { readonly column: string; readonly direction: 'asc' | 'desc' } | null;
}

export interface RecordsPageRequest extends RecordsArrangement {
  /** Names the list on the screen that shows the page: asked for its next one, it needs no answer to the last. */
  readonly list?: string | undefined;
  readonly offset?: number;
  readonly limit?: number;
}

export interface RecordsExportRequest extends RecordsArrangement {
  readonly title?: string;
}

export type RecordsSaveOutcome = SaveOutcome | { readonly state: 'refused'; readonly reason: string };

export interface ShownDashboard {
  readonly spec: unknown;
  readonly version: number;
}

export interface PicturePdfRequest extends ShownDashboard {
  /** Names it to whoever stops it. */
  readonly savingId?: string | undefined;
}

export interface DashboardPageExport extends ShownDashboard {
  readonly artifactId: string | null;
  /** With the rows behind the numbers, or the numbers alone. */
  readonly mode: 'rows' | 'aggregates';
}

export type DashboardPageSaveOutcome =
  | (Extract<SaveOutcome, { state: 'saved' }> & { readonly withheld: WithheldRows | null })
  | Exclude<SaveOutcome, { state: 'saved' }>;
