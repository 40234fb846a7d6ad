/*
 * Drives the skills tab in a real browser, with the app opened as a person would see it and the
 * main process replaced by a fake that answers by name and records what it received. Each test
 * passes its rows or answers to `openSkills`, presses what a person would press, and then checks
 * the screen, and in places the focus or the recorded calls. The answers are functions, so a test
 * can change a variable that they read and have the next reading of the list turn out differently.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { SkillBundleView } from '../../../contract/skill-bundle.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { SkillRow } from '../../../shared/skill-row.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';

const settings = page.getByRole('dialog', { name: 'Настройки' });
/**
 * A plain string has to match the whole name. Otherwise 'mail' would also find the button «Что
 * можно с «mail»».
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' });
/**
 * The colon closes the name, so `skill('mail')` doesn't find the row of mail-2.
 */
const skill = (name: string) => settings.getByRole('listitem', { name: `${name}: ` });
const search = settings.getByRole('searchbox');

/**
 * A skill that isn't the person's own, as `ownId` is null. `more` is spread last and so wins over
 * each default.
 */
const row = (id: string, more: Partial<SkillRow> = {}): SkillRow => ({
  ...{
    id,
    name: id,
    description: null,
    folder: null,
    enabled: true,
    updatedAt: null,
    scope: { key: 'box', name: null },
  },
  ...{ author: null, ownId: null, mark: null },
  ...more,
});
/**
 * `ownId` is the id that a deletion sends, so only rows made here can be deleted from the list.
 */
const own = (id: string, more: Partial<SkillRow> = {}) =>
  row(id, { ownId: id, scope: { key: 'personal', name: null }, ...more });

/**
 * The name stands in the head of `skillMd` too, where the test of copying looks for it.
 */
const bundle = (name: string, body = ''): SkillBundleView => ({
  ...{ name, description: 'd', content_hash: '', references: [] },
  skillMd: `---\nname: ${name}\n---\n${body}`,
});

/**
 * The given `answers` come after the defaults, so a test that answers `chatSkillSettings` itself
 * makes `rows` count for nothing there.
 */
async function openSkills(rows: readonly SkillRow[], answers: typeof main.answers = {}): Promise<void> {
  await openApp({
    signedIn: true,
    answers: {
      chatSkillSettings: () => success(rows),
      chatSkillFolders: () => success([]),
      chatSetSkillEnabled: () => success([]),
      chatApplySkills: () => success(null),
      ...answers,
    },
  });
  // The shortcut for the settings is pressed only once the app has put the focus in its message
  // field, and so is ready for keys.
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>},{/Control}');
  await userEvent.click(settings.getByRole('button', { name: 'Навыки', exact: true }));
}

test('a switch shows the choice at once, and takes it back with the reason when it can’t be kept', async () => {
  // Filled in when the call arrives. Until the test calls it the promise stays open, which leaves
  // time to look at the screen before the answer.
  let refuse = () => {};
  await openSkills([row('mail')], {
    chatSetSkillEnabled: () =>
      new Promise((resolve) => {
        refuse = () => resolve(refusal('Диск заполнен.'));
      }),
  });
  const toggle = button('Навык mail: включён у меня');
  await expect.element(toggle).toHaveAttribute('aria-pressed', 'true');
  await userEvent.click(toggle);
  // Nothing has been answered yet, so this is the change that the shelf made by itself.
  await expect.element(toggle).toHaveAttribute('aria-pressed', 'false');
  await expect.element(settings.getByText('Работает 0 из 1')).toBeVisible();
  await expect.element(settings.getByText('Навыки обновляются…')).toBeVisible();
  expect(main.received('chatSetSkillEnabled')).toEqual([{ id: 'mail', enabled: false }]);
  refuse();
  await expect.element(settings.getByRole('alert')).toHaveTextContent('Диск заполнен.');
  // Both the taking back and the reread that follows lead here, as the fake list still has the
  // skill switched on.
  await expect.element(toggle).toHaveAttribute('aria-pressed', 'true');
});

