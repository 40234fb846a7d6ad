/*
 * Drives the whole tab in a real browser, with the bridge to the main process replaced by a fake.
 * Each request is answered from `answers` if the test has set something for its operation, and
 * otherwise from `LISTS`. Tests change `answers` before opening the tab, or after it to play a
 * server that has changed meanwhile. They then check both what the person sees and which requests
 * were received.
 */
import '../../theme.css';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import { main } from '../../testing/fake-bridge.ts';
import { SkillsAdminTab } from './skills-admin-tab.tsx';

/**
 * A status such as 403 is still a response that arrived, so the outcome stays the same and the
 * status tells them apart.
 */
const replied = (body: unknown, status = 200): BoxReply => ({ outcome: 'response', status, body });
const REFUSED = replied({}, 403);

const SALES = { kind: 'group', groupId: 'sales' };
/**
 * The least that fills the screen: one skill in a department's folder and one of the whole
 * company. The department has 0 members, which the test about «никому» relies on.
 */
const LISTS: Readonly<Record<string, unknown>> = {
  skillsList: {
    skills: [
      { id: 'letter', name: 'letter', enabled: true, scope: SALES, folderId: 'mail' },
      { id: 'minutes', name: 'minutes', enabled: true, scope: { kind: 'box' }, folderId: null },
    ],
  },
  skillFoldersList: { folders: [{ id: 'mail', name: 'Письма', scope: SALES }] },
  usersList: { users: [{ id: 'anna', email: 'anna@example.org' }] },
  groupsList: { groups: [{ id: 'sales', name: 'Продажи', members: 0 }] },
  skillGrants: { grants: [] },
};

let answers: Record<string, (request: AdminRequest) => BoxReply | Promise<BoxReply>> = {};

// Both the answers and the fake bridge start afresh, so no test sees another's replies or
// requests.
beforeEach(() => {
  answers = {};
  // Looks `answers` up at each request, not once, so a reply set in the middle of a test counts
  // from the next request on. An operation that is known nowhere succeeds with an empty body.
  const answer = (request: AdminRequest) =>
    answers[request.operation]?.(request) ?? replied(LISTS[request.operation] ?? {});
  main.reset({ answers: { adminRequest: answer } });
});

const open = (role: 'admin' | 'member' = 'admin') =>
  render(<SkillsAdminTab role={role} ownGroups={[{ id: 'sales', name: 'Продажи', manages: true }]} selfId="me" />);
/**
 * Names must match in full, or «Удалить» would also find the buttons that go on to name a record.
 */
const press = (name: string) => userEvent.click(page.getByRole('button', { name, exact: true }).first());
const sent = (operation: string) => main.received('adminRequest').filter((request) => request.operation === operation);
const askedFor = (text: string) => expect.element(page.getByRole('dialog')).toHaveTextContent(text);

test('a folder is deleted with as many skills as the server counts, not as the list shows', async () => {
  // The list has one skill in this folder, so a 5 in the question can have come from this reply
  // alone.
  answers.skillFolderMoveRadius = () => replied({ skills: 5, grants: 0 });
  await open();
  await press('Удалить: Письма');
  await askedFor('В папке 5 навыков.');
  await press('Удалить с навыками (5)');
  await expect.poll(() => sent('skillFolderDeleteWithSkills')).toMatchObject([{ params: { id: 'mail' } }]);
  // As the screen opens, with the question and after its answer.
  await expect.poll(() => sent('skillFoldersList').length).toBe(3);
});

test('while one question is still being prepared no other can be asked, whose place it would take', async () => {
  let answer = () => {};
  // The reply is held back until the test calls `answer`, which keeps the question in preparation
  // for as long as needed.
  answers.skillFolderMoveRadius = () =>
    new Promise((resolve) => {
      answer = () => resolve(replied({ skills: 0, grants: 0 }));
    });
  await open();
  await press('Удалить: Письма');
  const other = page.getByRole('button', { name: 'Удалить: minutes' });
  // Another row's button is checked: being busy must hold for the whole screen, not just for the
  // folder asked about.
  await expect.element(other).toHaveAttribute('aria-disabled', 'true');
  answer();
  await askedFor('Удалить папку «Письма»?');
});

