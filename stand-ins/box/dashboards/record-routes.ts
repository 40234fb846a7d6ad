/*
 * Serves what stands behind the numbers of a dashboard version: its records in pages or as a
 * workbook, the recipe of a block, and its datasets as Parquet files. Records and recipe start
 * from sourceOf, which goes from version to parsed spec to slice and dataset; recordsOf builds on
 * it and keeps recent results in a map that the requests share. A helper that cannot deliver
 * returns a ReadyReply, which the handler has to test for and pass on. Files leave through
 * handOver, which notes the export first.
 */
import { z } from 'zod';
import {
  artifactDatasetSnapshotsViewSchema,
  artifactRecipeViewSchema,
  artifactRecordsViewSchema,
} from '../../../src/contract/artifacts.ts';
import type { ExportEvent } from '../../../src/contract/data-policy.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import {
  type RecordsArrangement,
  recordsArrangementSchema,
  recordsQuerySchema,
} from '../../../src/dashboard-spec/records/record-requests.ts';
import { sliceTarget } from '../../../src/dashboard-spec/slices/slice-targets.ts';
import { parseArtifactSpecV2, READ_OPTIONS_V2 } from '../../../src/dashboard-spec/version-2/parse-spec-v2.ts';
import { createRecentMap } from '../../../src/shared/recent-map.ts';
import type { Routes } from '../../local-server.ts';
import { noteExport, readDataPolicy } from '../application/data-policy-routes.ts';
import type { BoxParts } from '../box-parts.ts';
import { type Asked, ReadyReply, sendBytes } from '../checked-routes.ts';
import { blockRecipe } from './block-recipe.ts';
import { type Records, recordsBehind } from './records.ts';
import { refuseDashboard } from './refuse-dashboard.ts';
import { sliceMisfits } from './slice-misfits.ts';
import { createStoredDashboards } from './stored-dashboards.ts';
import { type Dataset, datasetsOf } from './stored-datasets.ts';
import { datasetFile, recordsWorkbook } from './table-files.ts';

const VERSION = `/${WIRE_VERSION}/artifacts/{artifactId}/versions/{n}`;
const WORKBOOK_MAX_ROWS = 100_000;
/**
 * Kept small because an entry holds its whole list of rows, not just the page that was asked for.
 */
const MOST_ARRANGED = 10;
const XLSX = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
const PARQUET = 'application/vnd.apache.parquet';

/**
 * Just the parts that the helpers need, so that handlers with different bodies and queries can all
 * pass their request on.
 */
type VersionRequest = Pick<Asked<unknown, unknown, { readonly id: string }>, 'person' | 'params'>;

