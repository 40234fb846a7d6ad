/*
 * Drives the message box and the file browser with real keys and clicks in a browser and checks
 * what they answer. Before each test a fresh test page is opened; `browse` opens a file browser on
 * a fixed folder and leaves its root and handle in variables shared by the helpers. The tests act
 * first and then take the resulting wish, which the dialog keeps until somebody asks for it.
 * Nothing here carries out a wish, so the browser goes on showing the same folder.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { FileBrowserRequest, OpenFileBrowser } from '../../drawing/file-browser.ts';
import { clickOn, doubleClickOn, openForTest, openTestPage, press, testLook } from '../test-layer.ts';
import { openFileBrowser, openMessageBox, typingPauses } from './dialog-layer.ts';

/**
 * The default button lies between the other two, so that Enter, Escape and ArrowRight each lead to
 * a different answer.
 */
const box = {
  kind: 'question' as const,
  message: 'Закрыть?',
  detail: '',
  buttons: ['Нет', 'Позже', 'Да'],
  defaultButton: 1,
  cancelButton: 0,
  checkbox: 'Больше не спрашивать',
  unexpected: false,
};
const texts = {
  language: 'ru',
  open: 'Открыть',
  choose: 'Выбрать',
  save: 'Сохранить',
  replace: 'Заменить',
  cancel: 'Отмена',
  create: 'Создать',
  name: 'Имя',
  fileType: 'Тип файлов',
  newFolder: 'Новая папка',
  emptyFolder: 'Пусто',
  noSubfolders: 'Папок нет',
  notFound: 'Нет такого файла',
  unreadable: 'Не открывается',
  replaceQuestion: 'Заменить «{name}»?',
};
const entry = (name: string, isFolder = false) => ({ name, isFolder, size: 1000, modified: 0 });
/**
 * `b.txt` is there to be filtered out, and `c.MD` to show that endings are compared without regard
 * to case.
 */
const folder = {
  trail: [
    { name: '/', path: '/' },
    { name: 'home', path: '/home' },
  ],
  entries: [entry('Отчёты', true), entry('a.md'), entry('b.txt'), entry('c.MD')],
};

let page: ReturnType<typeof openTestPage>;
let root: ShadowRoot;
let browser: OpenFileBrowser | null = null;
beforeEach(() => {
  page = openTestPage();
});
// Only tests that call `browse` set this; for later tests without a browser `close` is called
// again on the old one.
afterEach(() => browser?.close());

/**
 * The Markdown filter comes first and is therefore the one in force, which is why the accepted
 * wishes carry the extension `md`.
 */
function browse(pick: FileBrowserRequest['pick'], proposedName = '') {
  const filters = [
    { name: 'Markdown', extensions: ['md'] },
    { name: 'Все', extensions: ['*'] },
  ];
  const request = { title: 'Файлы', pick, filters, proposedName, unexpected: false, texts };
  const shown = openForTest(() => openFileBrowser(request, testLook, false));
  root = shown.root;
  browser = shown.opened;
  browser.show(folder);
  return browser;
}
const button = (label: string) =>
  [...root.querySelectorAll('button')].find(({ textContent }) => textContent === label)!;
const row = (name: string) => root.querySelector(`[role="option"][title="${name}"]`)!;

// Three buttons and the checkbox make four stops, so three Tabs from button 1 end at button 0.
test.each([
  { keys: ['Enter'], chosen: 1 },
  { keys: ['Escape'], chosen: 0 },
  { keys: ['ArrowRight', 'Enter'], chosen: 2 },
  { keys: ['Tab', 'Tab', 'Tab', 'Enter'], chosen: 0 },
])('a message box answers $keys with $chosen and leaves the page as it was', async ({ keys, chosen }) => {
  // Listens on the document in the capture phase, where a page would hear keys early; the dialog
  // has to stop them before that.
  const heard = vi.fn();
  document.addEventListener('keydown', heard, { capture: true });
  const { opened } = openForTest(() => openMessageBox(box, testLook, false));
  await press(...keys);
  expect(await opened.answer()).toEqual({ button: chosen, checked: false });
  expect(heard).not.toHaveBeenCalled();
  // The page's own selection has to outlast the dialog, although the dialog took the focus.
  expect(page.selected()).toBe('Привет');
  document.removeEventListener('keydown', heard, { capture: true });
});

