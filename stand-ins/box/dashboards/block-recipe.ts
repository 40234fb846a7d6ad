/*
 * Tells how a slice came about, from the files through the dataset's own steps to the finished
 * rows and the slice taken from them.
 */
import type { ArtifactRecipeStep, ArtifactRecipeView } from '../../../src/contract/artifacts.ts';
import { describeSlice } from '../../../src/dashboard-spec/slices/describe-slice.ts';
import type { Slice } from '../../../src/dashboard-spec/slices/slice.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Dataset } from './stored-datasets.ts';

/** How the numbers of a slice were made from the files. */
export function blockRecipe(database: BoxDatabase, dataset: Dataset, slice: Slice): ArtifactRecipeView {
  const { id, version, title: name, origin, steps, code, rows } = dataset;
  // The files are listed by dataset, not by version, so a file's time is given only if this is the
  // newest version: with versions 1 to 3, asking for 2 gives null. The left join keeps files whose
  // row is gone; they count as deleted, like those in the trash.
  const files = database
    .all<{ name: string | null; versionAtMs: number | null; deleted: number }>(
      `SELECT name, iif(? = (SELECT max(n) FROM dataset_versions WHERE dataset_id = ?), version_ms, NULL) AS versionAtMs,
         files.id IS NULL OR trashed_ms IS NOT NULL AS deleted
       FROM dataset_files LEFT JOIN files ON files.id = file_id WHERE dataset_id = ?`,
      ...[version, id, id],
    )
    .map((file): ArtifactRecipeStep => ({ kind: 'file', ...file, deleted: file.deleted === 1 }));
  return {
    dataset: { id, version, name, base: origin === 'file' },
    steps: [
      ...files,
      ...steps,
      { kind: 'dataset', name, rows: rows.length, note: null },
      { kind: 'slice', lines: [...describeSlice(slice)] },
    ],
    code,
  };
}
