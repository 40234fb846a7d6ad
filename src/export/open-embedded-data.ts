/*
 * Opens the datasets embedded in the page as tables that can be paged and sorted. The engine's
 * script and module and the Parquet files are read from data elements, the engine is started with
 * them, and each dataset gets a source that queries the one shared port. Inside the engine columns
 * go by their place; their real names come back only as titles.
 */
import { base64ByteLength, base64ToBytes } from '../contract/base64-text.ts';
import { engineRecordsSource } from '../dashboard-spec/records/engine-records-source.ts';
import { type QueriedDataset, type RecordsFilters, visibleColumns } from '../dashboard-spec/records/records-sql.ts';
import type { RecordsSource } from '../renderer/dashboards/data/records-source.ts';
import { storedColumn } from '../renderer/dashboards/data/stored-column.ts';
import {
  HTML_EXPORT_ENGINE_WASM_ID,
  HTML_EXPORT_ENGINE_WORKER_ID,
  type HtmlExportDataset,
} from '../shared/html-export.ts';
import { engineColumnName } from './engine/parquet-table.ts';
import type { EnginePort } from './engine/query-port.ts';
import { startEngine } from './engine/start-engine.ts';
import { takeBreath } from './take-breath.ts';

export interface EmbeddedTable {
  readonly dataset: HtmlExportDataset;
  readonly source: RecordsSource;
}

/** Starts the page's SQL engine with all datasets that the page carries. */
export async function openEmbeddedData(datasets: readonly HtmlExportDataset[]): Promise<EmbeddedTable[]> {
  // Only visible columns are loaded into the engine. A dataset left with none is dropped: its
  // block isn't read, and it gets no table.
  const shown = datasets
    .map((dataset) => ({ ...dataset, columns: visibleColumns(dataset) }))
    .filter(({ columns }) => columns.length > 0);
  // The engine's two blocks come first and the files follow in the order of the shown datasets,
  // which is how they are matched below. One missing block fails the whole opening.
  const [worker, wasm, ...files] = await Promise.all([
    readGzippedBlock(HTML_EXPORT_ENGINE_WORKER_ID),
    readGzippedBlock(HTML_EXPORT_ENGINE_WASM_ID),
    ...shown.map(({ element }) => readEmbeddedBlock(element)),
  ]);
  const tables = shown.map((dataset, place) => ({ ...dataset, parquet: files[place]!.buffer }));
  // This hands the module's buffer over to the worker, so it can't be used again afterwards.
  const port = await startEngine({ worker, wasm }, tables);
  return shown.map((dataset) => ({ dataset, source: tableSource(port, dataset) }));
}

const filters: RecordsFilters = new Map();

/** The rows of one table of the engine. */
export function tableSource(port: EnginePort, { table, columns }: QueriedDataset): RecordsSource {
  // These names must match those that loadParquetTable gave, so the columns have to keep the order
  // they were loaded in: "Name" and "name" become column_0 and column_1.
  const named = columns.map(({ type }, place) => ({ name: engineColumnName(place), type }));
  const { page, position } = engineRecordsSource(port, { table, columns: named });
  return {
    columns: columns.map(({ name, type }, place) => storedColumn(engineColumnName(place), name, type)),
    // The empty filters come last and replace those a query may bring.
    page: (query) => page({ ...query, filters }),
    position: (key, { sort }) => position(key, { sort, filters }),
  };
}

/** Whole groups of four digits. */
const PIECE_LENGTH = 4 * 1024 * 1024;

/** The bytes of a data element that holds them in base64. */
async function readEmbeddedBlock(id: string): Promise<Uint8Array<ArrayBuffer>> {
  const text = document.getElementById(id)?.textContent.trim();
  if (!text) throw new Error(`Embedded block ${id} is missing`);
  // Sized for the whole text beforehand, so that each piece is written straight to its place.
  const bytes = new Uint8Array(base64ByteLength(text));
  for (let start = 0; start < text.length; start += PIECE_LENGTH) {
    // A piece of whole groups decodes by itself, and padding can stand only in the last one. The
    // piece at digit 8,388,608 goes to byte 6,291,456.
    bytes.set(base64ToBytes(text.slice(start, start + PIECE_LENGTH)), (start / 4) * 3);
    await takeBreath();
  }
  return bytes;
}

async function readGzippedBlock(id: string): Promise<ArrayBuffer> {
  const packed = new Blob([await readEmbeddedBlock(id)]);
  return new Response(packed.stream().pipeThrough(new DecompressionStream('gzip'))).arrayBuffer();
}