test('what somebody writes as an unexpected box comes doesn’t answer it', async () => {
  const { opened } = openForTest(() => openMessageBox({ ...box, unexpected: true }, testLook, false));
  const answered = vi.fn();
  void opened.answer().then(answered);
  // Both the space and Enter could press the focused button; neither may count while the person is
  // still typing.
  await userEvent.keyboard('a {Enter}');
  expect(answered).not.toHaveBeenCalled();
  await typingPauses();
  await press('Enter');
  await expect.poll(() => answered.mock.calls).toEqual([[{ button: 1, checked: false }]]);
});

test('a message box tells whether its checkbox was ticked', async () => {
  const { opened, root: shown } = openForTest(() => openMessageBox(box, testLook, false));
  await clickOn(shown.querySelector('input')!);
  await clickOn(shown.querySelectorAll('button')[2]!);
  expect(await opened.answer()).toEqual({ button: 2, checked: true });
});

test('files are chosen by keys and by mouse, folders are entered', async () => {
  const files = browse('files');
  expect([...root.querySelectorAll('[role="option"]')].map((option) => option.ariaLabel)).toEqual([
    'Отчёты',
    'a.md',
    'c.MD',
  ]);
  // No row is current at first, so ArrowDown goes from -1 to row 0, the folder, and Enter enters
  // it.
  await press('ArrowDown', 'Enter');
  expect(await files.nextWish()).toEqual({ kind: 'go', folder: 'Отчёты' });
  await doubleClickOn(row('Отчёты'));
  expect(await files.nextWish()).toEqual({ kind: 'go', folder: 'Отчёты' });
  await press('Backspace');
  expect(await files.nextWish()).toEqual({ kind: 'go', folder: '/' });
  // End goes to `c.MD`, the last of three rows, and Shift+ArrowUp stretches the range back to
  // `a.md`.
  await press('End');
  await userEvent.keyboard('{Shift>}{ArrowUp}{/Shift}');
  await clickOn(button('Открыть'));
  expect(await files.nextWish()).toEqual({ kind: 'accept', names: ['a.md', 'c.MD'], extension: 'md' });
  // The slash is typed while the focus is outside the field: it empties the field, moves there and
  // becomes the first character of the path.
  await userEvent.keyboard('/etc/hosts{Enter}');
  expect(await files.nextWish()).toEqual({ kind: 'accept', names: ['/etc/hosts'], extension: 'md' });
});

test('a file is saved under a new name with its old ending, after a question if need be', async () => {
  const saving = browse('save', 'Чат.md');
  // Only `Чат` is selected at the start, so typing replaces it and `.md` stays.
  await userEvent.keyboard('Chat 2{Enter}');
  expect(await saving.nextWish()).toEqual({ kind: 'accept', names: ['Chat 2.md'], extension: 'md' });
  const kept = saving.confirmReplacing('Chat 2.md');
  // Enter alone hits the cancelling button, so a file isn't replaced by a careless press.
  await press('Enter');
  expect(await kept).toBe(false);
  const replaced = saving.confirmReplacing('Chat 2.md');
  await press('ArrowRight', 'Enter');
  expect(await replaced).toBe(true);
  await press('Escape');
  expect(await saving.nextWish()).toEqual({ kind: 'cancel' });
});

test('a new folder gets its name from the person', async () => {
  const folders = browse('folder');
  await clickOn(button('Новая папка'));
  await userEvent.keyboard('New{Enter}');
  expect(await folders.nextWish()).toEqual({ kind: 'make-folder', name: 'New' });
  // With no row selected, choosing a folder is still accepted, with an empty list of names.
  await clickOn(button('Выбрать'));
  expect(await folders.nextWish()).toEqual({ kind: 'accept', names: [], extension: 'md' });
});
