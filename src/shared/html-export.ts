import type { ArtifactRecordColumn } from '../contract/artifacts.ts';

/**
 * What the page that people send to each other holds, besides its viewer: the program writes it, the viewer reads it.
 * Each part is a script element of its own that no browser runs, found by its id.
 */
export interface HtmlExportPayload {
  /** As the server gave it, with its slices' results. */
  readonly spec: unknown;
  readonly version: number;
  /** The moment of the export, in UTC. */
  readonly snapshotAt: string;
  /** Empty when rows are withheld. */
  readonly datasets: readonly HtmlExportDataset[];
  readonly withheld: WithheldRows | null;
}

export interface HtmlExportDataset {
  readonly id: string;
  readonly version: number;
  readonly title: string;
  readonly columns: readonly ArtifactRecordColumn[];
  /** What the page's SQL engine calls it. */
  readonly table: string;
  /** The id of the element that holds its rows: a Parquet file in base64. */
  readonly element: string;
}

/** Why the page is without the rows behind its numbers. */
export type WithheldRows =
  /** The person wanted it so. */
  | 'requested'
  | 'no_datasets'
  /** By the administrator. */
  | 'forbidden'
  | 'not_allowed'
  | 'too_large';

/** The payload, as JSON. */
export const HTML_EXPORT_PAYLOAD_ID = 'orvanta-export';
/** The SQL engine's files, gzipped, in base64. */
export const HTML_EXPORT_ENGINE_WORKER_ID = 'orvanta-engine-worker';
export const HTML_EXPORT_ENGINE_WASM_ID = 'orvanta-engine-wasm';

/** The largest page, in bytes. */
export const HTML_EXPORT_MAX_BYTES = 50 * 1024 * 1024;

/** What the build makes for the page, in a folder of its own. */
export const VIEWER_FILES = {
  js: 'viewer.js',
  css: 'viewer.css',
  engineWorkerGz: 'engine-worker.js.gz',
  engineWasmGz: 'engine.wasm.gz',
} as const;
