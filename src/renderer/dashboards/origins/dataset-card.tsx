/*
 * Shows a dataset as a card: its title, grade, version and row count, then the steps it was made
 * by, its sources and, if asked for, its columns. Each list is left out with its heading when it
 * is empty. The sources are worked out from the spec and the dataset together, while their parts
 * come from a context by the dataset's id. semanticWord puts each column's semantic into words.
 */
import './origins.css';
import { useContext } from 'react';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { countRows, currencySign } from '../formatting/units.ts';
import { DatasetPartsContext } from '../view-services.ts';
import { GradeBadge } from './grades.tsx';
import { datasetSources, type ShownDataset } from './provenance.ts';
import { SourceItem } from './sources.tsx';

interface DatasetCardProps {
  /**
   * Needed only to find the dataset's sources.
   */
  readonly spec: ShownSpec;
  readonly dataset: ShownDataset;
  /** Lists them, too. */
  readonly columns?: boolean;
}

/** What a dataset is and where it was taken from. */
export function DatasetCard({ spec, dataset, columns = false }: DatasetCardProps) {
  // Version and rows are tested for being there, not for being truthy, so a dataset with 0 rows
  // still says so.
  const { id, title, grade, version, rows, recipe } = dataset;
  // The same parts go to every source of this dataset.
  const parts = useContext(DatasetPartsContext)[id];
  const sources = datasetSources(spec, dataset);
  return (
    <section className="dataset" data-dataset={id}>
      <div>
        <strong>{title || 'Набор данных'}</strong> <GradeBadge grade={grade} />
        {version !== undefined && ` · версия ${version}`}
        {typeof rows === 'number' && ` · ${countRows(rows)}`}
      </div>
      {recipe.length > 0 && (
        <>
          <h3>Как получено</h3>
          <ol>
            {recipe.map((step, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
              <li key={place}>{step}</li>
            ))}
          </ol>
        </>
      )}
      {sources.length > 0 && (
        <>
          <h3>{sources.length === 1 ? 'Источники' : 'Источники — связаны в один набор'}</h3>
          <ul className="sources">
            {sources.map((source) => (
              <SourceItem key={source.id} source={source} parts={parts} />
            ))}
          </ul>
        </>
      )}
      {columns && dataset.columns.length > 0 && (
        <>
          <h3>Столбцы</h3>
          <ul className="dataset-columns">
            {dataset.columns.map((column) => (
              <li key={column.id}>
                {column.title} <em>{semanticWord(column.semantic)}</em>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}

/**
 * Needs a word for each grain a date can have, as semanticWord looks them up without a fallback.
 */
const GRAIN_WORDS = { day: 'дата', week: 'неделя', month: 'месяц', quarter: 'квартал', year: 'год' } as const;

/** What a column holds. */
function semanticWord(semantic: Semantic): string {
  // There is no default: a new kind of semantic needs a case here, or the function would return
  // undefined.
  switch (semantic.t) {
    case 'count':
      // The filter drops a missing unit along with its comma: "количество, заказ" with one,
      // "количество" without.
      return ['количество', semantic.unit].filter(Boolean).join(', ');
    case 'number':
      return ['число', semantic.unit].filter(Boolean).join(', ');
    case 'money':
      // Without a currency code the sign is an empty text, which the filter drops as well, leaving
      // "деньги".
      return ['деньги', currencySign(semantic.currency)].filter(Boolean).join(', ');
    case 'percent':
      return 'доля, %';
    case 'pp':
      return 'изменение доли, п.п.';
    case 'date':
      return GRAIN_WORDS[semantic.grain];
    case 'category':
      return 'категория';
    case 'region':
      return 'место';
    case 'text':
      return 'текст';
  }
}
