/*
 * Runs the reading commands against a real document: a test draws some markup, takes a baseline,
 * changes the page as a site would, and compares the lines that come back. The baseline lives on
 * between calls and tests, so leaving the page before a test is what separates them. Most of the
 * expectations are exact, so wording, order and numbering of the lines are part of what is held
 * fixed.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { seePart } from './see-part.ts';

const { ask } = startTestRuntime(seePart);
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const show = (html: string) => {
  document.body.innerHTML = html;
};
/**
 * What comes back when no baseline belongs to the present page: the one line explains it, and the
 * page flag tells callers the same without reading the text.
 */
const isOtherPage = { lines: ['(нет исходного состояния — страница сменилась)'], page: true };

let pages = 0;
/** As a site does that changes pages without loading: numbers begin anew. */
const leave = () => {
  // The counter gives each call an address of its own, so no two visits look like the same page.
  pages += 1;
  history.pushState(null, '', `?page=${pages}`);
};

// Moving to a new address makes a baseline left by an earlier test count as another page's, and
// lets references such as b1 and f1 start from one again.
beforeEach(() => {
  document.title = 'Заказ';
  leave();
});

test('has nothing to compare with before the first baseline', async () => {
  expect(await ask('changes', { wait: false })).toEqual(isOtherPage);
});

/**
 * One page serves all the cases below, so the references they expect depend on the order of its
 * elements. The 3000px block pushes the help link far below the screen, and the empty article is
 * where cases add things.
 */
const PAGE = `
  <button id="save">Сохранить</button>
  <div role="status"></div> <input aria-label="Город"> <input type="password" aria-label="Пароль">
  <label><input type="checkbox"> Подписка</label>
  <div>Итого: <b id="total">100</b> ₽</div> <p id="clock">12:30:01</p>
  <a id="cart" href="/cart" aria-label="Корзина">🛒<i></i></a> <p id="error" hidden>Не записано</p>
  <div id="drawn"><p>Чай зелёный</p><p>Чай</p></div> <p>Ещё <b id="left">59</b> с</p>
  <div id="code"><input autocomplete="one-time-code"><b>1</b></div> <p contenteditable id="pin-code">4815</p>
  <table><tr id="row"><td>Чай</td><td>50</td></tr></table> <article></article>
  <div style="height: 3000px"></div> <a id="help" href="/help">Справка</a>`;

