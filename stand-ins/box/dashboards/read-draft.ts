/*
 * Turns a request for a new version, either a whole spec or one replaced block, into a draft or a
 * refusal. What was written first becomes one JSON object; if it is not version 2 it leaves early
 * as a plain draft, provided the version before was not version 2 either. A version 2 spec goes
 * on: its inline tables are taken out, the rest is parsed, its datasets are looked up and its
 * slices checked against their columns. Errors of form refuse the draft, while faults of datasets
 * and slices travel with it, so `ok` alone does not mean that everything can be counted.
 */
import type { ArtifactNewVersion, ArtifactRefusal } from '../../../src/contract/artifacts.ts';
import { describeJsonDefect } from '../../../src/contract/canonical-json.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { repairJson } from '../../../src/dashboard-spec/input/repair-json.ts';
import {
  DATASET_UNAVAILABLE,
  KEEP_VERSION_TWO,
  MUST_BE_JSON_OBJECT,
  NOT_VALID_JSON,
} from '../../../src/dashboard-spec/refusal-phrases.ts';
import { MAX_REPORTED_ERRORS } from '../../../src/dashboard-spec/spec-errors.ts';
import {
  parseArtifactSpecV2,
  readInputV2,
  type SpecInput,
} from '../../../src/dashboard-spec/version-2/parse-spec-v2.ts';
import { type ArtifactSpecV2, isArtifactSpecV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { renameTables, takeInlineTables } from './inline-tables.ts';
import { sliceMisfits } from './slice-misfits.ts';
import { type Dataset, findDataset } from './stored-datasets.ts';

export interface DraftRefusal {
  readonly ok: false;
  readonly errors: Readonly<NonNullable<ArtifactRefusal['errors']>>;
}

/** A dashboard of which everything is there that its numbers are to be computed from. */
export interface ComputableDashboard {
  readonly spec: ArtifactSpecV2;
  readonly datasets: ReadonlyMap<string, Dataset>;
  /** Those of them that it has brought along. */
  readonly brought: readonly Dataset[];
}
type Draft =
  | (Pick<SpecInput, 'ok' | 'repaired' | 'cut'> & {
      /**
       * `datasets?: never` lets a caller tell the two drafts apart by testing `datasets`, which is
       * absent where no computing is needed.
       */
      readonly draft: ComputableDashboard | { readonly spec: JsonObject; readonly datasets?: never };
      /** What is wrong with its datasets and slices. What can be counted is checked first: all is told at once. */
      readonly faults: DraftRefusal['errors'];
    })
  | DraftRefusal;

const told = (messages: readonly string[]) => messages.map((message) => ({ message }));
const refused = (message: string): DraftRefusal => ({ ok: false, errors: told([message]) });

/** Reads what is to become a dashboard's next version. In its first version a dashboard carried its numbers itself. */
export function readDraft(
  database: BoxDatabase,
  personId: string,
  { spec, patch }: Pick<ArtifactNewVersion, 'spec' | 'patch'>,
  before: JsonObject | null,
): Draft {
  // A patch wins where both are given. Without a version before, it works on an empty object,
  // finds no block to replace and so ends in a refusal.
  const written = patch ? patched(patch, before ?? {}) : readInputV2(spec);
  if (!written.ok) return written;
  const { value, repaired, cut } = written;
  if (!isJsonObject(value)) return refused(`the spec ${MUST_BE_JSON_OBJECT}`);
  const defect = describeJsonDefect(value);
  if (defect) return refused(`${['spec', ...defect.path].join('.')}: ${defect.message}`);
  if (!isArtifactSpecV2(value)) {
    if (!isArtifactSpecV2(before)) return { ok: true, draft: { spec: value }, faults: [], repaired, cut };
    return refused(`a dashboard that the server computes cannot drop back to written numbers; ${KEEP_VERSION_TWO}`);
  }

  // Faults of inline tables do not refuse at once: they wait to be told together with the parser's
  // errors or, if parsing succeeds, with those of the datasets.
  const inline = takeInlineTables(value, personId);
  const parsed = parseArtifactSpecV2(inline.spec);
  // Inline errors stand first, so the cut at MAX_REPORTED_ERRORS drops parser errors before them.
  if (!parsed.ok)
    return { ok: false, errors: [...told(inline.errors), ...parsed.errors].slice(0, MAX_REPORTED_ERRORS) };
  // The lookup has to use the spec as parsed, before renameTables, because `tables` and `faulty`
  // are keyed by the names that the spec was written with.
  const found = findDatasets(database, personId, parsed.spec, inline);
  const checked = renameTables(parsed.spec, inline.tables);
  // Keyed anew by each dataset's own id, since findDatasets keys by the name in the spec, and for
  // an inline table the two may differ.
  const datasets = new Map(Array.from(found.datasets.values(), (dataset) => [dataset.id, dataset]));
  const draft = { spec: checked, datasets, brought: [...inline.tables.values()] };
  const faults = told([...inline.errors, ...found.errors]);
  return { ok: true, draft, faults, repaired: [...repaired, ...parsed.repaired], cut };
}

/** The version before with one block replaced. */
function patched({ blockId, block }: NonNullable<ArtifactNewVersion['patch']>, before: JsonObject) {
  const fault = (message: string) => ({ ok: false, errors: [{ block: blockId, message }] }) as const;
  // Text alone goes through repair; a block that came as a value is taken as it is, with nothing
  // repaired or cut.
  const read =
    typeof block === 'string' ? repairJson(block) : { ok: true as const, value: block, repaired: [], cut: false };
  if (!read.ok) return fault(`the block is ${NOT_VALID_JSON} (${read.reason})`);
  const blocks: unknown[] = Array.isArray(before.blocks) ? before.blocks : [];
  const place = blocks.findIndex((each) => asJsonObject(each).id === blockId);
  if (place === -1) return fault(`there is no block "${blockId}"`);
  // `with` copies the array, so the version before stays unchanged. The id is set last: a new
  // block for "total" that calls itself "sum" is still stored as "total".
  const value = { ...before, blocks: blocks.with(place, { ...asJsonObject(read.value), id: blockId }) };
  return { ...read, value };
}

/**
 * Datasets are gathered first, because the slices are then checked against the columns found.
 */
function findDatasets(
  database: BoxDatabase,
  personId: string,
  { datasets: named, slices }: ArtifactSpecV2,
  { tables, faulty }: Pick<ReturnType<typeof takeInlineTables>, 'tables' | 'faulty'>,
) {
  const datasets = new Map<string, Dataset>();
  const errors: string[] = [];
  for (const { id, version } of named) {
    // A faulty inline table is neither looked up nor reported here; its columns still serve the
    // slice check below.
    if (faulty.has(id)) continue;
    const dataset = tables.get(id) ?? findDataset(database, personId, { id, version });
    if (dataset && dataset !== 'deleted') datasets.set(id, dataset);
    else errors.push(`dataset "${id}" version ${version} ${DATASET_UNAVAILABLE}`);
  }
  for (const [name, slice] of Object.entries(slices)) {
    const columns = faulty.get(slice.dataset) ?? datasets.get(slice.dataset)?.columns;
    // A slice whose dataset was not found has no columns to check against and is passed over, so
    // the missing dataset is told once and not again for its slices.
    if (columns) errors.push(...sliceMisfits(slice, { columns }).map((misfit) => `slices.${name}: ${misfit}`));
  }
  return { datasets, errors };
}
