/*
 * Runs form filling end to end: a page of the test site is opened in a tab, the `fill` tool is
 * called as the model would call it, and both its told lines and the values left in the page are
 * checked. All tests share one site and one set of tabs, so each opens its page under a tab name
 * of its own. The person is played by real presses, typing and scrolling in that tab, since
 * handing over, undoing and breaking off depend on telling their input from the agent's.
 */
import { afterAll, expect, test } from 'vitest';
import { startBrowserTools } from '../test-browser-tools.ts';

const { site, tabs, allowed, textOf, visit, close, activeTab, press, pressOn, scroll, fieldValue, insert, sent } =
  await startBrowserTools();
afterAll(close);
allowed.add(site.origin);

/**
 * The keys are labels as a model would write them. "Присылать новости" is only the start of
 * "Присылать новости о парусах" and must still find f7; the password and the card number are given
 * so that the refusal to fill them in can be seen.
 */
const ORDER = {
  ...{ Имя: 'Анна Ветрова', Город: 'Сосновка', 'Дата доставки': '12.05.2027', 'Записка курьеру': 'Позвоните' },
  ...{ 'Присылать новости': 'нет', Пароль: 'x', 'Номер карты': '1' },
};

test('a form is filled in but for its secrets, and the person takes it back or sends it, once', async () => {
  await visit('order', '/order');
  const fill = () => textOf('order', 'fill', { values: ORDER, handoff: 'Отправить заказ' });
  const told = await fill();
  expect(told).toMatch(
    /с · ✓ f1 Имя, f2 Город = Сосновка, f3 Дата доставки, f4 Записка курьеру, f7 Присылать новости о парусах = нет · ⏭ f5 Пароль покупателя: секрет; f6 Номер карты: секрет$/m,
  );
  expect(told).toContain('✓ передано человеку: b1 «Отправить заказ» — ждёт решения');

  // The person adds to a field that the agent filled in, before they undo the rest.
  await pressOn('order', '/order', '[name="Записка"]');
  tabs.input('order', await activeTab('order'), [{ kind: 'text', text: '!' }]);
  await expect.poll(() => fieldValue('/order', '[name="Записка"]')).toContain('!');
  const state = await tabs.agent.link('order', await activeTab('order'))!.bridge('state', {});
  const { x, y } = state!.plaque!.undo;
  await press('order', x, y);
  expect(await textOf('order', 'watch', { until: 'человек' })).toContain('человек отменил ввод у «Отправить заказ»');
  // Undoing spares the field that the person has changed since, while the others go back to what
  // the page held before: "Гость" for the name, nothing for the city.
  expect(await fieldValue('/order', '[name="Записка"]')).toContain('!');
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Гость');
  expect(await fieldValue('/order', '[name="Город"]')).toBe('');

  // The first fill was forgotten once its queue was empty, so the same values start a new one and
  // hand the button over again.
  await fill();
  await pressOn('order', '/order', 'form button');
  const decided = await textOf('order', 'watch', { until: 'человек' });
  expect(decided).toContain('👤 человек нажал «Отправить заказ»');
  expect(decided).toContain('Билет принят');
  // One request in the whole test, the person's own press: neither filling in nor handing over may
  // send the form.
  expect(sent('/received')).toBe(1);
}, 60_000);

test('a long form is filled in by several calls', async () => {
  const arrived = site.arrival('/order');
  await tabs.open('long', `${site.origin}/order?questions=8`, {});
  await arrived;
  const numbers = Array.from({ length: 8 }, (_, index) => index + 1);
  const values = Object.fromEntries(numbers.map((number) => [`Вопрос ${number}`, `Ответ ${number}`]));
  // The time is checked only after the first field has been tried, so even a tiny `maxSec` gets
  // one field done. Seven fields come before the questions, so question 1 is f8 and question 8 is
  // f15.
  const first = await textOf('long', 'fill', { values, maxSec: 0.5 });
  expect(first).toMatch(/^блок 1 .*✓ f8 Вопрос 1.* · осталось [1-7]$/m);
  // Neither value can be queued, one being a secret and the other having no field. The questions
  // still waiting are carried over, and block 2 goes on with them.
  const more = { values: { Пароль: 'x', Отчество: 'x' }, maxSec: 0.1 };
  expect(await textOf('long', 'fill', more)).toMatch(/^блок 2 .* · ⏭ f5 Пароль.*: секрет; Отчество: нет поля · остал/m);
  const last = await textOf('long', 'fill', { continue: true, maxSec: 60, handoff: 'Отправить заказ' });
  expect(last).toMatch(/^блок 3 .*f15 Вопрос 8\n.*✓ передано человеку: b1 «Отправить заказ»/ms);
  expect(await fieldValue('/order', '[name="Вопрос 8"]')).toBe('Ответ 8');
  expect(await textOf('long', 'fill', { continue: true })).toContain('продолжать нечего');
}, 60_000);

test('fields that take no value count to the time of a call as well', async () => {
  await visit('stubborn', '/cabins');
  const names = ['Раз', 'Два', 'Три'];
  // Each field empties itself on input, so it refuses its value. After the first refusal the 0.1
  // seconds are over and two fields remain; were only filled fields counted, the call would try
  // all three.
  await insert('/cabins', names.map((name) => `<p><label>${name} <input oninput="this.value = ''"></label>`).join(''));
  const values = Object.fromEntries(names.map((name) => [name, 'слово']));
  expect(await textOf('stubborn', 'fill', { values, maxSec: 0.1 })).toMatch(/f1 Раз: не принял .* · осталось 2$/m);
}, 60_000);

/**
 * Changes the address without loading a document, so the fields stay the same elements.
 */
