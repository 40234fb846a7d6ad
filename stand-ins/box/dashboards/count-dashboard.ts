import type { ArtifactRefusal } from '../../../src/contract/artifacts.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { computeSlice, type SliceResult } from './compute-slice.ts';
import { isComputed, readComputedSpec } from './read-spec.ts';
import { columnMisfits } from './slice.ts';
import { DATASET_VERSION, findDataset } from './stored-datasets.ts';

type CountedSlice = SliceResult & { readonly dataset: { readonly id: string; readonly version: number } };

type Counted =
  | { readonly ok: true; readonly sliceResults: { readonly slices: Readonly<Record<string, CountedSlice>> } | null }
  | { readonly ok: false; readonly errors: NonNullable<ArtifactRefusal['errors']> };

/** The numbers of a dashboard, as far as the box has the datasets. It can't make new ones yet. */
export function countDashboard(database: BoxDatabase, personId: string, spec: JsonObject): Counted {
  if (!isComputed(spec)) return { ok: true, sliceResults: null };
  const read = readComputedSpec(spec);
  if (!read.success) {
    const errors = read.error.issues.map(({ path, message }) => ({ message: `${path.join('.')}: ${message}` }));
    return { ok: false, errors };
  }
  const { datasets, slices } = read.data;
  const errors: { message: string }[] = [];
  const counted: [string, CountedSlice][] = [];
  for (const [name, slice] of slices) {
    const fault = (message: string) => errors.push({ message: `slices.${name}: ${message}` });
    if (!datasets.some(({ id }) => id === slice.dataset)) fault(`"${slice.dataset}" is not in datasets`);
    const dataset = findDataset(database, personId, slice.dataset);
    if (dataset === 'deleted') fault(`dataset "${slice.dataset}" is not available`);
    if (dataset === 'deleted' || dataset === null) continue;
    const misfits = columnMisfits(slice, dataset);
    misfits.forEach(fault);
    if (misfits.length > 0 || slice.correlation) continue;
    const source = { id: dataset.id, version: DATASET_VERSION };
    counted.push([name, { dataset: source, ...computeSlice(slice, dataset) }]);
  }
  if (errors.length > 0) return { ok: false, errors };
  return { ok: true, sliceResults: counted.length > 0 ? { slices: Object.fromEntries(counted) } : null };
}
