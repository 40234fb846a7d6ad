/*
 * Runs the toaster in a real browser, with a text input beside it that starts out with the focus.
 * Each test pushes messages through toast() and then looks at what the page shows, since the store
 * changes at once but React draws later. Between them they cover the limit of three, the timers,
 * the way of the focus and the place beside the side panel.
 */
import '../theme.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { toast } from './toast-store.ts';
import { Toaster } from './toaster.tsx';

const message = page.getByLabelText('Сообщение');
const status = (text: string) => page.getByRole('status').filter({ hasText: text });

beforeEach(async () => {
  await render(
    <>
      <input aria-label="Сообщение" />
      <Toaster />
    </>,
  );
  await userEvent.click(message);
});

afterEach(() => {
  // Faked timers and the width set on the document's root both outlive the rendered page, so they
  // are undone here.
  vi.useRealTimers();
  document.documentElement.style.removeProperty('--side-panel-width');
});

test('the newest three are shown, and each leaves by its own button', async () => {
  // New ones go in front and only the first three places are kept, so the fourth pushes out
  // «Первый».
  for (const title of ['Первый', 'Второй', 'Третий', 'Четвёртый']) toast({ title });
  await expect
    .poll(() =>
      page
        .getByRole('status')
        .elements()
        .map((card) => card.textContent),
    )
    .toEqual(['Четвёртый', 'Третий', 'Второй']);
  for (const title of ['Четвёртый', 'Третий', 'Второй']) {
    await userEvent.click(status(title).getByRole('button', { name: 'Закрыть' }));
    await expect.element(status(title)).not.toBeInTheDocument();
  }
  await expect.element(message).toHaveFocus();
});

test('one that tells of something under way stands until that has ended, whatever else is told', async () => {
  const { dismiss } = toast({ title: 'Сохраняю', duration: null });
  // With these three in front, «Сохраняю» is at index 3, past the limit, and is kept only because
  // its duration is null.
  for (const title of ['Первый', 'Второй', 'Третий']) toast({ title });
  await expect.element(status('Третий')).toBeVisible();
  await expect.element(status('Сохраняю')).toBeVisible();
  await expect.element(status('Сохраняю').getByRole('button')).not.toBeInTheDocument();
  dismiss();
  await expect.element(status('Сохраняю')).not.toBeInTheDocument();
});

test('an offer is taken once, by keyboard too, and one goes on writing', async () => {
  const undo = vi.fn();
  toast({ title: 'Чат в архиве', action: { label: 'Вернуть', onClick: undo } });
  await expect.element(page.getByRole('button', { name: 'Вернуть' })).toBeVisible();
  // F8 focuses the offer's button and the first Enter takes it; the focus is back in the input
  // before the second Enter, which therefore can't repeat it.
  await userEvent.keyboard('{F8}{Enter}{Enter}');
  expect(undo).toHaveBeenCalledOnce();
  await expect.element(message).toHaveFocus();
});

test('a message goes by itself, but not while somebody reads it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { dismiss } = toast({ title: 'Готово', duration: 500 });
  toast({ title: 'Сохранено', duration: 500 });
  await userEvent.hover(status('Готово'));
  // «Сохранено» is dismissed at 500 ms and removed by 1500 at the latest; the hovered one is asked
  // again at 1500, 2500, 3500 and 4500.
  vi.advanceTimersByTime(5000);
  await expect.element(status('Сохранено')).not.toBeInTheDocument();
  await expect.element(status('Готово')).toBeVisible();
  dismiss();
  await expect.element(status('Готово')).not.toBeInTheDocument();
});

test('what still waits for its end stays, and has its whole time once that has come', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { change } = toast({ title: 'Переносим', duration: null });
  await expect.element(status('Переносим')).toBeVisible();
  vi.advanceTimersByTime(60_000);
  expect(change({ title: 'Перенесено', duration: 500 })).toBe(true);
  await expect.element(status('Перенесено')).toBeVisible();
  vi.advanceTimersByTime(400);
  expect(change({ title: 'Перенесена часть', duration: 500 })).toBe(true);
  await expect.element(status('Перенесена часть')).toBeVisible();
  // That makes 800 ms since the first change but 400 since the second, which began a new 500; the
  // last 100 end it.
  vi.advanceTimersByTime(400);
  await expect.element(status('Перенесена часть')).toBeVisible();
  vi.advanceTimersByTime(100);
  await expect.element(status('Перенесена часть')).not.toBeInTheDocument();
  expect(change({ title: 'Поздно' })).toBe(false);
});

test('messages stand beside the side panel', async () => {
  toast({ title: 'Готово' });
  const rightEdge = () => page.getByRole('region', { name: 'Уведомления' }).element().getBoundingClientRect().right;
  expect(rightEdge()).toBe(innerWidth);
  document.documentElement.style.setProperty('--side-panel-width', '480px');
  expect(rightEdge()).toBe(innerWidth - 480);
});