/** What lies behind the numbers of a dashboard. */
export function recordRoutes({ database, routes }: BoxParts): Routes {
  const dashboards = createStoredDashboards(database);
  const versionOf = ({ person, params }: VersionRequest) => dashboards.versionAt(person.id, params);

  /** The slice behind a block, and the dataset that it counts on. */
  const sourceOf = (asked: VersionRequest, block: string) => {
    const version = versionOf(asked);
    if (!version) return refuseDashboard('not_found');
    // From here on the refusals differ by cause: a spec that does not parse gives
    // records_unavailable, a block that leads to no slice gives invalid_request with the reason.
    const parsed = parseArtifactSpecV2(version.spec, READ_OPTIONS_V2);
    if (!parsed.ok) return refuseDashboard('records_unavailable');
    const target = sliceTarget(parsed.spec, block);
    if (!target.ok) return refuseDashboard('invalid_request', [{ block, message: target.message }]);
    // The `!` relies on sliceTarget naming a slice of this very spec whenever it is ok.
    const slice = parsed.spec.slices[target.slice]!;
    const dataset = datasetsOf(database, asked.person.id, version.spec).kept.find(({ id }) => id === slice.dataset);
    // A replaced file may lack a column.
    if (!dataset || sliceMisfits(slice, dataset).length > 0) return refuseDashboard('records_unavailable');
    return { versionId: version.id, slice, dataset };
  };
  /** Of a large table each page would otherwise take as long as sorting it. */
  const recentlyArranged = createRecentMap<string, Records>(MOST_ARRANGED);
  const recordsOf = (asked: VersionRequest, { block, points, where, order }: RecordsArrangement) => {
    const source = sourceOf(asked, block);
    if (source instanceof ReadyReply) return source;
    const { versionId, slice, dataset } = source;
    // Of a file's description only the totals are known.
    if (dataset.origin === 'passport') return refuseDashboard('records_unavailable');
    // This check and the one before it stand here and not in sourceOf, because the recipe route
    // uses sourceOf too and still answers for such slices and datasets.
    if (slice.correlation) return refuseDashboard('no_records_behind_point');
    // Offset and limit are left out, so the pages of one arrangement share an entry. sourceOf has
    // run before this, so version and dataset are looked up anew even if the records are then
    // found in the map.
    const key = JSON.stringify([versionId, block, points, where, order]);
    const records = recentlyArranged.get(key) ?? recordsBehind(slice, dataset, { points, where, order });
    recentlyArranged.set(key, records);
    // The rows are the same array that the map holds. Handlers must not sort or change it in
    // place, or later pages would come out wrong.
    return { dataset, ...records };
  };

  const handOver = (
    { person, params }: VersionRequest,
    kind: ExportEvent['kind'],
    { id: datasetId }: Dataset,
    rows: number,
    file: Uint8Array,
  ) => {
    // The path of the route supplies both parameters; `n` arrives as text and is noted as a
    // number.
    const [artifactId, version] = [params.artifactId!, Number(params.n)];
    noteExport(database, person.id, { kind, artifactId, version, datasetId, rows, bytes: file.length });
    // Any kind other than records_xlsx goes out as Parquet, so a further kind needs its own
    // content type here.
    return sendBytes(file, { 'content-type': kind === 'records_xlsx' ? XLSX : PARQUET });
  };

  return {
    [`POST ${VERSION}/records`]: routes.forPeople(
      { body: recordsQuerySchema, answer: artifactRecordsViewSchema },
      (asked) => {
        const records = recordsOf(asked, asked.body);
        if (records instanceof ReadyReply) return records;
        // The total is counted after filtering and before paging: of 108 rows, offset 100 and
        // limit 20 give a page of 8 rows and a total of 108.
        const { offset, limit } = asked.body;
        const { dataset, rows, point } = records;
        return {
          lineage: dataset.origin === 'file' ? 'rows' : 'dataset',
          dataset: { id: dataset.id, version: dataset.version, title: dataset.title },
          columns: dataset.columns,
          rows: rows.slice(offset, offset + limit),
          total: rows.length,
          offset,
          limit,
          point,
        };
      },
    ),
    [`POST ${VERSION}/records/xlsx`]: routes.forPeople({ body: recordsArrangementSchema }, (asked) => {
      const records = recordsOf(asked, asked.body);
      if (records instanceof ReadyReply) return records;
      // The policy is read on each request, so a change applies to the next export. Looking at
      // records page by page is not subject to this check.
      if (readDataPolicy(database).recordsExportForbidden) return refuseDashboard('forbidden_by_admin');
      const { dataset, rows } = records;
      // Too many rows are refused, not cut off; exactly 100,000 still pass.
      if (rows.length > WORKBOOK_MAX_ROWS) return refuseDashboard('too_many_records');
      const workbook = recordsWorkbook({ columns: dataset.columns, rows });
      return handOver(asked, 'records_xlsx', dataset, rows.length, workbook);
    }),
    [`GET ${VERSION}/recipe`]: routes.forPeople(
      { query: z.object({ block: z.string() }), answer: artifactRecipeViewSchema },
      (asked) => {
        const source = sourceOf(asked, asked.query.block);
        return source instanceof ReadyReply ? source : blockRecipe(database, source.dataset, source.slice);
      },
    ),

    [`GET ${VERSION}/datasets`]: routes.forPeople({ answer: artifactDatasetSnapshotsViewSchema }, (asked) => {
      const version = versionOf(asked);
      if (!version) return refuseDashboard('not_found');
      // The list answers normally and says who denied the rows, whereas the route for a single
      // dataset refuses outright.
      if (readDataPolicy(database).htmlRowsForbidden) {
        return { rowsAllowed: false, deniedBy: 'admin' as const, datasets: [] };
      }
      // The size is the length of the same file that the download route sends, so the whole file
      // is produced for each dataset just to be measured.
      const datasets = datasetsOf(database, asked.person.id, version.spec).kept.map((dataset) => ({
        id: dataset.id,
        version: dataset.version,
        title: dataset.title,
        columns: dataset.columns,
        sizeBytes: datasetFile(dataset).length,
      }));
      return { rowsAllowed: true, datasets };
    }),
    [`GET ${VERSION}/datasets/{datasetId}`]: routes.forPeople({}, (asked) => {
      const version = versionOf(asked);
      // A missing version leaves `kept` empty and so ends in the same not_found as an unknown
      // dataset.
      const { kept = [] } = version ? datasetsOf(database, asked.person.id, version.spec) : {};
      const dataset = kept.find(({ id }) => id === asked.params.datasetId);
      if (!dataset) return refuseDashboard('not_found');
      // Checked after the lookup, so a dataset that is not there gives not_found even while rows
      // are forbidden.
      if (readDataPolicy(database).htmlRowsForbidden) return refuseDashboard('rows_not_allowed');
      return handOver(asked, 'dataset_parquet', dataset, dataset.rows.length, datasetFile(dataset));
    }),
  };
}
