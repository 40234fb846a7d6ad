import { isJsonObject } from '../../contract/json-object.ts';
import { numbersFromText } from '../input/numbers-from-text.ts';
import { readJsonField, readSpecInput } from '../input/read-spec-input.ts';
import { NOT_IN_DATASETS } from '../refusal-phrases.ts';
import { MAX_REPORTED_ERRORS, type SpecError } from '../spec-errors.ts';
import { blockErrors } from './block-errors.ts';
import { type ArtifactSpecV2, artifactSpecV2Schema } from './spec-v2.ts';

interface SpecRefusal {
  readonly ok: false;
  readonly errors: readonly SpecError[];
}
/** A dashboard as it was sent, read but not checked. */
export interface SpecInput {
  readonly ok: true;
  readonly value: unknown;
  readonly repaired: readonly string[];
  /** The text of the whole or of a field ended too early: something is missing. */
  readonly cut: boolean;
}
interface ParsedSpec {
  readonly ok: true;
  readonly spec: ArtifactSpecV2;
  readonly repaired: readonly string[];
}

export interface SpecCheck {
  /** Refuses texts of which a part couldn't be shown, as it does unless told otherwise. */
  readonly strictText?: boolean;
}
/** For dashboards that are only shown: nobody is there to mend their texts. */
export const READ_OPTIONS_V2: SpecCheck = { strictText: false };

/** Whatever may arrive as the text of its JSON. */
const JSON_FIELDS_V2 = ['datasets', 'slices', 'blocks', 'rows', 'sources'];

/** Reads a dashboard of version 2 as it was sent, without checking its form. */
export function readInputV2(input: unknown): SpecInput | SpecRefusal {
  const read = readSpecInput(input);
  if (!read.ok) return { ok: false, errors: [{ message: read.reason }] };
  if (!isJsonObject(read.value)) return read;
  const value = { ...read.value };
  const repaired = [...read.repaired];
  const errors: SpecError[] = [];
  let { cut } = read;
  for (const name of JSON_FIELDS_V2) {
    const raw = value[name];
    if (typeof raw !== 'string') continue;
    const field = readJsonField(name, raw);
    if (!field.ok) {
      errors.push({ message: field.reason });
      continue;
    }
    value[name] = field.value;
    repaired.push(...field.repaired);
    cut ||= field.cut;
  }
  return errors.length > 0 ? { ok: false, errors } : { ok: true, value, repaired, cut };
}

/** Reads a dashboard and checks its form, then whether all that it refers to is there. */
export function parseArtifactSpecV2(input: unknown, { strictText = true }: SpecCheck = {}): ParsedSpec | SpecRefusal {
  const read = readInputV2(input);
  if (!read.ok) return read;
  const { result, repaired } = numbersFromText(artifactSpecV2Schema, read.value);
  const errors: readonly SpecError[] = result.success
    ? referenceErrors(result.data, strictText)
    : result.error.issues.map(({ path, message }) => ({
        message: path.length > 0 ? `${path.join('.')}: ${message}` : message,
      }));
  if (!result.success || errors.length > 0) return { ok: false, errors: errors.slice(0, MAX_REPORTED_ERRORS) };
  return { ok: true, spec: result.data, repaired: [...read.repaired, ...repaired] };
}

function referenceErrors(spec: ArtifactSpecV2, strictText: boolean): readonly SpecError[] {
  const { datasets, sources = [], slices, blocks, rows } = spec;
  const datasetIds = new Set(datasets.map(({ id }) => id));
  const sourceIds = new Set(sources.map(({ id }) => id));
  const blockIds = new Set(blocks.map(({ id }) => id));
  const errors: SpecError[] = [];

  if (datasetIds.size < datasets.length) errors.push({ message: 'datasets: each dataset id may appear once' });
  if (sourceIds.size < sources.length) errors.push({ message: 'sources: each source id may appear once' });
  datasets.forEach((dataset, index) => {
    for (const id of dataset.sources ?? []) {
      if (!sourceIds.has(id)) errors.push({ message: `datasets[${index}].sources: source "${id}" is not in sources` });
    }
  });
  for (const [slice, { dataset }] of Object.entries(slices)) {
    if (datasetIds.has(dataset)) continue;
    errors.push({ message: `slices.${slice}.dataset: "${dataset}" ${NOT_IN_DATASETS}`, slice });
  }

  const place = (index: number, id: string) => `blocks[${index}] ("${id}")`;
  const met = new Set<string>();
  blocks.forEach(({ id }, index) => {
    if (met.has(id)) errors.push({ message: `${place(index, id)}: duplicate block id "${id}"`, block: id });
    met.add(id);
  });
  blocks.forEach((block, index) => {
    const { id } = block;
    for (const message of blockErrors(block, spec, blockIds, strictText)) {
      errors.push({ message: `${place(index, id)}: ${message}`, block: id });
    }
  });

  rows.forEach((row, rowIndex) => {
    row.blocks.forEach(({ id }, index) => {
      if (!blockIds.has(id)) errors.push({ message: `rows[${rowIndex}].blocks[${index}]: unknown block "${id}"` });
    });
  });
  return errors;
}
