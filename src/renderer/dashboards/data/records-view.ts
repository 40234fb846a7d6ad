import type { ArtifactRecordsMeasure, ArtifactRecordsView } from '../../../contract/artifacts.ts';
import { isOtherBucket } from '../../../dashboard-spec/charts/chart-labels.ts';
import { type Result, refusal } from '../../../shared/result.ts';
import { formatNumber, storedNumber } from '../formatting/numbers.ts';
import { countOf } from '../formatting/units.ts';
import type { PointRecord } from '../view-services.ts';
import { type PageQuery, PageRefusal, type RecordsSource, type TableColumn } from './records-source.ts';
import { storedColumn } from './stored-column.ts';
import { UNREACHABLE } from './use-reading.ts';

/** The server's own column, which tells where a record stands in its file. */
const SOURCE_ROW = '_src';

export const recordColumns = ({ columns }: ArtifactRecordsView): readonly TableColumn[] =>
  columns.map(({ name, type }) => storedColumn(name, name === SOURCE_ROW ? 'Строка файла' : name, type));

/** Rows that the server arranges. */
export function serverRows(
  columns: readonly TableColumn[],
  fetch: (query: PageQuery) => Promise<Result<ArtifactRecordsView>>,
  onView: (view: ArtifactRecordsView) => void,
): RecordsSource {
  return {
    columns,
    async page(query) {
      const answer = await fetch(query).catch(() => refusal(UNREACHABLE));
      if (!answer.ok) throw new PageRefusal(answer.reason);
      const { rows, total } = answer.value;
      onView(answer.value);
      return { rows: rows.map((cells, place) => ({ key: query.offset + place, cells })), total };
    },
    position: async () => null,
  };
}

/** How many records stand behind the points, and whether they add up to what the chart shows. */
export function pointSummary({ point }: ArtifactRecordsView, points: readonly PointRecord[]): string {
  const head = countOf(point.records, ['запись', 'записи', 'записей']);
  if (hasOwnBucket(points, point)) return `${head} без «Прочего»: его график сложил из мелких частей`;
  const compared = point.measures.filter(({ matches }) => matches !== null);
  const measure = compared.find(({ agg }) => agg !== 'count') ?? compared[0];
  if (!measure || measure.records === null) return head;
  const what = measure.agg === 'sum' ? 'сумма' : measure.title;
  const shown = measure.point === null ? '' : ` (на графике ${figureOf(measure, measure.point)})`;
  const verdict = measure.matches ? 'совпадает с точкой' : `не совпадает с точкой${shown}`;
  return `${head}, ${what} ${figureOf(measure, measure.records)} — ${verdict}`;
}

/** A sum is one that the reader can check, to the last digit. */
const figureOf = ({ agg }: ArtifactRecordsMeasure, value: number) =>
  agg === 'avg' ? formatNumber(value, 2, { trimZeros: true }) : storedNumber(value);

/** What a chart has folded into «Прочее» by itself has no records under that name. */
function hasOwnBucket(points: readonly PointRecord[], { records, measures }: ArtifactRecordsView['point']): boolean {
  if (!points.some((point) => Object.values(point).some(isOtherBucket))) return false;
  if (records === 0) return true;
  return measures.some(({ id, agg, point: known }) => {
    if (known === null || (agg !== 'sum' && agg !== 'count')) return false;
    const shown = points.reduce((sum, point) => sum + Number(point[id] ?? 0), 0);
    return Math.abs(shown - known) > 1e-6 * Math.abs(shown);
  });
}