test('a skill that somebody else has deleted goes from the list, and the reason stays', async () => {
  await open();
  const minutes = page.getByRole('switch', { name: 'Навык minutes включён' });
  await expect.element(minutes).toBeVisible();
  // Set after the list is on the screen, so the switch is there to be clicked. The failed change
  // is then followed by a list without the skill.
  answers.skillUpdate = () => replied({ error: 'not_found' }, 404);
  answers.skillsList = () => replied({ skills: [] });
  await userEvent.click(minutes);
  await expect.element(minutes).not.toBeInTheDocument();
  // Reading the list again succeeds, and that must not wipe the message of the change that failed.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Запись не найдена');
});

test('a refused name stays in its field', async () => {
  answers.skillFolderCreate = () => replied({ error: 'conflict' }, 409);
  await open();
  const field = page.getByRole('textbox', { name: 'Название новой папки' });
  await userEvent.type(field, 'Письма{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Такая запись уже есть');
  await expect.element(field).toHaveValue('Письма');
});

test('lists that can’t be read never look empty', async () => {
  // Both lists are refused, as each has its own text for being empty and the pattern below matches
  // either.
  answers.skillsList = () => REFUSED;
  answers.skillFoldersList = () => REFUSED;
  await open();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Недостаточно прав');
  await expect.element(page.getByText(/пока нет/)).not.toBeInTheDocument();
});

test('only who knows how many people a department has says that nobody sees its skill', async () => {
  const nobody = page.getByText('никому', { exact: true });
  const screen = await open();
  await expect.element(nobody).toBeVisible();
  // The first screen has to go, or its badge would still be found when the second is checked.
  await screen.unmount();
  answers.groupsList = () => REFUSED;
  await open('member');
  await expect.element(page.getByText('Отдел «Продажи»').first()).toBeVisible();
  // Before the grants are asked for the badge is missing in any case, so its absence would prove
  // nothing.
  await expect.poll(() => sent('skillGrants').length).toBe(2);
  await expect.element(nobody).not.toBeInTheDocument();
});

test('a skill moves once the person has read who loses it', async () => {
  // Every skill gets this one grant, which is the 1 that the question must name.
  answers.skillGrants = () => replied({ grants: [{ id: 'grant', subjectUserId: 'anna' }] });
  await open();
  await userEvent.click(page.getByRole('combobox', { name: 'Чей навык letter' }).first());
  await userEvent.click(page.getByRole('option', { name: 'Общее для компании' }));
  await askedFor('Отдел «Продажи» → Общее для компании.');
  await askedFor('Выданные доступы будут сняты: 1.');
  await press('Перенести');
  await expect.poll(() => sent('skillMove')).toMatchObject([{ body: { scope: { kind: 'box' } } }]);
});

test('an archive whose names are taken keeps what was written, and can then replace them', async () => {
  // Plays a catalogue where a name is taken: refused without `replace`, accepted with it.
  answers.skillArchiveUpload = ({ query }) =>
    query?.replace ? replied({}, 201) : replied({ error: 'names_taken', details: { skills: ['letter'] } }, 409);
  await open();
  await press('Добавить');
  await press('Архивом');
  const picker = document.querySelector<HTMLInputElement>('input[accept*="zip"]')!;
  // A script can't fill a file input by path, but it can assign a list of files, and
  // `DataTransfer` is the way to make one.
  const chosen = new DataTransfer();
  chosen.items.add(new File(['zip'], 'sales-kit-main.zip'));
  picker.files = chosen.files;
  // Assigning files fires no event. It has to bubble, since React listens at the root and not on
  // the input.
  picker.dispatchEvent(new Event('change', { bubbles: true }));

  const dialog = page.getByRole('dialog', { name: 'Загрузить набор навыков' });
  const folder = dialog.getByRole('textbox');
  // The keys below go to whatever has the focus, so the field must have it first.
  await expect.element(folder).toHaveFocus();
  await expect.element(folder).toHaveValue('Sales kit');
  // Adds to the suggested name and submits by Enter, which makes it «Sales kit 2».
  await userEvent.keyboard('{End} 2{Enter}');
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Уже есть в каталоге: letter');
  await userEvent.click(dialog.getByRole('checkbox'));
  await press('Загрузить');
  await expect.element(dialog).not.toBeInTheDocument();
  // The second request repeats the folder as written, so the refusal has cost the person nothing.
  // Without the tick `replace` is left out altogether.
  expect(sent('skillArchiveUpload').map(({ query }) => query)).toEqual([
    { area: 'box', folder: 'Sales kit 2' },
    { area: 'box', folder: 'Sales kit 2', replace: 'true' },
  ]);
});
