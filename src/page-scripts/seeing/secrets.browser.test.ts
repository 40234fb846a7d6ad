/*
 * Checks in a real browser which texts and fields count as secret, and that masking them for a
 * picture can be undone. Most tests write markup into the body and ask about the fields found
 * there, since the rules read computed styles, labels and neighbouring boxes. The password test
 * also depends on listeners that must be in place before a field changes its type.
 */
import { beforeEach, expect, test } from 'vitest';
import { looksLikeCard, scrubCards } from '../../shared/card-numbers.ts';
import { isSecretField, watchPasswords } from './secret-fields.ts';
import { areSecretsMasked, maskSecrets, unmaskSecrets } from './secret-mask.ts';

beforeEach(() => {
  document.body.innerHTML = '';
});

/**
 * Replaces the whole body, so fields from an earlier call are detached. Fields inside a shadow
 * root aren't returned.
 */
const show = (html: string) => {
  document.body.innerHTML = html;
  return Array.from(document.querySelectorAll('input, textarea, select, [contenteditable]'));
};

test.each([
  ['Карта 4111 1111 1111 1111 12/27', 'Карта [скрыто] 12/27'],
  ['4111-1111-1111-1111 123', '[скрыто] 123'],
  ['12 4111111111111111, 5500 0000 0000 0004.', '12 [скрыто], [скрыто].'],
  ['4111 1111 1111 1112', '4111 1111 1111 1112'],
  ['+7 495 123-45-67, 1 2 3', '+7 495 123-45-67, 1 2 3'],
  ['Карта 3782 822463 10005, 411111 1111111111', 'Карта [скрыто], [скрыто]'],
  ['Заказ 5077 4111 1111 1111 1111', 'Заказ 5077 [скрыто]'],
  ['Итого 1 250 000 1 310 500 1 422 700', 'Итого 1 250 000 1 310 500 1 422 700'],
  ['ОГРН 1027700100201', 'ОГРН 1027700100201'],
  ['2016 2017 2018 2019 2020 2021 2022', '2016 2017 2018 2019 2020 2021 2022'],
])('hides card numbers in a text: %s', (text, scrubbed) => {
  expect(scrubCards(text, '[скрыто]')).toBe(scrubbed);
  // A card within other words is scrubbed, yet the text as a whole is no card's number.
  expect(looksLikeCard(text)).toBe(false);
});

/**
 * The shared parent matters: a box with maxlength 1 counts as part of a code if one of its three
 * nearest ancestors holds at least four such boxes. Values that aren't given become empty.
 */
const boxes = (count: number, attributes: string, values: readonly string[] = []) =>
  `<div>${Array.from({ length: count }, (_, index) => `<input ${attributes} value="${values[index] ?? ''}">`).join('')}</div>`;

/** What the agent must not fill or read, and what a picture or a copy of the page must not show. */
test.each([
  ['<input type="password">', true, true],
  ['<input autocomplete="section-a cc-exp-month">', true, true],
  ['<input style="-webkit-text-security: disc">', true, true],
  ['<label>Код из СМС <input></label>', true, true],
  ['<b id="a">Пароль</b><i contenteditable aria-labelledby="a"></i>', true, true],
  ['<input placeholder="Код" maxlength="6">', true, true],
  ['<input placeholder="Код" maxlength="20">', false, false],
  ['<input placeholder="Промокод, код" maxlength="6">', false, true],
  ['<input name="passport">', false, true],
  ['<input placeholder="Компас">', false, false],
  ['<input type="checkbox" name="password">', false, false],
  [boxes(6, 'maxlength="1"'), true, true],
  [boxes(4, 'maxlength="4"', ['4111', '1111', '1111', '1111']), true, true],
  [boxes(4, 'maxlength="4"', ['4111', '1111', '1111', '1112']), false, false],
  ['<input value="4111 1111 1111 1111 12/27">', true, true],
  ['<textarea>4111 1111 1111 1111</textarea>', false, true],
  ['<textarea>с карты 4111 1111 1111 1111</textarea>', false, true],
])('knows secret fields: %s', (html, secret, cautious) => {
  // The plain rules come first, the cautious ones second. The name "passport" gives false, then
  // true: "pass" alone is a secret word only for the cautious.
  for (const field of show(html))
    expect([isSecretField(field), isSecretField(field, { cautious: true })]).toEqual([secret, cautious]);
});

test('remembers a password that its eye button shows', async () => {
  watchPasswords(document);
  const [field] = show('<input type="password" value="тайна">') as [HTMLInputElement];
  field.type = 'text';
  // Nobody asked about the field while it was a password, so only the observer's old value can
  // tell. Observers report after the running code, hence the poll.
  await expect.poll(() => isSecretField(field)).toBe(true);

  show('<div></div>');
  const component = document.querySelector('div')!.attachShadow({ mode: 'open' });
  component.innerHTML = '<input type="password">';
  const inner = component.querySelector('input')!;
  // The event must be composed to leave the shadow root and reach the document's listener, which
  // notes the field at once; no poll is needed.
  inner.dispatchEvent(new InputEvent('input', { bubbles: true, composed: true }));
  inner.type = 'text';
  expect(isSecretField(inner)).toBe(true);
});

test('masks for a picture whatever is secret, and puts the page back', () => {
  show(`
    <label>Код из СМС <input value="481516"></label>
    <label>Имя <input value="Анна"></label>
    <div id="code"><input autocomplete="one-time-code" value="42" style="opacity: 0;"><b>4</b><b>2</b><b>Код</b></div>
    <div id="host"></div>`);
  const shadow = document.querySelector('#host')!.attachShadow({ mode: 'open' });
  shadow.innerHTML = '<input type="password" value="тайна">';
  const before = document.body.innerHTML;

  expect(areSecretsMasked()).toBe(false);
  maskSecrets('mask');
  expect(areSecretsMasked()).toBe(true);
  const masked = Array.from(document.querySelectorAll('input, b'), (element) =>
    getComputedStyle(element).getPropertyValue('-webkit-text-security'),
  );
  // In document order: the code, the name, the hidden field, its drawn digits 4 and 2, and the
  // word beside them, which is neither a single character nor the value 42. The query doesn't
  // enter the shadow root; the check above covers that password.
  expect(masked).toEqual(['disc', 'none', 'disc', 'disc', 'disc', 'none']);

  // Masking again under the same key must keep the styles stored first, or "disc" would be put
  // back as the page's own.
  maskSecrets('mask');
  unmaskSecrets('mask');
  // Removing the property can leave an empty style attribute behind, which is ignored here.
  expect(document.body.innerHTML.replaceAll(' style=""', '')).toBe(before);
});
