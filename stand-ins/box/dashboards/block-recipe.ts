import type { ArtifactRecipeStep, ArtifactRecipeView } from '../../../src/contract/artifacts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Slice, SliceMeasure } from './slice.ts';
import { DATASET_VERSION, type Dataset } from './stored-datasets.ts';

const AGGREGATE_WORDS: Readonly<Record<SliceMeasure['agg'], string>> = {
  sum: 'сумма',
  count: 'число записей',
  count_distinct: 'число разных значений',
  avg: 'среднее',
  min: 'наименьшее',
  max: 'наибольшее',
  median: 'медиана',
  p25: 'нижний квартиль',
  p75: 'верхний квартиль',
};

/** How the numbers of a slice were made from the files. */
export function blockRecipe(database: BoxDatabase, dataset: Dataset, slice: Slice): ArtifactRecipeView {
  const { id, title: name, origin, steps, code, rows } = dataset;
  const files = database
    .all<{ name: string | null; versionAtMs: number | null; deleted: number }>(
      `SELECT name, version_ms AS versionAtMs, files.id IS NULL OR trashed_ms IS NOT NULL AS deleted
       FROM dataset_files LEFT JOIN files ON files.id = file_id WHERE dataset_id = ?`,
      id,
    )
    .map((file): ArtifactRecipeStep => ({ kind: 'file', ...file, deleted: file.deleted === 1 }));
  return {
    dataset: { id, version: DATASET_VERSION, name, base: origin === 'file' },
    steps: [
      ...files,
      ...steps,
      { kind: 'dataset', name, rows: rows.length, note: null },
      { kind: 'slice', lines: sliceInWords(slice) },
    ],
    code,
  };
}

function sliceInWords({ filter, group_by, measures, limit }: Slice): string[] {
  const list = (columns: readonly string[]) => [...new Set(columns)].map((column) => `«${column}»`).join(', ');
  const filtered = filter.flatMap(({ any }) => any.map(({ column }) => column));
  const counted = measures.map(({ agg, column }) => AGGREGATE_WORDS[agg] + (column ? ` «${column}»` : ''));
  return [
    filtered.length > 0 ? `Отбор по колонкам: ${list(filtered)}` : 'Отбор: все строки набора',
    ...(group_by.length > 0 ? [`Группировка: ${list(group_by.map(({ column }) => column))}`] : []),
    ...(counted.length > 0 ? [`Считается: ${counted.join('; ')}`] : []),
    ...(limit === undefined ? [] : [`Строк не больше: ${limit}`]),
  ];
}
