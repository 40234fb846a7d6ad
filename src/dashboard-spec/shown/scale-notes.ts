/*
 * Walks through the texts of each block and, where text directly follows a reference to a number,
 * lets `doubtfulScale` judge it. Each word that comes back becomes one message; the dashboard
 * itself isn't changed.
 */
import { textParts } from '../slices/slice-references.ts';
import type { SliceResults } from '../slices/slice-results.ts';
import { resolveSliceRef } from '../slices/slice-targets.ts';
import { blockTextsV2 } from '../version-2/block-references.ts';
import type { ArtifactSpecV2 } from '../version-2/spec-v2.ts';
import { doubtfulScale } from './fit-to-text.ts';

/** Asks the author of a dashboard about texts that may count in thousands or millions what is no such number. */
export function scaleNotes({ blocks }: ArtifactSpecV2, slices: SliceResults['slices']): readonly string[] {
  return blocks.flatMap((block) =>
    blockTextsV2(block).flatMap((text) => {
      const { parts } = textParts(text);
      return parts.flatMap((part, index) => {
        const next = parts[index + 1];
        // A reference at the end of a text, or followed at once by another reference, has no word
        // to judge.
        if (!('ref' in part) || !next || !('text' in next)) return [];
        const found = resolveSliceRef(part.ref, slices);
        // References that don't resolve, and cells that aren't numbers, are passed over without a
        // message.
        if (!found.ok || typeof found.value !== 'number') return [];
        const { value, column } = found;
        const word = doubtfulScale(value, column.semantic, next.text);
        if (word === null) return [];
        return [
          `block "${block.id}": {{${part.ref.text}}} is ${value}, and the text says "${word}" after it; if the column isn't kept in that scale, leave the word out: the number is shown with its own`,
        ];
      });
    }),
  );
}
