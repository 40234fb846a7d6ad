/*
 * Turns an unknown input into a checked dashboard or a list of errors. Control passes from the
 * JSON reading to the top-level fields, then to the references between the lists, the blocks and
 * last the rows. These steps add to one shared error array and mostly go on after a fault, so one
 * call can tell faults of several parts. Two cases end it early: an input that gives no value, and
 * blocks that are missing or empty. Repairs are collected beside the errors and returned only on
 * success.
 */
import type { z } from 'zod';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { NOT_IN_DATASETS } from '../refusal-phrases.ts';
import { type ShownBlock, type ShownSpec, shownBlockSchema, shownFields } from '../shown/shown-spec.ts';
import { issuePath, MAX_REPORTED_ERRORS, type SpecError } from '../spec-errors.ts';
import { checkBlock } from './check-shown-block.ts';
import { coerceJsonStrings, repairRawBlock } from './first-version-input.ts';

/**
 * Both are asked once per block that passed the schema, by its id. Left out, they count as true,
 * so the strict reading is the default.
 */
interface FirstVersionOptions {
  /** Whether a text among a column's numbers counts as an error; else the column stays text. */
  strictAmounts?(block: string): boolean;
  /** Whether `{{…}}` that shows no value counts as an error. */
  strictText?(block: string): boolean;
}

type ParsedSpec =
  | { readonly ok: true; readonly spec: ShownSpec; readonly repaired: readonly string[] }
  | { readonly ok: false; readonly errors: readonly SpecError[] };

/** Those that could be read. */
type Fields = { [Name in keyof typeof shownFields]?: z.output<(typeof shownFields)[Name]> };

/** Reads a dashboard of the first version, which carries its numbers itself. */
export function parseArtifactSpec(input: unknown, options: FirstVersionOptions = {}): ParsedSpec {
  const { value, broken, ...read } = coerceJsonStrings(input);
  const repaired = [...read.repaired];
  const errors: SpecError[] = read.errors.map((message) => ({ message }));
  if (!value) return refused(errors);

  // Adds its own errors to the shared array, so it must run before the references between the
  // lists are checked on what it returns.
  const fields = readFields(value, broken, errors);
  for (const message of listErrors(fields)) errors.push({ message });
  if (!Array.isArray(value.blocks) || value.blocks.length === 0) {
    // A name in broken gets no second message here.
    if (!broken.has('blocks')) errors.push({ message: 'blocks: must be a non-empty array of blocks' });
    return refused(errors);
  }

  const ids = new Set<string>();
  // The ids of the whole list are gathered before the first block is checked, so a block may refer
  // to one that comes after it. A duplicate is told but still checked: a second "a" at index 1
  // gives blocks[1] ("a"): duplicate block id "a".
  const given = value.blocks.map((raw: unknown, index) => {
    const id = rawId(raw);
    const label = `blocks[${index}]${id === undefined ? '' : ` ("${id}")`}`;
    const tell = (message: string) => {
      errors.push({ message: `${label}: ${message}`, ...(id !== undefined && { block: id }) });
    };
    if (id !== undefined && ids.has(id)) tell(`duplicate block id "${id}"`);
    if (id !== undefined) ids.add(id);
    return { raw, label, tell };
  });

  const { datasets, metrics, values, rows = [] } = fields;
  // A list that wasn't read stays undefined, which differs from an empty set: undefined means
  // unknown, empty means that no id exists.
  const known = {
    blocks: ids,
    datasets: datasets && idsOf(datasets),
    metrics: metrics && idsOf(metrics),
    values: values && new Set(Object.keys(values)),
  };
  // Offered to the repair only when there is exactly one dataset; with two the choice would be a
  // guess.
  const onlyDataset = datasets?.length === 1 ? datasets[0]?.id : undefined;
  const blocks: ShownBlock[] = [];
  for (const { raw, label, tell } of given) {
    // The repair works on the raw block and so has to come before the schema. Its notes are kept
    // even when the schema then refuses the block.
    const mended = repairRawBlock(raw, onlyDataset);
    const { data: block, error } = shownBlockSchema.safeParse(mended.block);
    for (const { message } of error?.issues ?? []) tell(message);
    const notes = [...mended.repaired];
    if (block) {
      const checked = checkBlock(block, known, {
        strictAmounts: options.strictAmounts?.(block.id) ?? true,
        strictText: options.strictText?.(block.id) ?? true,
      });
      for (const message of checked.errors) tell(message);
      notes.push(...checked.repaired);
      blocks.push(checked.block);
    }
    for (const note of notes) repaired.push(`${label}: ${note}`);
  }
  // The ids include those of blocks that failed their own checks, so a row isn't blamed for naming
  // a faulty block.
  for (const message of layoutErrors(rows, ids)) errors.push({ message });

  if (errors.length > 0) return refused(errors);
  // Without an error each field was read.
  return { ok: true, spec: { ...(fields as Omit<ShownSpec, 'blocks'>), blocks }, repaired };
}

