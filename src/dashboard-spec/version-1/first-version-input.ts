import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { notJsonReason, readJsonField } from '../input/read-spec-input.ts';
import { parseJson } from '../input/repair-json.ts';
import { MUST_BE_JSON_OBJECT } from '../refusal-phrases.ts';

/** What a model sent for a dashboard of the first version, which carried its numbers itself. */
export interface FirstVersionInput {
  /** Absent when it is no record. */
  readonly value?: JsonObject;
  readonly repaired: readonly string[];
  readonly errors: readonly string[];
  /** Fields whose text couldn't be read. */
  readonly broken: ReadonlySet<string>;
}

const JSON_FIELDS = ['values', 'blocks', 'rows', 'sources', 'datasets', 'metrics'];

/** Reads the whole and each field that may have arrived as the text of its JSON. */
export function coerceJsonStrings(input: unknown): FirstVersionInput {
  const repaired: string[] = [];
  const errors: string[] = [];
  const broken = new Set<string>();
  const readText = (text: string, field?: string): unknown => {
    const read = readJsonField(field, text);
    if (read.ok) {
      repaired.push(...read.repaired);
      return read.value;
    }
    const plain = parseJson(text);
    errors.push(plain.ok ? read.reason : notJsonReason(field, plain.reason));
    if (field !== undefined) broken.add(field);
    return text;
  };

  const whole = typeof input === 'string' ? readText(input) : input;
  if (!isJsonObject(whole)) {
    if (errors.length === 0) errors.push(`the spec ${MUST_BE_JSON_OBJECT} with title, values and blocks`);
    return { repaired, errors, broken };
  }
  const value = { ...whole };
  for (const field of JSON_FIELDS) {
    const given = value[field];
    if (typeof given === 'string') value[field] = readText(given, field);
  }
  return { value, repaired, errors, broken };
}

const BLOCKS_WITH_PROVENANCE: readonly unknown[] = ['chart', 'table'];

const isMissing = (value: unknown) => value === undefined || value === null || value === '';

/** Mends a block before its form is checked. Where the dashboard has only one dataset, the block's numbers are from it. */
export function repairRawBlock(block: unknown, onlyDataset?: string) {
  if (!isJsonObject(block)) return { block, repaired: [] };
  const repaired: string[] = [];
  let mended = block;
  if (block.kind === 'anomaly') {
    mended = { ...block, kind: 'insight', variant: 'anomaly' };
    repaired.push('kind "anomaly" became kind "insight" with variant "anomaly"');
  }
  if (onlyDataset === undefined || !BLOCKS_WITH_PROVENANCE.includes(block.kind)) return { block: mended, repaired };

  const chart = block.kind === 'chart' && isJsonObject(block.chart) ? block.chart : null;
  const { provenance } = chart ?? block;
  const found = isMissing(provenance) ? {} : provenance;
  if (!isJsonObject(found) || !isMissing(found.dataset)) return { block: mended, repaired };
  const filled = { provenance: { ...found, dataset: onlyDataset } };
  mended = chart ? { ...block, chart: { ...chart, ...filled } } : { ...block, ...filled };
  repaired.push(`${chart ? 'chart.' : ''}provenance.dataset set to the only dataset "${onlyDataset}"`);
  return { block: mended, repaired };
}
