/*
 * Runs the acting commands in a real browser page through a test runtime, with `hooks` and
 * `engine` standing for the cursor. The first test publishes them as a page global that stays for
 * the later ones, so those that call `hooks` after `act.begin` depend on it having run. Between
 * tests only the document's body and the collected messages are cleared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CursorHooks } from '../../cursor/choreography/cursor-hooks.ts';
import { formPart } from '../forms/form-part.ts';
import { definePageGlobal } from '../runtime/page-globals.ts';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { actPart } from './act-part.ts';
import { guardSubmissions, letPersonAct } from './submission-guard.ts';

const { ask, messages } = startTestRuntime(formPart, actPart);
const hooks: CursorHooks = {};
const engine = { nativeFailed: true, mainOff: true, t0: 5 };

beforeEach(() => {
  document.body.innerHTML = '';
  messages.length = 0;
});

test('has no real input without a cursor, and with one only during an act', async () => {
  // Must come before the global is defined below, as "absent" is the answer for a page without a
  // cursor.
  expect(await ask('act.begin', {})).toBe('absent');
  definePageGlobal('__orvantaSpirit', { hooks, engine: () => engine });
  expect(await ask('act.begin', {})).toBe('ok');
  // Both flags are reset in the same object, while `t0` keeps its value.
  expect(engine).toEqual({ nativeFailed: false, mainOff: false, t0: 5 });

  const fallBack = vi.fn();
  // One request more than the 400 fallbacks kept, so adding number 401 drops number 1.
  for (let request = 1; request <= 401; request++)
    hooks.native?.({ op: 'click', x: request, y: 2 }, () => fallBack(request));
  expect(messages[0]).toEqual({ kind: 'native', id: 1, op: 'click', x: 1, y: 2 });
  // The first is forgotten, the others fail once each.
  for (const id of [1, 2, 2]) await ask('native.failed', { id });
  // Number 1 was dropped, and number 2 is removed when it first fails, so its second failure calls
  // nothing.
  expect(fallBack.mock.calls).toEqual([[2]]);

  await ask('act.end', {});
  expect(hooks).toEqual({});
});

test('types past what the page has put on its field', async () => {
  document.body.innerHTML = '<input value="Анна">';
  const field = document.querySelector('input')!;
  // An own property hides the one of the class: writes through it are lost, and reads give "Анна"
  // whatever the field holds.
  Object.defineProperty(field, 'value', { set: () => {}, get: () => 'Анна', configurable: true });
  const heard = vi.fn();
  document.body.addEventListener('input', heard, { once: true });
  await ask('act.begin', {});
  expect(hooks.mainType?.(field, ' К.', false)).toBe(true);
  // Uncovers the class's own getter, which shows what was really typed.
  Reflect.deleteProperty(field, 'value');
  expect([field.value, document.activeElement, heard.mock.calls.length]).toEqual(['Анна К.', field, 1]);
  await ask('blur', {});
  expect(document.activeElement).toBe(document.body);
});

test.each([
  ['<form><button data-pax="a1"><b>Найти</b></button></form>', 'Найти'],
  ['<form id="f"></form><input data-pax="a1" type="image" form="f" title="Вперёд">', 'Вперёд'],
  ['<form><button data-pax="a1" type="button">Ещё</button></form>', null],
  ['<button data-pax="a1">Ещё</button>', null],
])('tells which click would send a form: %s', async (html, name) => {
  document.body.innerHTML = html;
  const aims = [{ pax: 'a1' }];
  // Step 0 aims at the button but isn't a click, and step 1 has no target, so only step 2 can be
  // the answer.
  expect(
    await ask('sends', {
      steps: [{ primitive: 'type', target: aims[0] }, { primitive: 'click' }, { primitive: 'click', target: aims[0] }],
    }),
  ).toEqual(name && { i: 2, name });
});

test('finds such a button by its place, also in a component within a frame', async () => {
  document.body.innerHTML = '<iframe style="margin: 30px"></iframe>';
  const inside = document.querySelector('iframe')!.contentDocument!;
  inside.body.innerHTML = '<p></p>';
  const root = inside.querySelector('p')!.attachShadow({ mode: 'open' });
  root.innerHTML = '<form><button style="width: 90px; height: 40px">Купить</button></form>';
  const { left, top } = document.querySelector('iframe')!.getBoundingClientRect();
  // Places are measured from the top page's viewport, so the frame's own offset is added to reach
  // the button inside it.
  const step = { primitive: 'click', target: { x: left + 60, y: top + 40 } };
  expect(await ask('sends', { steps: [step] })).toEqual({ i: 0, name: 'Купить' });
});

test('stops what the agent would send, and nothing that the person sends', async () => {
  document.body.innerHTML = '<form><button>Отправить</button></form>';
  const button = document.querySelector('button')!;
  // Cancels the submission itself, so that a permitted one doesn't navigate the test page away.
  const sent = vi.fn((submission: Event) => submission.preventDefault());
  document.querySelector('form')!.addEventListener('submit', sent);
  await ask('act.begin', {});

  guardSubmissions();
  // Asking for native input raises the guard too, but here it is armed already.
  hooks.native?.({ op: 'key', key: 'Enter' }, () => {});
  button.click();
  expect(sent).not.toHaveBeenCalled();

  // Disarms the guard and opens a span of 1,000 ms in which the agent's requests can't arm it
  // again.
  letPersonAct();
  // The agent hasn't heard yet that the page is the person's.
  hooks.native?.({ op: 'char', text: 'а' }, () => {});
  button.click();
  expect(sent).toHaveBeenCalledOnce();

  // Arms at once and ends the person's span early, so the count stays at one.
  guardSubmissions();
  button.click();
  expect(sent).toHaveBeenCalledOnce();
});

test('tells which page a tab shows, and marks what is left to the person', async () => {
  history.replaceState(null, '', '#part');
  // The first heading is transparent and passed over; the line break in the second must come out
  // as a single space.
  document.body.innerHTML = `<h1 style="opacity: 0">Скрыто</h1><h1> Корзина
    и заказ</h1><input data-pax="a1">`;
  expect(await ask('pageKey', {})).toMatchObject({ url: location.href.split('#')[0], head: 'Корзина и заказ' });
  // No element carries "a2": it is passed over without failing the command.
  await ask('markSkipped', { ids: ['a1', 'a2'], why: 'Пароль' });
  expect(document.querySelector('input')!.dataset).toMatchObject({ spirit: 'skipped', orvantaWhy: 'Пароль' });
});
