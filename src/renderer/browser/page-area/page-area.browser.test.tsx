/*
 * Runs PageArea in a real browser with a fake bridge in place of the main process. Each test
 * begins with open(), which draws the area and clicks into it, so that the keyboard is already
 * with the page. From there `tell` plays the news that a page would send, real or made events play
 * the person, and `inputs` shows what has reached the page.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { WebControl, WebInput, WebViewNews } from '../../../platform/messages/web-view.ts';
import { refusal } from '../../../shared/result.ts';
import { main } from '../../testing/fake-bridge.ts';
import '../../theme.css';
import { PageArea } from './page-area.tsx';

const TAB = { sessionID: 'session-1', tabId: 'tab-1' };
const area = page.getByRole('application', { name: 'Погода' });
/**
 * The sender groups inputs into requests. Flattened, they keep their order, and no test depends on
 * where one batch ends and the next begins.
 */
const inputs = () => main.received('browserInput').flatMap((request) => request.inputs as WebInput[]);
/**
 * The tab must be the one that is drawn, as PageArea drops the news of others.
 */
const tell = (news: WebViewNews) => main.push('browserView', { tabId: TAB.tabId, news });

/**
 * Returns the list of keys that got as far as the window, which fills up while the test goes on. A
 * key that is missing there was kept from the rest of the program.
 */
async function open() {
  main.reset({ answers: { browserInput: () => null, browserPaste: () => null, browserOpen: () => refusal('') } });
  const heard: string[] = [];
  const listen = ({ key }: KeyboardEvent) => heard.push(key);
  addEventListener('keydown', listen);
  // The area lies away from the window's corner, so a place measured from the window would differ:
  // the click at 30, 20 is at 130, 70 there.
  await render(
    <div style={{ position: 'fixed', left: 100, top: 50, width: 600, height: 400 }}>
      <PageArea {...TAB} title="Погода" canGoBack={false} />
    </div>,
  );
  await userEvent.click(area, { position: { x: 30, y: 20 } });
  return heard;
}

test('the page has the pointer and all keys but those of the browser', async () => {
  const heard = await open();
  // `buttons` tells what is held at that moment: 1 after the press, 0 after the release.
  expect(inputs().filter(({ kind }) => kind === 'pointer')).toMatchObject([
    { type: 'move', x: 30, y: 20 },
    { type: 'down', x: 30, y: 20, button: 0, buttons: 1, clicks: 1 },
    { type: 'up', x: 30, y: 20, buttons: 0 },
  ]);
  // Control+F belongs to the page, while Control+L goes past it to the program. Control itself is
  // pressed twice, and the page hears it both times.
  await userEvent.keyboard('q{Tab}{Escape}{Control>}f{/Control}{Control>}l{/Control}');
  const pressed = inputs().flatMap((input) => (input.kind === 'key' && input.type === 'down' ? [input.key] : []));
  expect(pressed).toEqual(['q', 'Tab', 'Escape', 'Control', 'f', 'Control']);
  expect(heard).toEqual(['l']);
});

test('keys that every browser takes lead to another page', async () => {
  await open();
  main.answers.browserNavigate = () => null;
  // The last arrow comes without Alt, so it moves within the page and doesn't lead back. Alt alone
  // is still the page's, and F5 and the two arrows under it are not.
  await userEvent.keyboard('{F5}{Alt>}{ArrowLeft}{ArrowRight}{/Alt}{ArrowLeft}');
  expect(main.received('browserNavigate')).toEqual(['reload', 'back', 'forward'].map((action) => ({ ...TAB, action })));
  const pressed = inputs().flatMap((input) => (input.kind === 'key' && input.type === 'down' ? [input.key] : []));
  expect(pressed).toEqual(['Alt', 'ArrowLeft']);
});