test('a copy never takes the place of a skill that the list doesn’t show yet, and can be taken back', async () => {
  // Plays the server's store: a copy is pushed onto it, and a deletion pops it off. The list is
  // answered with a fresh array each time, so one that was handed out before doesn't change with
  // it.
  const rows = [row('mail')];
  await openSkills(rows, {
    chatSkillSettings: () => success([...rows]),
    chatSkillBundleById: () => success(bundle('mail')),
    adminRequest({ operation, body }) {
      const { skillMd } = (body ?? {}) as { skillMd?: string };
      if (operation === 'skillDelete') rows.pop();
      else if (skillMd?.includes('name: mail\n')) {
        // The name is taken on the server although a list might not show it. The line break in the
        // check matters: 'name: mail-2' must pass, and is stored by the next request.
        return { outcome: 'response', status: 409, body: { error: 'names_taken' } };
      } else rows.push(own('copy', { name: 'mail-2' }));
      // Any status but 200 counts as a new copy, and the id makes the undo button appear.
      return { outcome: 'response', status: 201, body: { id: 'copy' } };
    },
  });
  await userEvent.click(button('Что можно с «mail»'));
  await userEvent.click(page.getByRole('menuitem', { name: 'Создать копию' }));
  await expect.element(page.getByText('Копия создана — mail-2')).toBeVisible();
  await expect.element(skill('mail-2')).toHaveAttribute('data-tinted');
  // Two requests, first for mail and then for mail-2, and neither asks to replace what is there.
  expect(main.received('adminRequest').map(({ body }) => body)).toMatchObject([{ replace: false }, { replace: false }]);
  await userEvent.click(button('Отменить'));
  await expect.element(skill('mail-2')).not.toBeInTheDocument();
  expect(main.received('adminRequest').at(-1)).toMatchObject({ operation: 'skillDelete', params: { id: 'copy' } });
});

test('a mark leads to the other skill of the name, and back to what was on the screen', async () => {
  await openSkills(
    [
      own('mine', { name: 'mail', mark: 'shadows' }),
      row('shared', { name: 'mail', mark: 'shadowed-by-mine', folder: { id: 'f', name: 'Письма', scopeKey: 'box' } }),
    ],
    { chatSkillBundleById: () => refusal('У этой записи нет содержимого') },
  );
  // With this filter the shared skill is hidden, so the jump has to clear it before there is a row
  // to focus.
  const mine = settings.getByRole('radio', { name: 'Мои' });
  await userEvent.click(mine);
  await userEvent.click(button(/^перекрывает общий/));
  const target = settings.getByRole('listitem', { name: 'mail: Не работает' });
  await expect.element(target).toHaveFocus();
  // Enter opens the page of the focused row. The second one presses the back button, and
  // `leavePage` then sends the focus to the same row.
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Навыки. Назад к списку навыков')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(target).toHaveFocus();
  await expect.element(page.getByText('Показаны все навыки.')).toBeVisible();
  // Brings back the filter that the jump had cleared, which hides the shared row again.
  await userEvent.click(button('Вернуть как было'));
  await expect.element(mine).toBeChecked();
  await expect.element(target).not.toBeInTheDocument();
});

test('the list stays while the server is away, and a deleted skill leaves the keyboard in its place', async () => {
  // What the list answers from now on; the test replaces it to play a change on the server and
  // later a lost connection.
  let answer: Result<readonly SkillRow[]> = success([own('mail'), row('report')]);
  await openSkills([], {
    chatSkillSettings: () => answer,
    // The deletion takes effect but its answer is lost, so the screen can learn of it only by
    // reading the list again.
    adminRequest() {
      answer = success([row('report')]);
      return { outcome: 'unreachable' };
    },
  });
  await userEvent.click(button('Что можно с «mail»'));
  await userEvent.click(page.getByRole('menuitem', { name: 'Удалить' }));
  await expect.element(page.getByText('Навык пропадёт только у вас.')).toBeVisible();
  await userEvent.click(button('Удалить'));
  // Nobody has answered, but it was done.
  await expect.element(skill('mail')).not.toBeInTheDocument();
  await expect.element(settings.getByRole('alert')).toHaveTextContent('Сервер недоступен');
  // The row that was being worked on is gone, and the search field takes the focus in its stead.
  await expect.element(search).toHaveFocus();

  answer = refusal('Нет связи.');
  // Losing and regaining the window's focus has the list read again, this time with a refusal.
  dispatchEvent(new Event('blur'));
  dispatchEvent(new Event('focus'));
  await expect.element(settings.getByText(/Показан прежний список/)).toBeVisible();
  await expect.element(skill('report')).toBeVisible();
});