const NEXT_PAGE = `history.pushState(0, '', '?2')`;
// The address alone doesn't decide whether the form is gone: filling goes on while the next
// field's element is still in the page. In the last two cases one field remains, not two, because
// the password was set aside before the first field was typed.
test.each([
  [
    'notes in the address what was chosen is filled in whole',
    NEXT_PAGE,
    /✓ f1 Раз, f2 Два · ⏭ f3 Пароль: секрет\n/,
    true,
  ],
  [
    'goes with its page is not left to the person as if it were complete',
    `${NEXT_PAGE}; this.form.replaceWith(next.content)`,
    /✓ f1 Раз.*\n✗ страница сменилась — остальные поля \(1\) не заполнял и «Заплатить» не передал\n→ /,
    false,
  ],
  [
    'leads to a page that could not be reached is not filled in behind it',
    `location.href = 'http://nowhere.invalid/'`,
    /✓ f1 Раз · .*\n✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\) — остальные поля \(1\) не заполнял и «Заплатить» не передал\n→ /,
    false,
  ],
])(
  'a form that %s',
  async (_, onInput, report, isHandedOver) => {
    await visit('moving', '/cabins');
    const formWith = (attributes: string) => {
      const fields = ['Раз', 'Два', 'Пароль'].map((name) => `<label>${name} <input ${attributes}></label>`);
      return `<form>${fields.join('')}<button>Заплатить</button></form>`;
    };
    // What a template holds isn't part of the page until the handler puts it there, so the second
    // form has the same labels but new elements.
    await insert('/cabins', `${formWith(`oninput="${onInput}"`)}<template id="next">${formWith('')}</template>`);
    const told = await textOf('moving', 'fill', { values: { Раз: '1', Два: '2', Пароль: 'x' }, handoff: 'Заплатить' });
    expect(told).toMatch(report);
    expect(told.includes('передано человеку')).toBe(isHandedOver);
  },
  60_000,
);

test('a form that notes in the address what was chosen is filled in by number, too, and its button found', async () => {
  await visit('counted', '/cabins');
  // The first input takes away the button before "Заплатить", so b2 no longer counts to it. The
  // number must be resolved before any field is filled in. Later inputs find no `help` any more,
  // hence the `?.`.
  const changes = `${NEXT_PAGE}; this.form.help?.remove()`;
  const fields = ['Раз', 'Два'].map((name) => `<label>${name} <input oninput="${changes}"></label>`);
  await insert(
    '/cabins',
    `<form>${fields.join('')}<button type="button" name="help">?</button><button>Заплатить</button></form>`,
  );
  expect(await textOf('counted', 'look')).toContain('[b2 Заплатить]');
  const told = await textOf('counted', 'fill', { values: { f1: '1', f2: '2' }, handoff: 'b2' });
  expect(told).toMatch(/✓ f1 Раз, f2 Два\n→ .*✓ передано человеку: b\d «Заплатить»/s);
}, 60_000);

test('a fill that the person has broken off goes on only when that is asked for', async () => {
  await visit('broken', '/order');
  const values = { Имя: 'Анна Сергеевна Ветрова из Сосновки', 'Записка курьеру': 'Позвоните' };
  // Not awaited, so that the scroll below falls into the typing; the long name leaves time for it.
  const typed = textOf('broken', 'fill', { values });
  await expect.poll(() => fieldValue('/order', '[name="Имя"]'), { interval: 20 }).toContain('Анна');
  await scroll('broken');
  expect(await typed).toContain('The person took over');
  tabs.turns.started('broken');
  // New values after a break don't take the old queue along, so the note stays empty. Only
  // `continue` would go on with it.
  expect(await textOf('broken', 'fill', { values: { Имя: 'Олег' } })).toMatch(/✓ f1 Имя$/m);
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Олег');
  expect(await fieldValue('/order', '[name="Записка"]')).toBe('');
}, 30_000);

test('a field that wants a choice of the site is filled in by one, or left with the choices named', async () => {
  await visit('choice', '/cabins');
  // The two addresses differ only in their last digit: "Лесная 1" must pick "д 1" although "д 10"
  // begins alike.
  const entries = ['г Сосновка, ул Лесная, д 1', 'г Сосновка, ул Лесная, д 10'].map(
    (text) => `<div onmousedown="home.value = this.textContent; offered.hidden = true">${text}</div>`,
  );
  // The list opens 300 ms after the input, so the choice has to be waited for. The phone field
  // empties itself when its text begins with 7 or 8, so the number can't stay as it was given.
  await insert(
    '/cabins',
    `<label>Адрес <input id="home" oninput="setTimeout(() => { offered.hidden = false }, 300)"></label>
    <div id="offered" hidden style="position: absolute; background: white; cursor: pointer">${entries.join('')}</div>
    <p><label>Телефон <input oninput="if (/^[78]/.test(this.value)) this.value = ''"></label>
    <p><label><input type="checkbox"> Реклама</label>`,
  );
  const fill = (values: object) => textOf('choice', 'fill', { values, quiet: true });
  expect(await fill({ Адрес: 'Сосновка, Лесная 1', Телефон: '8 916 123-45-67', Реклама: '' })).toMatch(
    /✓ f1 Адрес, f2 Телефон · ⏭ f3 Реклама: пустое значение ничего не выбирает$/m,
  );
  expect(await fieldValue('/cabins', '#home')).toBe('г Сосновка, ул Лесная, д 1');
  expect(await fill({ Адрес: 'Псков' })).toContain('из списка ничего не выбрано: «г Сосновка, ул Лесная, д 1», «г');
  // With no fitting choice the typed text stays in the field, and the refusal names what the list
  // offered.
  expect(await fieldValue('/cabins', '#home')).toBe('Псков');
}, 60_000);
