import type { ArtifactRecordColumn, ArtifactRecordsView } from '../../../contract/artifacts.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import { formatNumber } from '../formatting/numbers.ts';
import type { TableColumn } from './records-source.ts';

const SEMANTICS: Readonly<Record<ArtifactRecordColumn['type'], Semantic>> = {
  string: { t: 'text' },
  boolean: { t: 'text' },
  integer: { t: 'number' },
  number: { t: 'number' },
  date: { t: 'date', grain: 'day' },
  timestamp: { t: 'date', grain: 'day' },
};

/** The server's own column, which tells where a record stands in its file. */
const SOURCE_ROW = '_src';

export const recordColumns = ({ columns }: ArtifactRecordsView): readonly TableColumn[] =>
  columns.map(({ name, type }) => ({
    id: name,
    title: name === SOURCE_ROW ? 'Строка файла' : name,
    semantic: SEMANTICS[type],
  }));

/** How many records stand behind the points, and whether they add up to what the chart shows. */
export function pointSummary({ point }: ArtifactRecordsView): string {
  const head = `${formatNumber(point.records, 0)} ${pluralRu(point.records, ['запись', 'записи', 'записей'])}`;
  const compared = point.measures.filter(({ matches }) => matches !== null);
  const measure = compared.find(({ agg }) => agg !== 'count') ?? compared[0];
  if (!measure || measure.records === null) return head;
  const what = measure.agg === 'sum' ? 'сумма' : measure.title;
  const shown = measure.point === null ? '' : ` (на графике ${formatNumber(measure.point)})`;
  const verdict = measure.matches ? 'совпадает с точкой' : `не совпадает с точкой${shown}`;
  return `${head}, ${what} ${formatNumber(measure.records)} — ${verdict}`;
}