function refused(errors: readonly SpecError[]): ParsedSpec {
  // With a limit of 30, 32 errors become the first 30 and a line "…and 2 more errors", so the list
  // can be one longer than the limit. At the limit or below it is returned as it is.
  const others = errors.length - MAX_REPORTED_ERRORS;
  if (others <= 0) return { ok: false, errors };
  const more = { message: `…and ${others} more errors; fix these first` };
  return { ok: false, errors: [...errors.slice(0, MAX_REPORTED_ERRORS), more] };
}

/**
 * Reads each field by its own schema, so a faulty one doesn't hide the others. A field that failed
 * is absent from the result, and its messages go into the array of the caller.
 */
function readFields(value: JsonObject, broken: ReadonlySet<string>, errors: SpecError[]): Fields {
  const fields: JsonObject = {};
  for (const [name, schema] of Object.entries(shownFields)) {
    if (broken.has(name)) continue;
    const { data, error } = schema.safeParse(value[name]);
    if (data !== undefined) fields[name] = data;
    for (const { path, message } of error?.issues ?? []) {
      errors.push({ message: `${issuePath([name, ...path])}: ${message}` });
    }
  }
  return fields;
}

const idsOf = (list: readonly { readonly id: string }[]): ReadonlySet<string> => new Set(list.map(({ id }) => id));

/**
 * Tells duplicates within a list first, then references from one list to another. Ids a, b, a give
 * one message, for index 2.
 */
function* listErrors({ sources, datasets, metrics, values }: Fields): Generator<string> {
  for (const [name, list = []] of Object.entries({ sources, datasets, metrics })) {
    const seen = new Set<string>();
    for (const [index, { id }] of list.entries()) {
      if (seen.has(id)) yield `${name}[${index}]: duplicate id "${id}"`;
      seen.add(id);
    }
  }
  const sourceIds = sources && idsOf(sources);
  const datasetIds = datasets && idsOf(datasets);
  const metricIds = metrics && idsOf(metrics);
  for (const [index, dataset] of (datasets ?? []).entries()) {
    for (const id of dataset.sources) {
      // The comparison with false matters: when sources weren't read the optional call gives
      // undefined, and no source is reported as missing on top of the error already told.
      if (sourceIds?.has(id) === false) yield `datasets[${index}].sources: source "${id}" is not in sources`;
    }
  }
  for (const [index, { dataset }] of (metrics ?? []).entries()) {
    if (datasetIds?.has(dataset) === false) {
      yield `metrics[${index}].dataset: dataset "${dataset}" ${NOT_IN_DATASETS}`;
    }
  }
  for (const [id, { metric }] of Object.entries(values ?? {})) {
    if (metric !== undefined && metricIds?.has(metric) === false) {
      yield `values.${id}.metric: metric "${metric}" is not in metrics`;
    }
  }
}

/** The id of a block whose form isn't checked yet. */
function rawId(block: unknown): string | undefined {
  // What isn't an object is read as an empty one and so has no id.
  const { id } = isJsonObject(block) ? block : {};
  // A number becomes text, 5 as "5"; text is trimmed, and blank text counts as no id.
  if (typeof id === 'number') return String(id);
  return typeof id === 'string' ? id.trim() || undefined : undefined;
}

/**
 * An id is noted after its check, known or not. The unknown test comes first, so an unknown id
 * placed twice is told as unknown both times.
 */
function* layoutErrors(rows: ShownSpec['rows'], blockIds: ReadonlySet<string>): Generator<string> {
  const placed = new Set<string>();
  for (const [row, { blocks }] of rows.entries()) {
    for (const [cell, { id }] of blocks.entries()) {
      const place = `rows[${row}].blocks[${cell}]`;
      if (!blockIds.has(id)) yield `${place}: unknown block "${id}"`;
      else if (placed.has(id)) yield `${place}: block "${id}" is already placed in an earlier row`;
      placed.add(id);
    }
  }
}
