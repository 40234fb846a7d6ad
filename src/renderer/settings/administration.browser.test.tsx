/*
 * Drives the administration tabs in a real browser while a fake main process answers their
 * requests. Each test passes `open` a table of answers by operation, acts through roles and
 * visible labels, then compares what the screen shows with the requests the fake bridge has
 * received. Answers are functions called anew for each request, so a test can change the server's
 * mind halfway by reassigning a variable. Much of what is checked is behaviour after a refusal, a
 * lost connection or a remount: what was typed, where the focus is, and what was not sent.
 */
import '../read-without-eval.ts';
import '../theme.css';
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { AdminOperation } from '../../shared/admin-operations.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import { Dialog, DialogContent, DialogTitle } from '../kit/dialog.tsx';
import { keptDraft } from '../state/kept-drafts.ts';
import { main } from '../testing/fake-bridge.ts';
import { DataAdminTab } from './data/data-admin-tab.tsx';
import { GroupsTab } from './departments/groups-tab.tsx';
import { ModelsAdminTab } from './models/models-admin-tab.tsx';
import { UsersTab } from './people/users-tab.tsx';

/**
 * An object becomes the body of a 200 response. A promise keeps the request under way until the
 * test resolves it.
 */
type ServerAnswer = object | number | 'unreachable' | Promise<object>;
type Answers = Partial<Record<AdminOperation, (request: AdminRequest) => ServerAnswer>>;

const ANNA = { id: 'anna', name: 'Анна', email: 'anna@example.org', role: 'member' };
const OLGA = { id: 'olga', name: 'Ольга', email: 'olga@example.org', role: 'owner' as const };
const ADMIN = 'admin';
const SALES = { id: 'sales', name: 'Продажи', members: 1 };
/**
 * What the tabs get unless a test says otherwise: two people, one department and no providers.
 */
const LISTS: Answers = {
  usersList: () => ({ users: [OLGA, ANNA], total: 2 }),
  groupsList: () => ({ groups: [SALES] }),
  providersList: () => ({ providers: [] }),
};

/**
 * A policy as the server would return it. `trashDays` starts at 30, so typing 14 counts as
 * shortening and brings up the question.
 */
const POLICY = {
  ...{ htmlRowsForbidden: false, recordsExportForbidden: false, failureReporterEnabled: false },
  ...{ dynamicToolSearch: false, orphanDays: null, trashDays: 30, maxLiveKernels: null },
  ...{ cpuSecondsPerDay: null, storageBytes: null, updatedAtMs: null },
  defaults: { orphanDays: 90, trashDays: 30, maxLiveKernels: 2, cpuSecondsPerDay: 3600, storageBytes: null },
};

/** A number is the status of a refusal. */
async function open(tab: ReactNode, answers: Answers): Promise<{ unmount(): Promise<void> }> {
  // The test's own answers come last and so replace a default list of the same operation.
  const known = { ...LISTS, ...answers };
  // The answers have to be in place before the render, because the tabs read their lists as soon
  // as they are shown.
  main.reset({
    answers: {
      async adminRequest(request): Promise<BoxReply> {
        // `await` takes plain values and promises alike, so one that never settles holds this
        // request open.
        const answer = await known[request.operation as AdminOperation]?.(request);
        // An operation with no entry in the table ends here too: a request the test didn't foresee
        // looks like a lost connection, not like an empty success.
        if (answer === 'unreachable' || answer === undefined) return { outcome: 'unreachable' };
        const refused = typeof answer === 'number';
        return { outcome: 'response', status: refused ? answer : 200, body: refused ? null : answer };
      },
    },
  });
  return render(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Настройки</DialogTitle>
        {tab}
      </DialogContent>
    </Dialog>,
  );
}

/**
 * The requests of one operation out of all that went over the bridge; `.at(-1)` on the result
 * gives the latest of them.
 */
const sent = (operation: AdminOperation) =>
  main.received('adminRequest').filter((request) => request.operation === operation);
/**
 * By default a name matches as a substring, so «Удалить» would also find «Удалить: Модель 28».
 * `exact` keeps the two apart.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const picker = (name: string) => page.getByRole('combobox', { name });
/**
 * For pickers that open a list of their own on a click. The role and member pickers are driven
 * with `selectOptions` instead.
 */
