/*
 * Reads dashboard specs on the box's own terms and builds the next one from what was sent.
 * draftSpec gets an object out of the written text through readWrittenObject, which mends small
 * faults step by step, then takes it as the whole spec or puts it in the place of one block. That
 * path judges JSON form and not the shape of a dashboard; readComputedSpec checks the shape
 * separately, and its output is what sliceBehind searches.
 */
import { z } from 'zod';
import type { ArtifactNewVersion, ArtifactRefusal } from '../../../src/contract/artifacts.ts';
import { describeJsonDefect } from '../../../src/contract/canonical-json.ts';
import { dictionary } from '../../../src/contract/dictionary.ts';
import { asJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import { type Slice, sliceSchema } from './slice.ts';

/** What the box itself reads of a dashboard of version 2. */
const computedSpecSchema = z.object({
  version: z.literal(2),
  datasets: z.array(z.object({ id: z.string() })).default([]),
  slices: dictionary(sliceSchema)
    .default({})
    .transform((slices) => new Map(Object.entries(slices))),
  blocks: z.array(z.looseObject({ id: z.string() })).default([]),
});
type ComputedSpec = z.output<typeof computedSpecSchema>;

/** In its first version a dashboard carried its numbers itself. */
export const isComputed = (spec: JsonObject) => spec.version === 2;
/**
 * Gives a result to be tested for success instead of throwing. Missing datasets, slices or blocks
 * count as empty.
 */
export const readComputedSpec = (spec: JsonObject) => computedSpecSchema.safeParse(spec);

/** The slice that a block is drawn from, or the one of that name. */
export function sliceBehind({ blocks, slices }: ComputedSpec, name: string): Slice | undefined {
  // Block ids come before slice names: where both share a name, the slice that the block refers to
  // is returned.
  const block = blocks.find(({ id }) => id === name);
  if (!block) return slices.get(name);
  const { chart, slice, value } = block;
  // The first of chart.slice, slice and value that is set counts, and of it the leading word
  // characters: "by_month.sum" leads to the slice "by_month".
  const [reference] = /^\w+/.exec(String(asJsonObject(chart).slice ?? slice ?? value)) ?? [];
  return slices.get(reference ?? '');
}

type Mended =
  | { readonly ok: true; readonly value: JsonObject; readonly repaired: readonly string[] }
  | { readonly ok: false; readonly message: string };

/**
 * Applied in this order, each to the result of the one before. `Here: {"a": [1,],}` first becomes
 * `{"a": [1,],}` and then `{"a": [1]}`. The comma pattern matches whole strings first and puts
 * them back, so a comma inside a quoted text such as "x,}" survives.
 */
const MENDINGS: readonly (readonly [note: string, mend: (text: string) => string])[] = [
  ['removed what stood around the JSON object', (text) => text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)],
  [
    'removed commas before closing brackets',
    (text) => text.replace(/("(?:[^"\\]|\\.)*")|,(?=\s*[}\]])/gs, (_, kept: string | undefined) => kept ?? ''),
  ],
];

/** The object that a model has written, perhaps as a text with small faults of form. */
function readWrittenObject(written: JsonObject | string): Mended {
  if (typeof written !== 'string') return { ok: true, value: written, repaired: [] };
  const repaired: string[] = [];
  let text = written;
  // The text is tried before each mending, so one that can be read is left alone. With two
  // mendings there are at most three tries.
  for (let next = 0; ; next += 1) {
    const value = jsonObjectIn(text);
    if (value) {
      const defect = describeJsonDefect(value);
      // A defect ends the loop at once, since the mendings deal with the text's form and not with
      // the values in it.
      return defect ? { ok: false, message: defect.message } : { ok: true, value, repaired };
    }
    const mending = MENDINGS[next];
    if (!mending) return { ok: false, message: 'the text is not valid JSON; send one JSON object' };
    const [note, mend] = mending;
    const mended = mend(text);
    // Noted only if the text changed, so that `repaired` lists real changes.
    if (mended !== text) repaired.push(note);
    text = mended;
  }
}

type Draft =
  | { readonly ok: true; readonly spec: JsonObject; readonly repaired: readonly string[] }
  | { readonly ok: false; readonly errors: NonNullable<ArtifactRefusal['errors']> };

/** The whole dashboard that a new version is to hold; a patch changes one block of the version before. */
export function draftSpec({ spec, patch }: Pick<ArtifactNewVersion, 'spec' | 'patch'>, before: JsonObject): Draft {
  const read = readWrittenObject(patch?.block ?? spec ?? '');
  // Without a patch the spread adds nothing, and the error names no block.
  if (!read.ok) return { ok: false, errors: [{ ...(patch && { block: patch.blockId }), message: read.message }] };
  const { value, repaired } = read;
  if (!patch) return { ok: true, spec: value, repaired };

  const { blockId } = patch;
  const blocks: unknown[] = Array.isArray(before.blocks) ? before.blocks : [];
  const place = blocks.findIndex((block) => asJsonObject(block).id === blockId);
  if (place === -1) return { ok: false, errors: [{ block: blockId, message: `there is no block "${blockId}"` }] };
  // The block is replaced as a whole, not merged with the old one, and keeps its place and its id.
  return { ok: true, spec: { ...before, blocks: blocks.with(place, { ...value, id: blockId }) }, repaired };
}
