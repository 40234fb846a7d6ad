/*
 * Makes the full spec of a new version, or the errors that prevent it. Written text is parsed
 * first; without a patch the parsed object is the spec, with one it takes the place of a single
 * block of the version before.
 */
import type { ArtifactNewVersion, ArtifactRefusal } from '../../../src/contract/artifacts.ts';
import { asJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { readWrittenObject } from './read-spec.ts';

type Draft =
  | { readonly ok: true; readonly spec: JsonObject; readonly repaired: readonly string[] }
  | { readonly ok: false; readonly errors: NonNullable<ArtifactRefusal['errors']> };

/** The whole dashboard that a new version is to hold; a patch changes one block of the version before. */
export function draftSpec({ spec, patch }: Pick<ArtifactNewVersion, 'spec' | 'patch'>, before: JsonObject): Draft {
  const read = readWrittenObject(patch?.block ?? spec ?? '');
  if (!read.ok) return { ok: false, errors: [{ ...(patch && { block: patch.blockId }), message: read.message }] };
  const { value, repaired } = read;
  if (!patch) return { ok: true, spec: value, repaired };

  const { blockId } = patch;
  const blocks: unknown[] = Array.isArray(before.blocks) ? before.blocks : [];
  const place = blocks.findIndex((block) => asJsonObject(block).id === blockId);
  if (place === -1) return { ok: false, errors: [{ block: blockId, message: `there is no block "${blockId}"` }] };
  // The new block replaces the old one whole, with no merging of fields. The id comes last, so a
  // different id in the written text cannot rename the block. Both the spread and `with` copy,
  // which leaves `before` unchanged.
  return { ok: true, spec: { ...before, blocks: blocks.with(place, { ...value, id: blockId }) }, repaired };
}
