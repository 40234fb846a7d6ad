/*
 * Checks, table by table, the plain functions behind the picker: which stored choice is shown,
 * what the button and the notice say, and where a key moves the highlight.
 */
import { expect, test } from 'vitest';
import { moveActiveIndex } from '../../kit/move-active-index.ts';
import { modelMenuNotice, modelTriggerLabel, visibleSelection } from './model-choice.ts';

const MODELS = [
  { id: 'a', name: 'Быстрая' },
  { id: 'b', name: 'Точная' },
];

test.each([
  ['b', MODELS, 'b'],
  ['gone', MODELS, 'a'],
  [null, MODELS, 'a'],
  ['b', [], null],
])('of a stored choice %j among %j, %j is shown', (stored, models, shown) => {
  expect(visibleSelection(stored, models)).toBe(shown);
});

// An id that isn't in the list serves as its own label. The status counts only while there are no
// models; with models there is no notice.
test.each([
  ['b', MODELS, 'loading', 'Точная', null],
  ['gone', MODELS, 'ready', 'gone', null],
  [null, [], 'loading', 'Загружаю модели…', 'Загружаю список моделей…'],
  [null, [], 'ready', 'Нет моделей', 'Каталог моделей пуст. Попросите администратора добавить модель.'],
  [null, [], 'unreachable', 'Каталог недоступен', 'Сервер не ответил. Список моделей загрузить не удалось.'],
  ['b', [], 'unreachable', 'b', 'Сервер не ответил. Список моделей загрузить не удалось.'],
] as const)('%j chosen among %j, %s: the button says «%s»', (selected, models, status, label, notice) => {
  expect(modelTriggerLabel(models, selected, status)).toBe(label);
  expect(modelMenuNotice(models, status)).toBe(notice);
});

// With three rows, ArrowUp from no row or from the first gives 2, and ArrowDown from 2 gives 0.
// Null says that the key doesn't move the highlight.
test.each([
  ['ArrowDown', [0, 1, 0]],
  ['ArrowUp', [2, 2, 1]],
  ['Home', [0, 0, 0]],
  ['End', [2, 2, 2]],
  ['a', [null, null, null]],
])('%s moves the highlight from no row, the first and the last of three to %j', (key, next) => {
  expect([moveActiveIndex(-1, key, 3), moveActiveIndex(0, key, 3), moveActiveIndex(2, key, 3)]).toEqual(next);
  expect(moveActiveIndex(-1, key, 0)).toBeNull();
});
