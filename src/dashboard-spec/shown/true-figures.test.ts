/*
 * Runs each shared figures case through both ways a stored dashboard is used: opened with its
 * computed results, and parsed to collect notes for its author. Both start from the same stored
 * object, so what the reader sees and what the author is told are checked together.
 */
import { expect, test } from 'vitest';
import { FIGURES_CASES } from '../charts/true-figures.cases.ts';
import { parseArtifactSpecV2 } from '../version-2/parse-spec-v2.ts';
import { drawingNotes } from './drawing-notes.ts';
import { readShownSpec } from './read-shown-spec.ts';

test.each(FIGURES_CASES)('$name: the stored dashboard opens, and its author is told', (given) => {
  const { slice, result, chart, drawn, told } = given;
  const stored = {
    version: 2,
    title: 'Продажи',
    datasets: [{ id: 'ds', version: 1 }],
    slices: { s: slice },
    blocks: [
      { id: 'c', kind: 'chart', chart },
      { id: 'n', kind: 'note', text: 'Рядом' },
    ],
  };
  const results = { slices: { s: result } };
  const read = readShownSpec({ ...stored, sliceResults: results });
  const [first, second] = read.ok ? read.spec.blocks : [];
  // A string in drawn is the chart type expected; otherwise the chart's block must hold the text
  // of a note.
  expect(first).toMatchObject(typeof drawn === 'string' ? { chart: { type: drawn } } : { text: drawn.note });
  expect(second).toMatchObject({ text: 'Рядом' });

  const parsed = parseArtifactSpecV2(stored);
  // A spec that fails to parse gives a note of its own, so a case that expects no notes can't pass
  // by accident.
  const notes = parsed.ok ? drawingNotes(parsed.spec, results) : ['refused'];
  expect(notes).toEqual(told === undefined ? [] : [expect.stringContaining(told)]);
});
