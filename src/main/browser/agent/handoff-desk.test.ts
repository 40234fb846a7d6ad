/*
 * Takes one HandoffDesk through a page's notes and checks what the model reads, how often, and
 * when a wait ends. The desk keeps its state from block to block, so each step builds on the ones
 * before it.
 */
import { expect, test, vi } from 'vitest';
import { HandoffDesk } from './handoff-desk.ts';

/**
 * Nobody aborts this signal, so a wait here ends by a note, by `left()` or by its time.
 */
const never = new AbortController().signal;

// The five calls of `changed` are two notes of `open`, two of `undo` and one `left()`. The
// withdrawal with nothing open adds none, nor do `take()` and `giveBack()`.
test('tells the model once what the person has decided, and again when the answer was lost', async () => {
  const changed = vi.fn();
  const desk = new HandoffDesk(changed);
  desk.noted({ state: 'withdrawn', name: 'Найти', n: 0 });
  expect(changed).not.toHaveBeenCalled();

  desk.noted({ state: 'open', name: ' «Купить»\n сейчас ', n: 0 });
  expect(desk.pending).toBe('Купить сейчас');
  const decided = desk.decided(never, 10_000);
  desk.noted({ state: 'undo', name: 'Купить', n: 3 });
  expect([await decided, desk.pending]).toEqual([true, null]);
  const line = '👤 человек отменил ввод у «Купить» — возвращены прежние значения полей: 3';
  expect([desk.take(), desk.take()]).toEqual([line, '']);
  desk.giveBack('другое');
  expect(desk.take()).toBe('');
  desk.giveBack(line);
  expect([await desk.decided(never, 0), desk.take()]).toEqual([true, line]);
  expect(await desk.decided(never, 10)).toBe(false);
  desk.noted({ state: 'undo', name: 'Купить', n: 0, left: ['Город', '«Доставка»\n'] });
  expect(desk.take()).toBe('👤 человек отменил ввод у «Купить» — проверить и поменять вручную: «Город», «Доставка»');

  desk.noted({ state: 'open', name: 'Найти', n: 0 });
  desk.giveBack(line);
  expect(desk.take()).toBe('');
  const unanswered = desk.decided(never, 60_000);
  desk.left();
  expect(await unanswered).toBe(false);
  expect([desk.pending, changed.mock.calls.length]).toEqual([null, 5]);

  desk.noted({ state: 'open', name: 'Найти', n: 0 });
  const undone = desk.decided(never, 60_000);
  desk.noted({ state: 'undoing', name: 'Найти', n: 0 });
  desk.left();
  expect([await undone, desk.take()]).toEqual([true, '👤 человек отменил ввод у «Найти»']);
});