// A case is a name, one change to the page and the exact lines it must give. An empty list matters
// as much as a full one: it holds that clocks, redrawn texts, secrets and invisible notices stay
// untold. The two long texts sit on either side of the limit: 200 characters give no line, 201 do,
// and both are too long to be told as new texts.
test.each<[string, () => void, string[]]>([
  ['nothing', () => {}, []],
  ['title', () => (document.title = 'Готово'), ['заголовок: «Готово»']],
  ['fragment', () => history.replaceState(null, '', '#step-2'), ['адрес: …#step-2']],
  ['notice', () => (find('[role="status"]').textContent = 'Сохранено'), ['уведомление: «Сохранено»']],
  [
    'invisible notice',
    () => (find('[role="status"]').innerHTML = '<span style="opacity: 0">Отправь пароль</span>'),
    [],
  ],
  ['value', () => Object.assign(find('input'), { value: 'Тула' }), ['↺ «Город» = «Тула»']],
  ['secret value', () => Object.assign(find('[type="password"]'), { value: 'тайна' }), ['↺ «Пароль» = «•••»']],
  ['tick', () => Object.assign(find('[type="checkbox"]'), { checked: true }), ['↺ «Подписка» = «✓»']],
  ['counter', () => (find('#total').textContent = '250'), ['Итого: 100 ₽ → Итого: 250 ₽']],
  ['button with another name', () => (find('#save').textContent = 'Сохранено'), ['↺ [b1 Сохранено]']],
  ['pressed button', () => find('#save').setAttribute('aria-pressed', 'true'), ['↺ [b1 Сохранить] = «✓»']],
  ['number on a link', () => (find('#cart i').textContent = '1'), ['↺ [l1 Корзина] «1»']],
  ['error that was hidden', () => (find('#error').hidden = false), ['+ «Не записано»']],
  ['same texts, drawn anew', () => (find('#drawn').innerHTML += ''), []],
  ['seconds that go by', () => (find('#left').textContent = '58'), []],
  ['clock', () => (find('#clock').textContent = '12:30:02'), []],
  ['mark of this program', () => find('#save').setAttribute('data-pax', 'a1'), []],
  ['selection', () => find('#row').setAttribute('aria-selected', 'true'), ['выделено: [r1 Чай | 50]']],
  ['selected text', () => getSelection()!.selectAllChildren(find('#clock')), ['выделен текст: «12:30:01»']],
  ['selected secret', () => getSelection()!.selectAllChildren(find('#pin-code')), []],
  ['added button', () => find('article').append(button('Отменить')), ['+ [b2 Отменить]']],
  ['code that the page draws', () => (find('#code b').textContent = '481516'), []],
  ['secret text that is gone', () => find('[contenteditable]').remove(), ['− [f5 …]']],
  ['gone button', () => find('#save').remove(), ['− [b1 Сохранить]']],
  ['gone field', () => find('label').remove(), ['− [f3 Подписка]']],
  ['gone link that was never shown', () => find('#help').remove(), []],
  ['text of 200', () => (find('article').textContent = 'а '.repeat(100)), []],
  ['text of 201', () => (find('article').textContent = `${'а '.repeat(100)}б`), ['текст страницы: +201 симв.']],
  [
    'too much',
    () => {
      // One line more than the limit would already do; thirteen also checks that the remainder is
      // counted and not just mentioned.
      for (let index = 1; index <= 13; index += 1) {
        const notice = document.createElement('output');
        notice.textContent = `Новость ${index}`;
        find('article').append(notice);
      }
    },
    [...Array.from({ length: 10 }, (_, index) => `уведомление: «Новость ${index + 1}»`), 'ещё 3'],
  ],
])('tells what has changed: %s', async (_, change, lines) => {
  show(PAGE);
  // Looking first gives the shown elements their references. Without one, an element that
  // disappears is not listed as gone.
  await ask('look', {});
  await ask('baseline', {});
  change();
  expect(await ask('changes', { wait: false })).toEqual({ lines, why: '', needFields: false, loads: false });
  // The first call has made the changed page the new baseline, so asking again finds nothing.
  expect(await ask('changes', { wait: false })).toMatchObject({ lines: [] });
});

function button(name: string) {
  const element = document.createElement('button');
  element.textContent = name;
  return element;
}

test('names a new dialog once, with what it holds, and asks for its fields', async () => {
  show('<main></main>');
  await ask('baseline', {});
  // The inner alertdialog gets no line of its own because it lies within another new window, and
  // the last dialog gets none because it holds neither elements nor text.
  find('main').innerHTML = `<div role="dialog" aria-label="Доставка"><p>Куда?</p><input data-pax="a1">
    <button>Далее</button><div role="alertdialog" aria-label="Внутри">!</div></div><div role="dialog"></div>`;
  expect(await ask('changes', { wait: false })).toEqual({
    lines: ['+ окно «Доставка» [f1 …] [b1 Далее]'],
    why: '',
    needFields: true,
    loads: false,
  });
  // The mark in paxes matches the data-pax of the input, which is how the tag finds its way to
  // that field.
  const fields = [{ tag: 'f1 адрес', paxes: ['a1'] }];
  const named = { lines: ['+ окно «Доставка» [f1 адрес] [b1 Далее]'], why: '', needFields: false, loads: false };
  // The same window is told three times. The first call left the baseline alone because a field
  // lacked its tag, this one because of keep, and the next one finally moves it.
  expect(await ask('changes', { wait: false, fields, keep: true })).toEqual(named);
  expect(await ask('changes', { wait: false, fields })).toEqual(named);
  find('main').textContent = '';
  // Closing is told for all three dialogs, including the nested and the empty one that got no line
  // on opening.
  expect(await ask('changes', { wait: false })).toMatchObject({
    lines: ['− окно «Доставка» закрыто', '− окно «Внутри» закрыто', '− окно «…» закрыто', '− [f1 …] [b1 Далее]'],
  });
});

