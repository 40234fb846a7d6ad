import type { RecordsSource } from '../renderer/dashboards/data/records-source.ts';
import {
  HTML_EXPORT_ENGINE_WASM_ID,
  HTML_EXPORT_ENGINE_WORKER_ID,
  type HtmlExportDataset,
} from '../shared/html-export.ts';
import { datasetTableSource } from './dataset-table-source.ts';
import { readEmbeddedBlock, readGzippedBlock } from './embedded-blocks.ts';
import { startEngine } from './engine/start-engine.ts';

export interface EmbeddedTable {
  readonly dataset: HtmlExportDataset;
  readonly source: RecordsSource;
}

/** Starts the page's SQL engine with all datasets that the page carries. */
export async function openEmbeddedData(datasets: readonly HtmlExportDataset[]): Promise<EmbeddedTable[]> {
  const [worker, wasm, ...files] = await Promise.all([
    readGzippedBlock(HTML_EXPORT_ENGINE_WORKER_ID),
    readGzippedBlock(HTML_EXPORT_ENGINE_WASM_ID),
    ...datasets.map(({ element }) => readEmbeddedBlock(element)),
  ]);
  const tables = datasets.map((dataset, place) => ({ ...dataset, parquet: files[place]!.buffer }));
  const port = await startEngine({ worker, wasm }, tables);
  return datasets.map((dataset) => ({ dataset, source: datasetTableSource(port, dataset) }));
}