async function pick(from: string, option: string): Promise<void> {
  await userEvent.click(picker(from));
  await userEvent.click(page.getByRole('option', { name: option }));
}

test('a person is created once the password is long enough; what was typed stays until then', async () => {
  // `people` is changed in place and `answer` reassigned further down; the functions below read
  // both at the time of each request.
  const people: object[] = [OLGA];
  let answer: ServerAnswer = 'unreachable';
  await open(<UsersTab role={OLGA.role} selfId="olga" />, {
    usersList: () => ({ users: people }),
    userCreate: () => answer,
  });
  await userEvent.click(button('Добавить'));
  // No field is named, so this works only if opening the form has put the focus in the email
  // field.
  await userEvent.keyboard(' anna@example.org ');
  await userEvent.fill(page.getByRole('textbox', { name: 'Имя' }), 'Анна');
  const password = page.getByRole('textbox', { name: 'Временный пароль' });
  // Nine digits and two spaces make 11 characters, one too few. The next attempt has ten digits
  // and two spaces, exactly 12, so the spaces have to count.
  await userEvent.fill(password, ' 123456789 ');
  await userEvent.click(button('Завести'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('не короче 12 символов');
  expect(sent('userCreate')).toEqual([]);

  await userEvent.fill(password, ' 1234567890 ');
  // The server has the new person although its answer is lost. The heading can reach 2 only if the
  // list is read again after the failure.
  people.push(ANNA);
  await userEvent.click(button('Завести'));
  // Without an answer it may have been done all the same.
  await expect.element(page.getByText('Сотрудники · 2')).toBeVisible();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Сервер недоступен');
  await expect.element(password).toHaveValue(' 1234567890 ');

  // An empty object goes out as a 200, which is enough for the form to close.
  answer = {};
  await userEvent.click(button('Завести'));
  await expect.element(password).not.toBeInTheDocument();
  await expect.element(button('Добавить')).toHaveFocus();
  // The email loses the spaces typed around it while the password keeps its own, since they are
  // part of what the person chose.
  expect(sent('userCreate').at(-1)?.body).toEqual({
    ...{ email: 'anna@example.org', name: 'Анна', password: ' 1234567890 ' },
  });
});

test('half a new person is found again without the password, until it is given up', async () => {
  const tab = <UsersTab role={OLGA.role} selfId="olga" />;
  const { unmount } = await open(tab, {});
  await userEvent.click(button('Добавить'));
  await userEvent.keyboard('boris@example.org');
  const password = page.getByRole('textbox', { name: 'Временный пароль' });
  // The password is filled in so that the empty field after the second opening proves it was left
  // out of the draft.
  await userEvent.fill(password, 'сорок два');
  await unmount();
  await open(tab, {});
  await expect.element(page.getByRole('textbox', { name: 'Почта' })).toHaveValue('boris@example.org');
  await expect.element(password).toHaveValue('');
  await userEvent.click(button('Отмена'));
  // Drafts are kept by person and by form; cancelling has to remove this one, or it would come
  // back at the next opening.
  expect(keptDraft('olga', 'person')).toBeNull();
});

test('half a new model is found again, and what it was for may be gone', async () => {
  const tab = <ModelsAdminTab selfId="olga" />;
  const providers = { providersList: () => ({ providers: [{ id: 'hub', name: 'Хаб' }] }), modelsList: () => ({}) };
  const { unmount } = await open(tab, providers);
  await userEvent.click(button('Добавить'));
  await pick('Провайдер', 'Хаб');
  await pick('Кому выдать модель', 'Отдел «Продажи»');
  for (const name of [/^Идентификатор/, /^Название/]) await userEvent.fill(page.getByRole('textbox', { name }), 'gpt');
  await unmount();
  // The second opening has no departments, so the one chosen in the draft no longer exists, while
  // the provider does.
  await open(tab, { ...providers, groupsList: () => ({ groups: [] }), modelCreate: () => ({}) });
  const provider = picker('Провайдер');
  await expect.element(provider).toHaveTextContent('Хаб');
  const create = button('Добавить');
  // Everything else is filled in from the draft, yet the model can't be created until somebody
  // chooses anew whom it is for.
  await expect.element(create).toHaveAttribute('aria-disabled', 'true');
  await pick('Кому выдать модель', 'Общее для компании');
  await userEvent.click(create);
  await expect.element(provider).not.toBeInTheDocument();
  // The scope sent is the one picked after the reopening, not the department from the draft.
  expect(sent('modelCreate')).toMatchObject([{ body: { providerModelId: 'gpt', scope: { kind: 'box' } } }]);
  expect(keptDraft('olga', 'model')).toBeNull();
});

test('a second press on what is under way leaves the focus there', async () => {
  // This promise never settles, so the block stays under way until the test ends.
  await open(<UsersTab role={OLGA.role} selfId="olga" />, { userBan: () => new Promise(() => {}) });
  const block = button('Заблокировать: Анна');
  // `force` skips the wait for the button to be enabled, so the second click arrives even though
  // the first has already marked it as disabled.
  await userEvent.dblClick(block, { force: true });
  await expect.element(block).toHaveAttribute('aria-disabled', 'true');
  // `aria-disabled` leaves a button focusable, which the real `disabled` attribute would not;
  // somebody using the keyboard keeps their place.
  await expect.element(block).toHaveFocus();
  expect(sent('userBan')).toHaveLength(1);
});

test('a list that can’t be read isn’t empty, and is read when the server is back', async () => {
  let answer: ServerAnswer = 503;
  await open(<UsersTab role={ADMIN} selfId="olga" />, { usersList: () => answer });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Сервер ответил ошибкой');
  // A failed first reading leaves the list unknown, and the words for an empty list would be
  // untrue.
  expect(page.getByText('Пока никого нет').query()).toBeNull();
  // One person is returned out of a total of 250, which gives «первые 1 из 250» below.
  answer = { users: [ANNA], total: 250 };
  // The notice that the server is back is what sets off the second reading; nothing is pressed.
  main.push('chatStateNotice', { kind: 'box-back', title: '', body: '' });
  await expect.element(page.getByText('Показаны первые 1 из 250.')).toBeVisible();
  // The viewer here is an administrator, not an owner, and so can see Анна's role but not change
  // it.
  await expect.element(picker('Роль: Анна')).toHaveAttribute('aria-disabled', 'true');
});

test('a list that the server has forbidden isn’t asked for again', async () => {
  await open(<UsersTab role={ADMIN} selfId="olga" />, { usersList: () => 403 });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Недостаточно прав');
  main.push('chatStateNotice', { kind: 'box-back', title: '', body: '' });
  // The key press is awaited between the notice and the count, which gives a reading set off by
  // the notice time to show up among the requests.
  await userEvent.keyboard('{Tab}');
  expect(sent('usersList')).toHaveLength(1);
});

test('a role changes by choice alone, never by a key on the way to it', async () => {
  await open(<UsersTab role={OLGA.role} selfId="olga" />, { userSetRole: () => 403 });
  const role = picker('Роль: Анна');
  await expect.element(role).toBeVisible();
  // Focused directly, because a click would already open the picker and the keys are what is being
  // tried.
  (role.element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowDown}{Escape}');
  expect(sent('userSetRole')).toEqual([]);
  await userEvent.selectOptions(role, 'администратор');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Недостаточно прав');
  // The refused choice must not stay on the screen: the picker goes back to the role that the
  // server still holds.
  await expect.element(role).toHaveValue('member');
  await expect.element(role).toHaveFocus();
  expect(sent('userSetRole').map(({ body }) => body)).toEqual([{ userId: 'anna', role: 'admin' }]);
});

test('nobody is offered to a department before its members are known', async () => {
  // A placeholder that satisfies the type checker. The promise below runs its function at once, so
  // `tell` is the real `resolve` before anything uses it.
  let tell = (_members: object) => {};
  const members = new Promise<object>((resolve) => {
    tell = resolve;
  });
  const manager = { userId: 'olga', name: 'Ольга', email: 'olga@example.org', level: 'manager' };
  // `groupMembers` gives the same promise each time, with Ольга alone, so Анна can appear among
  // the members only through the reply to `groupMemberSet`.
  await open(<GroupsTab selfId="olga" />, {
    groupMembers: () => members,
    groupMemberSet: () => ({ members: [manager, { userId: 'anna', name: 'Анна' }] }),
  });
  await userEvent.click(button('Состав: Продажи'));
  const offer = picker('Кого добавить в отдел');
  // The anchors demand that this is the whole text: a name offered alongside would fail the match.
  await expect.element(offer).toHaveTextContent(/^Загружаем…$/);
  tell({ members: [manager] });
  // Анна follows the prompt directly, so Ольга, already a member, isn't offered before her.
  await expect.element(offer).toHaveTextContent('Добавить сотрудника…Анна · anna@example.org');
  await userEvent.selectOptions(offer, 'anna');
  await expect.element(button('Убрать: Анна')).toBeVisible();
  // Both people of the default list are members by now, which leaves nobody to offer.
  await expect.element(offer).toHaveTextContent('Все загруженные уже в отделе');
});

test('Escape ends the renaming of a department, not the settings', async () => {
  await open(<GroupsTab selfId="olga" />, {});
  await userEvent.click(button('Переименовать: Продажи'));
  // The «!» changes the name first, so Escape has a real edit to throw away and the absence of a
  // request means something.
  await userEvent.keyboard('!{Escape}');
  await expect.element(button('Переименовать: Продажи')).toHaveFocus();
  await expect.element(page.getByRole('dialog', { name: 'Настройки' })).toBeVisible();
  expect(sent('groupUpdate')).toEqual([]);
});

test('a model moves after a question that names both places, at an older server, too', async () => {
  const model = { id: 'm', name: 'Писарь', scope: { kind: 'group', groupId: 'sales' } };
  await open(<ModelsAdminTab selfId="olga" />, {
    modelsList: () => ({ models: [model] }),
    modelGrants: () => ({ grants: [{ id: 'g', subjectUserId: 'olga' }] }),
    // With 404 for `modelMove` the tab falls back to `modelUpdate` and sends the new scope in its
    // body.
    modelMove: () => 404,
    modelUpdate: () => ({}),
  });
  // The first 1 is the member count of «Продажи» from the default lists, the second is the one
  // grant above.
  await expect.element(page.getByText('В отделе: 1 и 1 поимённо')).toBeVisible();
  await pick('Чья модель Писарь', 'Общее');
  const question = page.getByRole('dialog', { name: 'Перенести «Писарь»?' });
  await expect.element(question).toHaveTextContent('Отдел «Продажи» → Общее для компании');
  await expect.element(question).toHaveTextContent('Выданные доступы будут сняты: 1.');
  // Up to here only the question is open; the move may be sent only once it is confirmed.
  expect(sent('modelMove')).toEqual([]);
  await userEvent.click(button('Перенести'));
  // One reading on opening and one after the move. The count is polled because the second request
  // leaves nothing on the screen to wait for.
  await expect.poll(() => sent('modelsList').length).toBe(2);
  expect(sent('modelUpdate')).toMatchObject([{ params: { id: 'm' }, body: { scope: { kind: 'box' } } }]);
  // The 404 is an expected step on the way to the fallback, so the person isn't told of a failure.
  expect(page.getByRole('alert').query()).toBeNull();
});

test('the journal names who has taken what, and how much', async () => {
  // Months count from 0 in `Date.UTC`, so 2 is March. Nine in the morning UTC falls on 5 March in
  // zones from UTC-9 to UTC+14, while the hour differs, which is why the pattern below leaves it
  // open.
  const event = { kind: 'records_xlsx', artifactId: 'a1', version: 2, datasetId: null, atMs: Date.UTC(2026, 2, 5, 9) };
  await open(<DataAdminTab />, {
    dataPolicyGet: () => POLICY,
    // The sizes lie on either side of 1024 × 1024 = 1 048 576 bytes: exactly that many read as 1.0
    // МБ, one byte fewer still as 1024 КБ. The second entry also has no user and no row count, so
    // its line names a deleted employee and leaves the rows out.
    exportEventsList: () => ({
      items: [
        { ...event, id: '1', user: ANNA, rows: 12, bytes: 1_048_576 },
        { ...event, id: '2', user: null, rows: null, bytes: 1_048_575 },
      ],
    }),
  });
  const rows = page.getByRole('region', { name: 'Журнал выгрузок' }).getByRole('listitem');
  await expect
    .element(rows.first())
    .toHaveTextContent(
      /^Записи в XLSX05\.03\.2026, .+ · Анна \(anna@example\.org\) · дашборд a1, версия 2, строк: 12 · 1\.0 МБ$/,
    );
  await expect.element(rows.last()).toHaveTextContent(/удалённый сотрудник · дашборд a1, версия 2 · 1024 КБ$/);
});

test('things are kept for a shorter time only after a question, and typed numbers outlive a refusal', async () => {
  let answer: ServerAnswer = 'unreachable';
  await open(<DataAdminTab />, {
    dataPolicyGet: () => POLICY,
    dataPolicyUpdate: () => answer,
    // An entry of an unknown kind makes the journal say that it couldn't understand the answer,
    // while the policy fields stay usable.
    exportEventsList: () => ({ items: [{ kind: 'of a newer server' }] }),
  });
  await expect.element(page.getByText('Сервер ответил непонятно')).toBeVisible();
  const trash = page.getByRole('textbox', { name: 'Корзина хранит файл, дней' });
  // Saving takes two presses here, since 14 is less than the 30 in force and the question comes up
  // each time.
  const save = async () => {
    await userEvent.click(button('Сохранить'));
    await userEvent.click(button('Сократить'));
  };
  await userEvent.fill(trash, '14');
  await userEvent.click(button('Сохранить'));
  await userEvent.click(button('Отмена'));
  expect(sent('dataPolicyUpdate')).toEqual([]);
  await save();
  await expect.element(page.getByText('Сервер недоступен')).toBeVisible();
  // The policy is read again after the lost answer and comes back with 30; the field must still
  // hold the typed 14.
  await expect.poll(() => sent('dataPolicyGet').length).toBe(2);
  await expect.element(trash).toHaveValue('14');
  answer = { ...POLICY, trashDays: 14 };
  await save();
  await expect.element(page.getByText('Сроки и квоты сохранены')).toBeVisible();
  // Only the changed field is sent, so the other limits aren't written back with whatever this
  // screen last read.
  expect(sent('dataPolicyUpdate').at(-1)?.body).toEqual({ trashDays: 14 });
});

test('whoever writes a model’s window, saves it or deletes a model stays at their place in the list', async () => {
  // Thirty entries make a list long enough to scroll. The array is replaced by the handlers below,
  // so the next reading returns what was saved or deleted.
  let models = Array.from({ length: 30 }, (_, index) => ({
    id: `${index}`,
    name: `Модель ${index}`,
    contextWindow: 8,
  }));
  await open(<ModelsAdminTab selfId="olga" />, {
    modelsList: () => ({ models }),
    // Merges the sent fields into the model named in the path parameters, so the window of 16
    // comes back with the reread list.
    modelUpdate: ({ body, params }) => {
      models = models.map((model) => (model.id === params?.id ? { ...model, ...(body as object) } : model));
      return {};
    },
    modelDelete: ({ params }) => {
      models = models.filter(({ id }) => id !== params?.id);
      return {};
    },
  });
  await userEvent.click(button('Окно и доступ: Модель 28'));
  const window = page.getByRole('textbox', { name: 'Окно модели Модель 28, токенов' });
  await userEvent.fill(window, '16');
  // Hiding a row with an unsaved number raises a question first; staying has to keep the 16.
  await userEvent.click(button('Скрыть: Модель 28'));
  await userEvent.click(button('Остаться'));
  await expect.element(window).toHaveValue('16');
  await userEvent.click(button('Сохранить'));
  // The dot accepts whichever single character stands between the word and the number, a
  // non-breaking space included.
  await expect.element(page.getByText(/окно.16/)).toBeVisible();
  await expect.element(button('Сохранить')).toHaveFocus();
  await userEvent.click(button('Удалить: Модель 28'));
  await userEvent.click(button('Удалить'));
  await expect.element(page.getByText('Каталог · 29')).toBeInTheDocument();
  // The deleted row takes its focused button with it. The focus moves on to the next model, 29,
  // instead of falling back to the top of the page.
  await expect.element(picker('Чья модель Модель 29')).toHaveFocus();
  await expect.element(page.getByText('Модель 29', { exact: true })).toBeInViewport();
});