test('what has changed in the skills is told anywhere, and waits in the settings', async () => {
  await openSkills([row('mail')]);
  await userEvent.keyboard('{Escape}');
  await expect.element(settings).not.toBeInTheDocument();
  // Two kinds of notice come while the settings are closed. Only the one about skills is expected
  // to wait in the tab later.
  main.push('chatStateNotice', { kind: 'box-lost', title: 'Сервер не отвечает', body: '' });
  main.push('chatStateNotice', { kind: 'skills-gone', title: 'Навык «x» больше вам не доступен', body: '' });
  await expect.element(page.getByText('Навык «x» больше вам не доступен')).toBeVisible();
  await userEvent.keyboard('{Control>},{/Control}');
  await userEvent.click(settings.getByRole('button', { name: 'Навыки', exact: true }));
  await expect.element(settings.getByText('Навык «x» больше вам не доступен')).toBeVisible();
  await expect.element(settings.getByText('Сервер не отвечает')).not.toBeInTheDocument();
  await userEvent.click(settings.getByRole('button', { name: 'Понятно' }));
  await expect.element(settings.getByText('Навык «x» больше вам не доступен')).not.toBeInTheDocument();
});

/**
 * The picture lies in the address itself, so showing it asks nothing of the network.
 */
const DOT = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

test('a skill’s text loads nothing from outside and leads nowhere', async () => {
  // Mixes what must be held back with what may be shown: outside pictures, a data address that is
  // no picture, two that are, links, a script address with a space and capitals, a bare address
  // and raw HTML.
  const body = [
    '![Схема](https://example.org/a.png) ![](data:text/plain,a)',
    `![Точка](${DOT}) ![Рисунок](data:image/svg+xml;base64,PHN2Zy8+)`,
    '[сайт](https://example.org/) [код]( JavaScript:alert(1)) https://example.com/',
    '<img src="https://example.org/b.png">',
  ].join('\n\n');
  await openSkills([row('mail')], { chatSkillBundleById: () => success(bundle('mail', body)) });
  await userEvent.click(button('mail'));
  await userEvent.click(settings.getByRole('tab', { name: 'Содержимое · 1' }));
  await expect.element(settings.getByText('[картинка по внешнему адресу не показана: Схема]')).toBeVisible();
  await expect.element(settings.getByText('[картинка по внешнему адресу не показана]')).toBeVisible();
  const text = document.querySelector('.answer')!;
  expect(Array.from(text.querySelectorAll('img'), ({ alt }) => alt)).toEqual(['Точка', 'Рисунок']);
  // Not even the links remain as anchors, so there is nothing to follow by mouse or keyboard.
  expect(text.querySelector('a, [src^="http"]')).toBeNull();
  expect(Array.from(text.querySelectorAll<HTMLElement>('[title]'), ({ title }) => title)).toEqual([
    'https://example.org/',
    '',
    'https://example.com/',
    'https://example.org/b.png',
  ]);
  // Pressing the words of a link must not ask the main process to open it either.
  await userEvent.click(settings.getByText('сайт'));
  expect(main.received('browserOpenLinkOutside')).toEqual([]);

  // The choice of the source has to outlast a visit to the other tab of the page, where its button
  // isn't drawn.
  await userEvent.click(button('Показать исходник'));
  await userEvent.click(settings.getByRole('tab', { name: 'Обзор' }));
  await expect.element(button('Показать текстом')).not.toBeInTheDocument();
  await userEvent.click(settings.getByRole('tab', { name: 'Содержимое · 1' }));
  await expect.element(button('Показать текстом')).toBeVisible();
  // Pressing the section's own button while a page is open leads back to the list.
  await userEvent.click(settings.getByRole('button', { name: 'Навыки', exact: true }));
  await expect.element(settings.getByText('Работает 1 из 1')).toBeVisible();
});
