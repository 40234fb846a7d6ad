/*
 * Checks which titles are gathered from the results of status calls, and that a thread's titles
 * serialize to the same text while none of them changes.
 */
import { expect, test } from 'vitest';
import type { MessagePart } from '../../thread-runtime/thread-message.ts';
import { documentTitles, parseDocumentTitles, threadDocumentTitles } from './document-titles.ts';

const status = (result: string, toolName = 'hub_document_status'): MessagePart => ({
  type: 'tool-call',
  toolCallId: result,
  toolName,
  args: {},
  result,
});
const open = (documents: unknown) => JSON.stringify({ documents });

/**
 * One document has a title, one only a path, and one no id; then come a result that isn't JSON, a
 * list that isn't one, and a tool whose results don't count.
 */
const first = [
  status(
    open([{ documentId: 'd1', title: 'Старый' }, { documentId: 'd2', path: 'C:\\книга.xlsx' }, { title: 'без id' }]),
  ),
  status('not JSON'),
  status(open('none'), 'hub_spreadsheet_status'),
  status(open([{ documentId: 'd3', title: 'другое' }]), 'hub_document_read'),
];
const second = [status(open([{ documentId: 'd1', title: ' Новый ' }]))];

test('documents are named as the agent last saw them', () => {
  // The later title of d1 is trimmed and replaces the old one, but d1 keeps its first place in the
  // map.
  expect([...documentTitles([...first, ...second])]).toEqual([
    ['d1', 'Новый'],
    ['d2', 'книга.xlsx'],
  ]);
});

test('the titles of a thread make the same text until one changes', () => {
  const titles = threadDocumentTitles([[{ content: first }]]);
  expect(threadDocumentTitles([[{ content: first }, { content: [{ type: 'text', text: 'слово' }] }]])).toBe(titles);
  expect(parseDocumentTitles(threadDocumentTitles([[{ content: first }], [{ content: second }]])).get('d1')).toBe(
    'Новый',
  );
});
