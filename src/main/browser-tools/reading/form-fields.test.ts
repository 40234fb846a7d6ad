/*
 * Runs made-up accessible items through grouping, tagging, line writing and lookup by label, and
 * compares the exact text that comes out. Most cases start from described items built here, each a
 * blank page description with a few values changed; the last starts from raw accessibility nodes.
 * Ids such as f1 are given by position after formFields has sorted, so they also check the order.
 */
import { expect, test } from 'vitest';
import type { FieldDescription } from '../../../page-scripts/commands/form-commands.ts';
import { fieldLabelled } from '../acting/find-field.ts';
import { accessibleItems, type DescribedItem, describedItems } from './accessible-items.ts';
import { fieldLine, fieldSpec, formFields } from './form-fields.ts';

const PAGE: FieldDescription = {
  ...{ tag: 'input', type: '', nameAttr: '', ac: '', visible: true, inView: true, readOnly: false, editable: true },
  ...{ value: '', secret: false, min: '', max: '', text: '', choices: null, placeholder: '', y: 0, section: '' },
  ...{ optionLike: false, label: '', title: '', hint: '', ctx: { before: [], after: '' }, legend: '' },
};
/**
 * Shared by the whole file, so element numbers are never repeated, and later items stand lower
 * unless a test sets y itself.
 */
let count = 0;
const item = (role: string, name: string, page: Partial<FieldDescription> = {}, more: Partial<DescribedItem> = {}) => {
  count += 1;
  return { element: count, role, name, value: '', containers: [], ...more, page: { ...PAGE, y: count, ...page } };
};
const tagsOf = (...items: DescribedItem[]) =>
  formFields(items).map((field, index) => fieldSpec(field, `f${index + 1}`).tag);

// Upper is made second but has y 0, so its group comes first. The radios share a name attribute
// and stay together in spite of their different sections. The menu button and the plain button
// give no field, and the last checkbox isn't marked as a secret although its name speaks of СМС,
// because ticking isn't typing.
test('what belongs together is one field, in the order of the page', () => {
  const inGroup = { containers: [{ role: 'group', element: 900, name: 'Питание' }] };
  const lower = item('radio', 'Нижняя', { nameAttr: 'deck', section: 'Ниже' });
  const upper = item('radio', 'Верхняя', { nameAttr: 'deck', section: 'Выше', y: 0 }, { checked: 'true' });
  expect(
    tagsOf(
      upper,
      lower,
      item('checkbox', 'Обед', {}, inGroup),
      item('switch', 'Ужин', {}, { ...inGroup, checked: 'true' }),
      item('button', 'S', { section: 'Размер', optionLike: true }),
      item('button', 'M', { section: 'Размер', optionLike: true }, { pressed: 'true' }),
      item('button', 'Меню', {}, { popup: 'menu' }),
      item('button', 'Заплатить'),
      item('combobox', 'Город', { editable: false }),
      item('listbox', 'Языки', { tag: 'select', choices: ['Русский', 'Татарский'] }),
      item('checkbox', 'Получать СМС', { section: 'Связь' }),
    ),
  ).toEqual([
    'f1 radio: Верхняя | Нижняя =Верхняя',
    'f2 check: Обед | Ужин =Ужин',
    'f3 toggle: S | M =M',
    'f4 popup «Город»',
    'f5 select «Языки»: Русский | Татарский',
    'f6 check: Получать СМС',
  ]);
});

// The second case has no secret flag: its autocomplete value alone matches the pattern for
// secrets.
test.each([
  ['секрет', { secret: true }, {}],
  ['секрет', { ac: 'one-time-code' }, {}],
  ['файл', { type: 'file' }, {}],
  ['недоступно', {}, { disabled: 'true' }],
])('a field that only the person can fill in is marked: %s', (mark, page, more) => {
  expect(tagsOf(item('textbox', 'Поле', page, more))).toEqual([`f1 text «Поле» 👤 ${mark}`]);
});

// The first field has no name and no secret flag, so only its label, Пароль, gives it away. The
// label decides the risk but isn't printed, which is why the line shows empty quotes.
test('a secret is told nowhere that only the words around its field give away, nor a card within other words', () => {
  const secret = item('textbox', '', { label: 'Пароль' }, { value: 'тайна' });
  const note = item('textbox', 'Заметка', {}, { value: 'с карты 4111 1111 1111 1111' });
  expect(tagsOf(secret, note)).toEqual(['f1 text =••• 👤 секрет', 'f2 text «Заметка» =с карты •••']);
  expect(formFields([secret]).map((field) => fieldLine(field, 'f1'))).toEqual(['f1 text «» =•••']);
});

test('a line for a field names what stands around it', () => {
  const [field] = formFields([
    item('spinbutton', 'Мест', { ctx: { before: ['Каюта', 'Взрослых'], after: 'чел.' }, value: '2' }),
  ]);
  expect(fieldLine(field!, 'f1')).toBe('f1 text «Мест» ← «Каюта» «Взрослых» →«чел.» =2');
});

// Items 3 and 4 share a section and become f3, and the two radios become f4, so the seven items
// give five fields.
test.each([
  ['Почта', 'a@b.ru', 'f2 Почта'],
  ['почта', 'x'.repeat(150), 'f2 Почта'],
  ['Согласие', 'да', 'f3 Согласие'],
  ['Реклама', false, 'f3 Реклама'],
  ['Доставка', 'Курьер', 'f4 Доставка'],
  ['Доставка', 'Дирижабль', null],
  ['Поиск', 'x', null],
])('a field is found by what people call it: %s', (label, value, found) => {
  // The search box in the navigation is the one that the last case must not find.
  const inMenu = { containers: [{ role: 'navigation', element: 901, name: '' }] };
  const ways = { containers: [{ role: 'radiogroup', element: 902, name: 'Доставка' }] };
  const items = [
    item('textbox', 'Почта получателя'),
    item('textbox', 'Почта'),
    item('checkbox', 'Согласие', { section: 'Условия' }),
    item('checkbox', 'Реклама', { section: 'Условия' }),
    item('radio', 'Самовывоз', {}, ways),
    item('radio', 'Курьер до двери', {}, ways),
    item('searchbox', 'Поиск', {}, inMenu),
  ];
  const fields = formFields(items).map((field, index) => ({ id: `f${index + 1}`, field }));
  // For a ticked box the label that comes back is the option's own, such as Согласие, not the
  // group's Условия.
  const named = fieldLabelled(fields, label, value);
  expect(named ? `${named.id} ${named.field.label}` : null).toBe(found);
});

test('an editor within an editor is one text box, and what a site calls secret keeps its value', () => {
  // Both nodes are generic and richtext, so only their nesting tells them apart.
  const node = (nodeId: string, parentId?: string) => ({
    ...{ nodeId, ...(parentId && { parentId }), ignored: false, backendDOMNodeId: Number(nodeId) },
    role: { type: 'role', value: 'generic' } as const,
    name: { type: 'computedString', value: 'Код 9 0 6 4' } as const,
    value: { type: 'string', value: '9064' } as const,
    properties: [{ name: 'editable', value: { type: 'token', value: 'richtext' } } as const],
  });
  const items = accessibleItems([node('1'), node('2', '1')]);
  expect(items.map(({ element, role }) => [element, role])).toEqual([[1, 'textbox']]);
  // The key a1 is the mark of element 1. The spaced digits in the name are hidden as one run, so
  // Код 9 0 6 4 becomes Код •••.
  expect(describedItems(items, { a1: { ...PAGE, secret: true } })).toMatchObject([{ name: 'Код •••', value: '•••' }]);
});