test('what was copied elsewhere is pasted, and what input methods write arrives whole', async () => {
  await open();
  // The click has put the keyboard into the hidden text field, which is where the events below
  // must arrive.
  const field = document.activeElement as HTMLTextAreaElement;
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '1');
  clipboardData.setData('text/html', '<b>1</b>');
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  // Text that is still being composed goes out as a composition with the caret behind its one
  // character; only the end of it makes it a text.
  field.dispatchEvent(new CompositionEvent('compositionupdate', { data: 'に' }));
  field.dispatchEvent(new CompositionEvent('compositionend', { data: '日' }));
  // So types a program for the person: a key without a name, and its letter.
  const isLeft = field.dispatchEvent(new KeyboardEvent('keydown', { key: '\0', cancelable: true }));
  // dispatchEvent returns false once a listener has cancelled the press. A browser would then
  // write no letter, so the test sends none either.
  if (isLeft) field.dispatchEvent(new InputEvent('beforeinput', { data: 'é', inputType: 'insertText' }));
  await expect
    .poll(() => inputs().filter(({ kind }) => !/pointer|focus/.test(kind)))
    .toEqual([
      { kind: 'paste', text: '1', html: '<b>1</b>', image: null },
      { kind: 'composition', text: 'に', start: 1, end: 1 },
      { kind: 'text', text: '日' },
      { kind: 'text', text: 'é' },
    ]);
});

test('what is marked elsewhere is not handed to the site by a middle click', async () => {
  await open();
  // The paragraph stands outside of the area, so marking it is no input of the page. On some
  // systems a middle click pastes whatever is marked.
  const marked = document.body.appendChild(document.createElement('p'));
  marked.textContent = 'Никогда не скопировано';
  onTestFinished(() => marked.remove());
  await userEvent.tripleClick(marked);
  await userEvent.click(area, { position: { x: 30, y: 20 }, button: 'middle' });
  await userEvent.keyboard('q');
  expect(inputs().filter(({ kind }) => kind === 'paste')).toEqual([]);
  // The click itself must still arrive: only the paste is held back.
  expect(inputs()).toContainEqual(expect.objectContaining({ type: 'up', button: 1 }));
});

/**
 * Measured from the corner of the area, as the page tells it, and wholly inside its 600 by 400.
 */
const box = { x: 40, y: 60, width: 160, height: 24 };
const option = (value: string, label: string) => ({ value, label, group: null, disabled: false });
const chosen = () => inputs().filter(({ kind }) => kind === 'control');

test('a list is chosen from in a real one', async () => {
  await open();
  const options = [option('0', 'Москва'), option('1', 'Tver')];
  tell({ kind: 'control', control: { id: 7, type: 'list', box, value: '0', options } });
  await expect.element(page.getByRole('option', { name: 'Москва' })).toHaveFocus();
  // A real list jumps to the option that begins with the typed letter, and Enter takes it. The
  // page gets the value '1', not the label.
  await userEvent.keyboard('t{Enter}');
  expect(chosen()).toEqual([{ kind: 'control', id: 7, value: '1' }]);
  await expect.element(area.getByRole('textbox')).toHaveFocus();
  // No key would close one that has lost the keyboard.
  tell({ kind: 'control', control: { id: 8, type: 'list', box, value: '0', options } });
  await expect.element(page.getByRole('option', { name: 'Москва' })).toHaveFocus();
  // Moving the keyboard back to the page's field has to close the list.
  area.getByRole('textbox').element().focus();
  await expect.poll(() => page.getByRole('option').elements()).toEqual([]);
});

