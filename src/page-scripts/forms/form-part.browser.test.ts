/*
 * Checks the form commands in a real browser, since their answers depend on layout, styles, shadow
 * roots and frames. Each test writes markup with data-pax marks into the body, asks by command
 * name and compares the answer. All share one runtime and one document, so the body is emptied
 * after each test, lest marks such as a1 be found again in the next.
 */
import { afterEach, expect, test } from 'vitest';
import type { FieldSpec } from '../commands/form-commands.ts';
import { startTestRuntime } from '../runtime/test-runtime.ts';
import { formPart } from './form-part.ts';

const { ask } = startTestRuntime(formPart);

afterEach(() => {
  document.body.innerHTML = '';
});

/**
 * One mark serves as the id and as the only element of the field.
 */
const field = (mark: string, tag: string, opts: readonly string[] | null = null): FieldSpec => ({
  id: mark,
  tag,
  paxes: [mark],
  opts,
});

test('describes a field as a person sees it', async () => {
  document.body.innerHTML = `
    <form>
      <p>Куда везти</p>
      <fieldset><legend>Адрес</legend>
        <label>Город <select data-pax="a1"><option>Москва</option><option>Казань</option></select></label>
        <div><span>Улица</span><div><input data-pax="a2" value="Ленина" aria-describedby="hint"></div></div>
        <i id="hint">Без номера дома</i>
      </fieldset>
      <label>Пароль <input data-pax="a3" type="password" value="тайна"></label>
      <input data-pax="a4" type="hidden">
    </form>`;
  // Without ids every marked field is described.
  const described = await ask('paxinfo', {});

  expect(described.a1).toMatchObject({
    tag: 'select',
    label: 'Город',
    legend: 'Адрес',
    title: 'Адрес',
    value: 'Москва',
    choices: ['Москва', 'Казань'],
    visible: true,
    editable: false,
  });
  expect(described.a2).toMatchObject({
    label: 'Улица',
    hint: 'Без номера дома',
    value: 'Ленина',
    editable: true,
    secret: false,
    ctx: { before: ['Адрес', 'Город', 'Улица'], after: 'Без номера дома' },
  });
  expect(described.a3).toMatchObject({ label: 'Пароль', value: '•••', secret: true });
  expect(described.a4).toMatchObject({ visible: false });
  // Searches the whole answer, so that the password can't slip through in some other property,
  // such as a text nearby.
  expect(JSON.stringify(described)).not.toContain('тайна');
  // An id with quotes and brackets must neither break the search nor match; it is just missing
  // from the answer.
  expect(Object.keys(await ask('paxinfo', { ids: ['a2', 'a9"]'] }))).toEqual(['a2']);
  // An empty list asks for nothing, unlike a missing one.
  expect(await ask('paxinfo', { ids: [] })).toEqual({});
});

test('knows the fields of component libraries: clear ones over a choice, and switches named by their row', async () => {
  // The input is fully transparent over the text of its choice and still has to count as visible.
  // The switches have no label of their own, and the title of the radio buttons stands several
  // boxes away from them.
  document.body.innerHTML = `
    <div><input data-pax="a1" role="combobox" readonly style="opacity: 0; width: 90px"><span>Каждый день</span></div>
    <ul><li><h4>Звук</h4><p>Во время звонка</p><button data-pax="a2" role="switch"></button></li>
      <li><h4>Почта</h4><button data-pax="a3" role="switch"></button></li></ul>
    <div><div><label>Оплата</label></div><div><div><div><div id="pay">
      <label><input type="radio" data-pax="a4">Картой</label><label><input type="radio">Наличными</label>
    </div></div></div></div></div>`;
  expect(await ask('paxinfo', {})).toMatchObject({
    a1: { visible: true },
    a2: { label: 'Звук' },
    a3: { label: 'Почта' },
    a4: { section: 'Оплата' },
  });
});

test('finds fields in components and frames', async () => {
  document.body.innerHTML = '<div id="host"><p>Кому</p></div><iframe srcdoc="<input data-pax=a2 name=inner>"></iframe>';
  // The slot comes first, so the host's own paragraph is read before the label inside the
  // component.
  document.querySelector('#host')!.attachShadow({ mode: 'open' }).innerHTML =
    '<slot></slot><label>Имя <input data-pax="a1"></label>';
  // The frame gets its document only after the markup is set; before that its field can't be
  // found.
  await new Promise((loaded) => document.querySelector('iframe')!.addEventListener('load', loaded));
  expect(await ask('paxinfo', {})).toMatchObject({
    a1: { label: 'Имя', visible: true },
    a2: { nameAttr: 'inner', visible: true },
  });
  const fields = [field('a1', 'имя'), field('a2', 'рамка')];
  expect(await ask('outline', { fields })).toBe('Кому\nИмя\n  [имя]\n  [рамка]');
  expect(await ask('pageMap', { fields })).toBe('Кому\nИмя\n[имя]\n[рамка]  (в окне или фрейме)');
});

