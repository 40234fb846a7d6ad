/*
 * Brings a person's dashboards up to date after a file behind them was replaced. refreshDashboards
 * first renews the datasets made of the file, then takes the head version of each dashboard that
 * names one of them, counts it anew and saves the result as the next version, with the changed
 * numbers and the problems found. The map `renewed` links the two halves: a null in it means that
 * the file no longer reads as a table, and a dashboard with nothing else renewed keeps its numbers
 * and just gets attention.
 */
import type {
  ArtifactNumberChange,
  ArtifactProblem,
  ArtifactProblemCode,
  ArtifactSummary,
} from '../../../src/contract/artifacts.ts';
import { NO_SUCH_COLUMN } from '../../../src/dashboard-spec/refusal-phrases.ts';
import { parseSliceRef } from '../../../src/dashboard-spec/slices/slice-references.ts';
import { type SliceResults, sliceResultsSchema } from '../../../src/dashboard-spec/slices/slice-results.ts';
import { resolveSliceRef } from '../../../src/dashboard-spec/slices/slice-targets.ts';
import { shownSliceRefs } from '../../../src/dashboard-spec/version-2/block-references.ts';
import { parseArtifactSpecV2, READ_OPTIONS_V2 } from '../../../src/dashboard-spec/version-2/parse-spec-v2.ts';
import type { ArtifactSpecV2, BlockV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { type CountingNote, countDashboard } from './count-dashboard.ts';
import { atOnce } from './in-steps.ts';
import type { DraftRefusal } from './read-draft.ts';
import { type ReplacedFile, withFileReplaced } from './replaced-table.ts';
import { createStoredDashboards, type StoredVersion } from './stored-dashboards.ts';
import { addDataset, type Dataset, datasetsOfFile, findDataset } from './stored-datasets.ts';

const ALL = -1;

/** Brings a newer version of each dashboard that was made of a file; tells whether there are any. */
export function refreshDashboards(database: BoxDatabase, personId: string, file: ReplacedFile): boolean {
  /** Null where the file is no table any more. */
  const renewed = new Map<string, Dataset | null>();
  for (const name of datasetsOfFile(database, file.id)) {
    const dataset = findDataset(database, personId, name);
    if (!dataset || dataset === 'deleted') continue;
    const next = withFileReplaced(dataset, file);
    // Stored before any dashboard is counted, because the specs saved below name the new version
    // of the dataset.
    if (next) addDataset(database, personId, next);
    // A null is entered as well: without it the dashboards of an unreadable file would not be
    // found below, and nobody would be told.
    renewed.set(dataset.id, next);
  }

  const dashboards = createStoredDashboards(database);
  let isAnyMadeOfIt = false;
  for (const dashboard of renewed.size > 0 ? dashboards.list(personId, ALL) : []) {
    const version = dashboards.version(dashboard, dashboard.headVersion)!;
    const parsed = parseArtifactSpecV2(version.spec, READ_OPTIONS_V2);
    // One renewed dataset is enough to pick the dashboard, and the first one found is named in its
    // refresh. A spec that does not parse as version 2 is passed over.
    const datasetId = parsed.ok && parsed.spec.datasets.find(({ id }) => renewed.has(id))?.id;
    if (!datasetId) continue;
    isAnyMadeOfIt = true;
    refresh(dashboard, version, parsed.spec, datasetId);
  }
  return isAnyMadeOfIt;

  // Can be called above although it stands after the return, since function declarations are
  // hoisted. It shares `renewed`, `dashboards` and `file` with the function around it.
  function refresh(dashboard: ArtifactSummary, version: StoredVersion, spec: ArtifactSpecV2, datasetId: string) {
    const refreshed = { fileId: file.id, fileName: file.name, datasetId, atMs: Date.now() };
    const datasets = new Map([...renewed].flatMap(([id, dataset]) => (dataset ? [[id, dataset]] : [])));
    // Gives up only if none of the dashboard's datasets could be renewed. With one of two renewed,
    // counting goes on.
    if (!spec.datasets.some(({ id }) => datasets.has(id))) {
      const text = `Файл «${file.name}» не читается как таблица, поэтому числа остались прежними`;
      const problems: ArtifactProblem[] = [{ code: 'prepare_failed', text, dataset: datasetId }];
      return dashboards.setAttention(dashboard, { ...refreshed, problems });
    }
    // The spec stays the same but for dataset versions: one whose file was replaced may go from 1
    // to 2, while the others keep the version they name.
    const next = {
      ...spec,
      datasets: spec.datasets.map((named) => ({ ...named, version: datasets.get(named.id)?.version ?? named.version })),
    };
    // The former results are used twice: handed to the counting, whose `datasets` hold nothing but
    // renewed ones, and compared with the new numbers.
    const { slices } = sliceResultsSchema.parse(version.sliceResults);
    const { sliceResults, errors, notes } = atOnce(countDashboard({ spec: next, datasets }, slices));
    const changes = numberChanges(next, slices, sliceResults.slices);
    const problems = problemsOf(next, errors, notes);
    const brought = { ...refreshed, from: version.n, changes, problems };
    const draft = { spec: next, sliceResults, parent: version.n, refresh: brought };
    const saved = dashboards.save(personId, dashboard, draft);
    // A version with problems is saved all the same. Attention is set afterwards, on the summary
    // that the save returned, and not on the older `dashboard`.
    if (problems.length > 0) dashboards.setAttention(saved, { ...refreshed, problems });
  }
}

/** What its number blocks showed and show now. */
function numberChanges(
  { blocks }: ArtifactSpecV2,
  before: SliceResults['slices'],
  after: SliceResults['slices'],
): ArtifactNumberChange[] {
  return blocks.flatMap((block) => {
    const ref = block.kind === 'number' && parseSliceRef(block.value);
    if (!ref) return [];
    // The same reference is resolved against the old and the new results. One that leads nowhere
    // gives null, so a number that vanished is told as a change from its value to null.
    const [was, is] = [before, after].map((slices) => {
      const found = resolveSliceRef(ref, slices);
      return found.ok ? found.value : null;
    });
    // Unchanged blocks add nothing, as flatMap drops the empty list; a single object is added as
    // it is.
    return was === is ? [] : { block: block.id, title: titleOf(block), before: was ?? null, after: is ?? null };
  });
}

/** What a person reads of a block that no longer fits. */
const TEXTS: Readonly<Record<ArtifactProblemCode, string>> = {
  prepare_failed: 'таблицу не удалось прочитать',
  recipe_failed: 'таблицу не удалось собрать заново',
  slices_failed: 'в новом файле не те данные',
  empty_slice: 'в новом файле для него ничего нет',
  condition_false: 'новые числа этого не подтверждают',
  condition_unknown: 'по новым числам это не проверить',
  chart_not_drawn: 'новые числа не подходят под этот график',
};

function problemsOf(
  { blocks }: ArtifactSpecV2,
  errors: DraftRefusal['errors'],
  notes: readonly CountingNote[],
): ArtifactProblem[] {
  // Errors get the shape of notes, with an undefined slice, so that one pass can handle both.
  const failures = errors.map((error) => ({ ...error, code: 'slices_failed' as const, slice: undefined }));
  return [...notes, ...failures].flatMap(({ code, message: detail, block: id, slice }) => {
    // The column's name is read out of the message, so this depends on its wording: `column
    // "Штук"` at the start, together with NO_SUCH_COLUMN, yields Штук. Otherwise the general text
    // for the code is used.
    const [, column] = detail.includes(NO_SUCH_COLUMN) ? (/^column "(.*?)"/.exec(detail) ?? []) : [];
    const reason = column ? `в новом файле нет колонки «${column}»` : TEXTS[code];
    // A block that is named outright wins; failing that, the blocks that show the slice are taken.
    // With neither, no block is found.
    const shownBy = blocks.filter((block) => (id ? block.id === id : slice !== undefined && shows(block, slice)));
    const of = { code, detail, ...(slice && { slice }) };
    // With no block title in front, the reason opens the sentence itself and needs a capital
    // letter.
    if (shownBy.length === 0) return { ...of, text: `${reason[0]!.toUpperCase()}${reason.slice(1)}` };
    // One problem for each block: a slice shown in a chart and in a table is told twice, under
    // both titles.
    return shownBy.map((block) => ({ ...of, block: block.id, text: `«${titleOf(block)}»: ${reason}` }));
  });
}

function shows(block: BlockV2, slice: string): boolean {
  if (block.kind === 'chart' && block.chart.slice === slice) return true;
  if (block.kind === 'table' && block.slice === slice) return true;
  // Covers the references that a block makes other than by naming a slice for its chart or table.
  return shownSliceRefs(block).some((ref) => ref.slice === slice);
}

function titleOf(block: BlockV2): string {
  const title = block.kind === 'chart' ? block.chart.title : block.kind === 'note' ? 'Заметка' : block.title;
  // References are not filled in here, so each becomes an ellipsis, and the asterisks go:
  // "Выручка: *{{total.sum}}*" reads "Выручка: …".
  return title.replace(/\{\{.*?\}\}/g, '…').replaceAll('*', '');
}