// Each field sticks out over an edge, so only a part of it is seen: the one at 590, 390 keeps 10
// by 10 of its 160 by 24.
test.each([
  ['list', { x: -150, y: -10 }],
  ['list', { x: 590, y: 390 }],
  ['suggestions', { x: 560, y: 380 }],
] as const)('a %s at %o stays within the page, however long its words are', async (type, place) => {
  await open();
  // Thirty options of some 300 characters each are both longer and wider than the area could hold.
  const options = Array.from({ length: 30 }, (_, index) => option(String(index), 'Сессия истекла. '.repeat(20)));
  tell({ kind: 'control', control: { id: 5, type, value: '0', box: { ...box, ...place }, options } });
  await expect.element(page.getByRole('option').first()).toBeVisible();
  const drawn = page.getByRole('option').first().element().getBoundingClientRect();
  const outer = area.element().getBoundingClientRect();
  expect([drawn.left >= outer.left, drawn.right <= outer.right, drawn.top >= outer.top]).toEqual([true, true, true]);
  // The rectangles tell where the option lies, and this asks what can be hit 5 pixels to the right
  // of the area.
  expect(document.elementFromPoint(outer.right + 5, drawn.top + 5)?.closest('[role="option"], option')).toBeFalsy();
});

test.each(['list', 'suggestions'] as const)('a %s whose field nobody sees is not drawn', async (type) => {
  await open();
  // The field is 24 high, so it ends at -6, above the upper edge.
  const hidden = { ...box, y: -30 };
  tell({ kind: 'control', control: { id: 6, type, value: '0', box: hidden, options: [option('0', 'sberbank.ru')] } });
  // The page hears null, as if the person had closed the list without a choice.
  await expect.poll(chosen).toEqual([{ kind: 'control', id: 6, value: null }]);
  expect(page.getByRole('option').elements()).toEqual([]);
});

test('what is typed right after a picker has closed is the page’s', async () => {
  await open();
  const date = { id: 9, type: 'date', box, value: '2026-03-03', min: '', max: '', step: '' } as const;
  tell({ kind: 'control', control: date });
  // The keys must wait until the picker is really open, or Escape would go to the page.
  await expect.poll(() => document.querySelector('input:open')).not.toBeNull();
  // Both keys come in one go, so nothing gives the focus time to return between them.
  await userEvent.keyboard('{Escape}1');
  const told = inputs().filter((input) => input.kind === 'control' || (input.kind === 'key' && input.type === 'down'));
  // The lengths must match too: an Escape that reached the page would be a third entry.
  expect(told).toMatchObject([
    { kind: 'control', id: 9, value: null },
    { kind: 'key', key: '1', code: 'Digit1', keyCode: 49 },
  ]);
});

// No suggestion is marked at first, so two steps down reach the second one. Escape answers null
// although one is marked.
test.each([
  ['{ArrowDown}{ArrowDown}{Enter}', 'Минск'],
  ['{ArrowDown}{Escape}', null],
])('suggestions take %s, and the page all other keys', async (keys, value) => {
  await open();
  const control: WebControl = {
    id: 8,
    type: 'suggestions',
    box,
    options: [option('Москва', 'Москва'), option('Минск', '')],
  };
  tell({ kind: 'control', control });
  await expect.element(page.getByRole('option', { name: 'Москва' })).toBeVisible();
  await userEvent.keyboard(`m${keys}`);
  expect(chosen()).toEqual([{ kind: 'control', id: 8, value }]);
  // Only the `m` is the page's; the arrows, Enter and Escape are used up by the list.
  expect(inputs().filter((input) => input.kind === 'key' && input.type === 'down')).toHaveLength(1);
});

test('a right click offers what can be done there', async () => {
  await open();
  tell({ kind: 'menu', x: 200, y: 100, editable: true, selection: true, picture: true, link: 'https://a.example/' });
  await userEvent.click(page.getByRole('menuitem', { name: 'Копировать', exact: true }));
  // Copying is asked of the page as a press of Control+C, since only the page knows what is
  // selected in it.
  await expect.poll(() => inputs().findLast(({ kind }) => kind === 'key')).toMatchObject({ key: 'c', control: true });
  // The menu has closed with the first choice, so the page has to ask for it again.
  tell({ kind: 'menu', x: 200, y: 100, editable: true, selection: true, picture: true, link: 'https://a.example/' });
  await userEvent.click(page.getByRole('menuitem', { name: 'Открыть ссылку в новой вкладке' }));
  expect(main.received('browserOpen')).toEqual([{ sessionID: TAB.sessionID, url: 'https://a.example/' }]);
});