test('outlines a form and maps its page', async () => {
  // Hidden, transparent and folded texts, and what the textarea holds, must be missing from both
  // answers. The second "Курьер" is missing too, as it equals a choice of the second field.
  document.body.innerHTML = `
    <h1>Заказ</h1><a href="/">Каталог</a>
    <form>
      <p>Кому</p><input data-pax="a1"><p hidden>Скрыто</p>
      <div style="opacity: 0"><p>Прозрачно</p></div><details><p>Свёрнуто</p></details><p style="color: transparent">Тоже</p>
      <button data-pax="a2" type="button">Курьер</button> <span>Курьер</span>
      <p>${'а'.repeat(161)}</p><textarea>4111 1111 1111 1111</textarea>
    </form>
    <p style="margin-top: 3000px">Внизу</p>`;
  // No element bears the mark a9, so this field has to come in the closing line.
  const fields = [field('a1', '1 Кому'), field('a2', '2 Способ', ['Курьер']), field('a9', '3 Нет')];

  expect(await ask('outline', { fields })).toBe(
    ['Кому', '  [1 Кому]', '  [2 Способ]', `${'а'.repeat(157)}…`, '  [3 Нет]   (вне формы)'].join('\n'),
  );
  // The map cuts texts at 80 characters, the ellipsis included, so 79 letters remain of the 161.
  const lines = ['# Заказ', '[ссылка «Каталог»]', 'Кому', '[1 Кому]', '[2 Способ]', `${'а'.repeat(79)}…`];
  const map = await ask('pageMap', { fields });
  expect(map).toBe([...lines, 'Внизу', '[3 Нет]  (в окне или фрейме)'].join('\n'));
  // One character too few for the whole map: only the plain text 3000px down is dropped, which
  // gives the count of 1.
  expect(await ask('pageMap', { fields, max: map.length - 1 })).toBe(
    [...lines, '[3 Нет]  (в окне или фрейме)', '… ещё 1 строк вне экрана (вся страница — study)'].join('\n'),
  );
  // The heading takes 7 characters and the line break one, so a limit of 9 leaves just the bracket
  // of the next line.
  expect(await ask('pageMap', { fields, max: 9 })).toBe('# Заказ\n[\n… обрезано (вся страница — study)');
});

test('finds what belongs to a field: the choice shown beside it and the one to choose', async () => {
  document.body.innerHTML = `
    <div><input data-pax="a1"> <b>Санкт-Пётр</b></div>
    <ul id="list"><li>Казань, Россия</li><li><span>Казань</span></li></ul>
    <ul style="margin-top: 900px"><li>Самара</li></ul>`;
  // Case and the dots of "ё" make no difference.
  expect(await ask('shownNear', { pax: 'a1', val: 'санкт-петр' })).toBe(true);
  expect(await ask('shownNear', { pax: 'a9', val: '' })).toBe(false);

  const option = await ask('nearOption', { pax: 'a1', val: 'КАЗАНЬ' });
  // The exact text wins over the longer one that begins with it, and the mark goes to the span
  // rather than to the list item around it.
  expect(document.querySelector(`[data-pax-tmp="${option?.pax}"]`)?.outerHTML).toMatch(/^<span/);
  // The only match stands 900px further down, which is too far to belong to the field.
  expect(await ask('nearOption', { pax: 'a1', val: 'Самара' })).toBeNull();
});

// A filled background tells the main button in the first case. In the second it loses to a button
// without a type, which HTML takes for a submit button. A lone closing cross gives none.
test.each([
  [
    '<button type="button">Нет</button><button type="button" style="background: red">Да, удалить</button>',
    'Да, удалить',
  ],
  ['<button type="button" style="background: red">Нет</button><button>Сохранить</button>', 'Сохранить'],
  ['<button>×</button>', null],
])('tells the main button of a dialog', async (buttons, name) => {
  // Takes the browser's own background off all buttons, so that only the inline red stands out.
  document.body.innerHTML = `<style>button { background: none }</style><div data-pax="a1">${buttons}</div>`;
  const found = await ask('primaryButton', { pax: 'a1' });
  expect(found && document.querySelector(`[data-pax-tmp="${found.pax}"]`)?.textContent).toBe(name);
});
