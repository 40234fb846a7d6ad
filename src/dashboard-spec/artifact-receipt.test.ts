/*
 * Checks what can be read back from a chat's history about its shown dashboards, using built
 * messages that mix versions, ids and a failed call.
 */
import { expect, test } from 'vitest';
import { historyReceipts, historySources } from './artifact-receipt.ts';

const shown = (artifactId: string, version: number, sources?: readonly string[], state = {}) => ({
  info: {},
  parts: [
    { type: 'text' },
    {
      type: 'tool',
      tool: 'show_artifact',
      state: {
        status: 'completed',
        metadata: { artifact: { artifactId, version, title: 'Д' }, ...(sources && { artifactSources: sources }) },
        ...state,
      },
    },
  ],
});

test('a chat tells which dashboards it has shown, and the sources of each as last confirmed', () => {
  const history = [
    shown('a', 2, ['of the second']),
    shown('a', 1, ['of the first']),
    shown('b', 5, ['of another']),
    shown('a', 3),
    shown('a', 4, ['refused'], { status: 'error' }),
    shown('a.b', 1),
  ];
  // The failed call is left out, and so is `a.b`, since the id pattern allows no dot.
  expect(historyReceipts(history).map(({ artifactId, version }) => `${artifactId}${version}`)).toEqual([
    'a2',
    'a1',
    'b5',
    'a3',
  ]);
  // Version 1 came later but is lower, and version 3 carries no sources, so version 2 stands.
  expect(historySources(history, 'a')).toEqual(['of the second']);
  // An equal version replaces the earlier sources.
  expect(historySources([...history, shown('a', 2, ['again'])], 'a')).toEqual(['again']);
  expect(historySources(history, 'c')).toEqual([]);
});
