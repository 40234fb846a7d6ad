import { expect, test } from 'vitest';
import type { ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { documentForModel, documentFromModel } from '../../../shared/document-in-message.ts';
import { markdownDataUrl, markdownOfDataUrl } from '../../../shared/markdown-data-url.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { historyToThreadMessages } from '../../turn/messages/history-to-messages.ts';
import { attentionChip, blockChip, dashboardChip } from './chat-chips.ts';

const value = { value: 1_234_567, semantic: { t: 'money', currency: 'RUB' }, metric: 'revenue', grade: 'file_exact' };
const spec = {
  title: 'Продажи `2025`',
  datasets: [{ id: 'sales', title: 'Продажи' }],
  metrics: [{ id: 'revenue' }, { id: 'pieces' }],
  values: { total: value },
  blocks: [
    { id: 'total', kind: 'number', title: 'Выручка', value: 'total' },
    {
      id: 'regions',
      kind: 'chart',
      chart: {
        ...{ title: 'По  регионам', type: 'line', enc: { x: 'day', y: 'sum' } },
        data: { columns: [{ id: 'day' }, { id: 'sum' }], rows: Array.from({ length: 5000 }, (_, day) => [day, 7]) },
        provenance: { dataset: 'sales', metrics: ['pieces'] },
      },
    },
    {
      id: 'months',
      kind: 'chart',
      chart: {
        ...{ title: 'По месяцам', type: 'line', enc: { x: 'month', y: 'sum' } },
        data: { columns: [{ id: 'month', semantic: { t: 'date', grain: 'month' } }, { id: 'sum' }], rows: [] },
      },
    },
    { id: 'note', kind: 'note', text: 'Всего {{total}} ```</document>' },
  ],
} as unknown as ShownSpec;
const PICTURE = { artifactId: 'a1', version: 2 };

function textOf({ content = [] }: Attachment): string {
  const [part] = content;
  return (part?.type === 'file' && markdownOfDataUrl(part.data)) || '';
}

test.each([
  ['regions', undefined, 'Блок «По регионам»', 'block:a1:2:regions'],
  ['note', undefined, 'Блок «Всего 1,2 млн ₽ ```</document>»', 'block:a1:2:note'],
  [
    'regions',
    { series: 'Выручка', category: 'Юг', value: 7, filter: 'Регион = Юг' },
    'Точка «Юг · Выручка» на «По регионам»',
    'block:a1:2:regions#["Выручка","Юг",7,"Регион = Юг"]',
  ],
  [
    'months',
    { category: '2025-11-01' },
    'Точка «ноябрь 2025» на «По месяцам»',
    'block:a1:2:months#[null,"2025-11-01",null,null]',
  ],
  ['regions', { value: null }, 'Точка на «По регионам»', 'block:a1:2:regions#[null,null,null,null]'],
])('block %s at %j is a chip of its own', (blockId, point, name, id) => {
  expect(blockChip(PICTURE, spec, blockId, point)).toMatchObject({ id, name });
});

test('a block brings along what its numbers stand on, and none that it lacks', () => {
  const text = textOf(blockChip(PICTURE, spec, 'total')!);
  expect(text).toContain('one block of the dashboard «Продажи \'2025\'» (artifactId "a1", version 2)');
  const shown = JSON.parse(/```json\n(.*)\n```$/s.exec(text)![1]!);
  expect(shown).toEqual({
    ...{ artifactId: 'a1', version: 2, blockId: 'total', block: spec.blocks[0] },
    ...{ dataset: null, metrics: [{ id: 'revenue' }], values: { total: value } },
  });
  expect(blockChip(PICTURE, spec, 'gone')).toBe(null);
});

test('of many rows, the first and the picked one are sent', () => {
  const shownAt = (category: string) => {
    const point = { series: 'sum', category, value: 7 };
    const { block, rowsInAll } = JSON.parse(
      /```json\n(.*)\n```$/s.exec(textOf(blockChip(PICTURE, spec, 'regions', point)!))![1]!,
    );
    return { rows: block.chart.data.rows.map(([day]: [number]) => day), rowsInAll };
  };
  const first = Array.from({ length: 50 }, (_, day) => day);
  expect(shownAt('4000')).toEqual({ rows: [...first, 4000], rowsInAll: 5000 });
  expect(shownAt('4').rows).toEqual(first);
});

test('no text of a dashboard ends its code or its document', () => {
  const markdown = textOf(blockChip(PICTURE, spec, 'note')!);
  expect(markdown.match(/```/g)).toHaveLength(2);
  const sent = documentForModel({ id: '0123456789ab', name: 'Блок', markdown, fileIds: [] });
  expect(sent.match(/<\/document/g)).toHaveLength(1);
  expect(documentFromModel(sent)?.markdown).toContain('&lt;/document>');
});

test('a whole dashboard is pointed at, and one with problems is handed over with each of them', () => {
  expect(dashboardChip(PICTURE, 'Продажи')).toMatchObject({ id: 'dashboard:a1:2', name: 'Дашборд «Продажи»' });
  const problem = {
    text: 'Нет колонки',
    code: 'slices_failed',
    block: 'regions',
    slice: 's',
    detail: 'no\n  such',
  } as const;
  const chip = attentionChip({
    ...{ ...PICTURE, title: 'Продажи' },
    attention: { fileName: 'Май.csv', atMs: 7, problems: [problem, { text: 'Пусто', code: 'empty_slice' }] },
  });
  expect(chip).toMatchObject({ id: 'attention:a1:7', name: 'Проблемы дашборда «Продажи»' });
  expect(textOf(chip)).toContain(
    '- Нет колонки (slices_failed; block "regions", slice "s")\n  no such\n- Пусто (empty_slice)\n',
  );
});

test('a chip that was sent is known again in the history', () => {
  const attention = { fileName: 'Май.csv', atMs: 7, problems: [] };
  const chips = [
    dashboardChip(PICTURE, 'Продажи'),
    blockChip(PICTURE, spec, 'total')!,
    blockChip(PICTURE, spec, 'total', { value: 7 })!,
    attentionChip({ ...PICTURE, title: 'Продажи', attention }),
  ];
  const parts = chips.map((chip) => {
    const markdown = documentForModel({ id: '0123456789ab', name: chip.name, markdown: textOf(chip), fileIds: [] });
    return { type: 'file', mime: 'text/markdown', filename: chip.name, url: markdownDataUrl(markdown) };
  });
  const [message] = historyToThreadMessages([{ info: { id: 'msg_1', role: 'user' }, parts }]);
  expect(message?.attachments).toMatchObject(
    chips.map(({ name, contentType, content }) => ({ name, contentType, content })),
  );
});