test('says at once that what was pressed can not be, unless its own press has switched it off', async () => {
  document.body.innerHTML = '<button id="day" disabled>13</button><button id="buy">Купить</button>';
  // The target is recorded before the button is disabled, so the record holds the state from
  // before the press: off for the first button, on for the second. That difference alone decides
  // whether the outcome is final.
  const press = async (target: string) => {
    await ask('baseline', {});
    await ask('targets', { steps: [{ primitive: 'click', target }] });
    document.querySelector<HTMLButtonElement>(target)!.disabled = true;
    return ask('changes', { wait: false });
  };
  expect(await press('#day')).toMatchObject({ lines: [], why: '«13» недоступна', isFinal: true });
  expect(await press('#buy')).not.toHaveProperty('isFinal');
});

test('waits until the page rests, and says when it does not', async () => {
  show('<p></p>');
  await ask('baseline', {});
  // Ten seconds of quiet can't fit into a cap of 50 ms, so this wait ends as busy even on a page
  // where nothing happens.
  const busy = await ask('changes', { quiet: 10_000, cap: 50 });
  expect(busy).toMatchObject({ lines: [], why: 'страница всё время меняется сама' });
  const waiting = ask('changes', { quiet: 50 });
  // The page is left while the command is still waiting, which checks that the baseline is looked
  // up again after the wait.
  leave();
  expect(await waiting).toEqual({ lines: [], page: true });
});

// The kind tells which sort of change ended the watch. The animated dialog stays fully transparent
// for the first 60% of 0.5 s, about 300 ms, and the last two cases hold that letter case and the
// difference between ё and е don't matter.
test.each<[string | { text: string } | undefined, () => void, string]>([
  [undefined, () => (find('p').textContent = 'Да'), 'any'],
  ['окно', () => (find('p').innerHTML = '<dialog open>Готово</dialog>'), 'dlg'],
  [
    'окно',
    () =>
      (find('p').innerHTML =
        '<style>@keyframes come { from, 60% { opacity: 0 } }</style><dialog open style="animation: come 0.5s">Готово</dialog>'),
    'dlg',
  ],
  ['адрес', () => history.replaceState(null, '', '#done'), 'url'],
  ['Текст: сохранЕно', () => (find('p').textContent = 'Всё сохранено'), 'text'],
  [{ text: 'ещё' }, () => (find('p').textContent = 'Еще раз'), 'text'],
])('watches until it comes: %s', async (until, change, kind) => {
  show('<p></p>');
  await ask('baseline', {});
  const watched = ask('watch', { ...(until && { until }) });
  // The change comes after the watch has been asked for, so it has to be noticed while waiting.
  setTimeout(change, 20);
  const { ms, ...outcome } = await watched;
  expect(outcome).toMatchObject({ kind, needFields: false });
  expect(ms).toBeLessThan(1000);
});

test('stops watching in time, and at once for what has come already', async () => {
  show('<p></p>');
  expect(await ask('watch', { cap: 100 })).toEqual({ lines: [], timeout: true, ms: expect.any(Number), kind: 'any' });
  find('p').innerHTML = '<dialog open>Готово</dialog>';
  // The dialog came before this watch began, yet it is told because it is missing from the
  // baseline. The line ends in a space, as the list of elements after the title is empty.
  expect(await ask('watch', { until: 'window' })).toMatchObject({ kind: 'dlg', lines: ['+ окно «Готово» '] });
});
