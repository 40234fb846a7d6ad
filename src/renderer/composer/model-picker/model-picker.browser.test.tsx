/*
 * Drives the picker in a real browser next to a text field that stands in for the composer. The
 * tests follow the focus: it goes to the list on opening and back to the field after a choice or
 * Escape, so that the next letter typed lands in the message. The picker is controlled and
 * onChange is a mock, so a pick is reported but the shown value stays what the test passed.
 */
import '../../theme.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { ModelPicker, requestModelPicker } from './model-picker.tsx';

/**
 * The id is the name in lower case, so a pick of «Точная» is expected as 'точная'.
 */
const model = (name: string, change: Partial<CatalogModel> = {}): CatalogModel => ({
  id: name.toLowerCase(),
  name,
  description: null,
  acceptsImage: false,
  acceptsPdf: false,
  capabilitiesVerifiedAt: null,
  ...change,
});
const MODELS = [model('Быстрая'), model('Точная', { acceptsImage: true }), model('Простая')];

const button = page.getByRole('button');
const list = page.getByRole('listbox', { name: 'Модели' });
const message = page.getByLabelText('Сообщение');
const onChange = vi.fn();

const picker = (value: string | null, models = MODELS) => (
  <>
    <textarea aria-label="Сообщение" data-composer-input />
    <ModelPicker models={models} value={value} status="loading" onChange={onChange} />
  </>
);

/**
 * The list keeps the focus itself and only names its active row by id, so document.activeElement
 * would not tell which row that is. Null means that no row is active.
 */
function activeRow(): string | null {
  const id = list.element().getAttribute('aria-activedescendant');
  return id && (document.getElementById(id)?.textContent ?? null);
}

beforeEach(() => {
  onChange.mockClear();
});

test('a model is picked by keyboard, and the next letter goes into the message', async () => {
  await render(picker('точная'));
  await userEvent.click(button);
  await expect.element(list).toHaveFocus();
  expect(activeRow()).toBe('Точная');
  await expect.element(page.getByRole('option', { selected: true })).toHaveTextContent('Точная');
  await expect.element(page.getByRole('img', { name: 'принимает картинки' })).toBeVisible();
  // From the second row, one step up reaches the first and the next wraps round to the last.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  expect(activeRow()).toBe('Простая');
  await userEvent.keyboard('{Home}{Enter}а');
  expect(onChange).toHaveBeenCalledExactlyOnceWith('быстрая');
  await expect.element(message).toHaveValue('а');
  await expect.element(list).not.toBeInTheDocument();
  await expect.element(message).toHaveFocus();

  await userEvent.click(button);
  await userEvent.click(page.getByRole('option', { name: 'Простая' }));
  expect(onChange).toHaveBeenLastCalledWith('простая');
  await userEvent.click(button);
  await expect.element(list).toHaveFocus();
  // The field still holds «а» from the first pick, hence «аб».
  await userEvent.keyboard('{Escape}б');
  await expect.element(message).toHaveValue('аб');
});

test('another screen opens the picker; of a model that is gone nothing is marked or picked', async () => {
  await render(picker('старая'));
  await expect.element(button).toHaveTextContent('старая');
  requestModelPicker();
  await expect.element(list).toHaveFocus();
  expect(page.getByRole('option', { selected: true }).elements()).toEqual([]);
  // No row is active here, so Enter has nothing to pick; the arrow below then starts from the
  // first row.
  await userEvent.keyboard('{Enter}');
  expect(onChange).not.toHaveBeenCalled();
  await userEvent.keyboard('{ArrowDown} ');
  expect(onChange).toHaveBeenCalledExactlyOnceWith('быстрая');
});

test('a picker opened too early tells so, and takes the keys as soon as the models are there', async () => {
  const { rerender } = await render(picker(null, []));
  await expect.element(button).toHaveTextContent('Загружаю модели…');
  await userEvent.click(button);
  await expect.element(page.getByRole('status')).toHaveTextContent('Загружаю список моделей…');
  // The popover stays open over this change: the notice gives way to the list, which must take the
  // focus on appearing.
  await rerender(picker('точная'));
  await expect.element(list).toHaveFocus();
  expect(activeRow()).toBe('Точная');
});
