/*
 * Adapts one dataset that the engine holds to the source that the data table reads. Pages and
 * positions come from engineRecordsSource over the given port; added here are column titles, a
 * semantic for each type and an empty set of filters.
 */
import { engineRecordsSource } from '../dashboard-spec/records/engine-records-source.ts';
import type { QueriedDataset, RecordsFilters } from '../dashboard-spec/records/records-sql.ts';
import type { Semantic } from '../dashboard-spec/spec-fields.ts';
import type { DatasetColumnType } from '../dashboard-spec/vocabulary.ts';
import type { RecordsSource } from '../renderer/dashboards/data/records-source.ts';
import type { EnginePort } from './engine/query-port.ts';

/**
 * A timestamp counts as text: the port answers it as a string such as 1969-12-31 10:00:05.
 */
const SEMANTICS: Record<DatasetColumnType, Semantic> = {
  integer: { t: 'number' },
  number: { t: 'number' },
  date: { t: 'date', grain: 'day' },
  boolean: { t: 'category' },
  string: { t: 'text' },
  timestamp: { t: 'text' },
};

const filters: RecordsFilters = new Map();

/** The rows of one embedded dataset. */
export function datasetTableSource(port: EnginePort, dataset: QueriedDataset): RecordsSource {
  const { columns, page, position } = engineRecordsSource(port, dataset);
  return {
    columns: columns.map(({ name, type }) => ({ id: name, title: name, semantic: SEMANTICS[type] })),
    page: (query) => page({ ...query, filters }),
    position: (key, { sort }) => position(key, { sort, filters }),
  };
}
