/*
 * Plays through the connector settings in a real browser, with a fake bridge giving the server's
 * answers. Each test sets or swaps the functions in `main.answers` while the page is open, then
 * checks what the person sees and what the bridge has received. The first two open the whole app
 * on the connectors tab; the last renders the permissions panel alone. Swapped answers apply to
 * later requests, so the order of swaps and clicks matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { BoxReply } from '../../shared/box-reply.ts';
import { Toaster } from '../kit/toaster.tsx';
import { openSettings } from '../settings/settings-opening.ts';
import { main } from '../testing/fake-bridge.ts';
import { openApp } from '../testing/open-app.tsx';
import { ToolPermissionsPanel } from './permissions/tool-permissions-panel.tsx';

const reply = (body: object): BoxReply => ({ outcome: 'response', status: 200, body });
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

const FIELDS = [
  { id: 'login', label: 'Логин', secret: false },
  { id: 'password', label: 'Пароль' },
];
/**
 * The caller chooses the status. `password` has no `secret` mark while `login` is expressly not
 * secret, so both forms of a field pass through the page.
 */
const shop = (status: string) => ({
  ...{ id: 'shop', name: 'Склад', authMode: 'per_user', personalAccess: { fields: FIELDS }, tools: [] },
  connection: { status },
});

/** A signed-in window with one connector, which wants a login and a password. */
async function openConnectors(server: { status: string }): Promise<void> {
  await openApp({
    signedIn: true,
    answers: {
      // The status is read at each request, not once: a test that changes `server.status` changes
      // what the next fetch of the list brings.
      apiRequest: (kind) =>
        kind === 'connectors' ? reply({ connectors: [shop(server.status)] }) : reply({ presets: [] }),
    },
  });
  // The window puts the focus into the message box by itself. Waiting for that first keeps it from
  // taking the keyboard away from the settings opened next.
  await expect.element(page.getByRole('textbox', { name: 'Сообщение', exact: true })).toHaveFocus();
  openSettings({ tab: 'connectors' });
}

test('a connector is connected by keyboard alone: what is refused stays to be mended, and nothing of it is kept', async () => {
  const server = { status: 'not_connected' };
  await openConnectors(server);
  // Anything but `sesame` is refused. The accepted key also turns the server's status to active,
  // so that a list fetched afterwards agrees with the success, and the warning lets the test see a
  // connection that is accepted with a reservation.
  main.answers.connectorSubmitKey = ({ values }) => {
    if (values.password !== 'sesame') return { ok: false, code: 'key_rejected' };
    server.status = 'active';
    return { ok: true, warning: 'limited_access' };
  };
  const dialog = page.getByRole('dialog', { name: 'Подключить · Склад' });
  const password = dialog.getByLabelText('Пароль', { exact: true });
  await expect.element(button('Подключить')).toBeVisible();
  // The script places the focus once; from here on the test goes by keys alone, so each step
  // relies on the dialog having put the focus in the right place.
  button('Подключить').element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(dialog.getByLabelText('Логин')).toHaveFocus();
  // Enter with the password still empty has to name the missing field and move the focus there,
  // which lets the next keys go straight into it.
  await userEvent.keyboard('anna{Enter}');
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Заполните поле «Пароль»');
  await expect.element(password).toHaveFocus();
  await userEvent.keyboard('simsim{Enter}');
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(/^Не принято/);
  await expect.element(password).toHaveValue('simsim');
  // Select-all replaces the refused text, which had stayed in the field. The new one is typed with
  // a blank at each end, yet the fake accepts only the bare word, so this passes only if the
  // blanks are cut off before sending.
  await userEvent.keyboard('{Control>}a{/Control} sesame {Enter}');
  await expect.element(dialog.getByText('Склад подключён')).toBeVisible();
  await expect.element(dialog.getByRole('status')).toHaveTextContent('Принято, но прав у ключа мало.');
  // The last submission is the one to look at, because the refused `simsim` went through the same
  // channel before it.
  expect(main.received('connectorSubmitKey').at(-1)).toEqual({
    id: 'shop',
    values: { login: 'anna', password: 'sesame' },
  });
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Что ещё можно с «Склад»')).toHaveFocus();
  // Neither the refused nor the accepted password may be left in the page's markup or in either
  // browser storage once the dialog is done.
  expect(JSON.stringify([document.body.innerHTML, { ...localStorage }, { ...sessionStorage }])).not.toMatch(
    /sesame|simsim/,
  );
});

test('the list stays while the server is gone, and a disconnection that fails says so', async () => {
  const server = { status: 'active' };
  await openConnectors(server);
  main.answers.connectorDisconnect = () => ({ ok: false, code: 'http_500' });
  await userEvent.click(button('Что ещё можно с «Склад»'));
  await userEvent.click(page.getByRole('menuitem', { name: 'Отключить' }));
  // The working answer is set aside so that the server can come back later in the test. The outage
  // begins only after the list has loaded and the menu has been used, so there is a list to keep.
  const { apiRequest } = main.answers;
  main.answers.apiRequest = () => ({ outcome: 'unreachable' });
  // Only intervals are faked, and before the confirmation, because a fake clock moves just the
  // timers created after it was installed. Timeouts go on in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // Registered at once, so the real clock returns even if an assertion below fails.
  onTestFinished(() => void vi.useRealTimers());
  await userEvent.click(
    page.getByRole('dialog', { name: 'Отключить «Склад»?' }).getByRole('button', { name: 'Отключить' }),
  );
  await expect.element(page.getByText('Сервер ответил ошибкой 500')).toBeVisible();
  await expect.element(page.getByText(/^Связь с сервером потеряна/)).toBeVisible();
  await expect.element(button('Что ещё можно с «Склад»')).toHaveFocus();
  if (apiRequest) main.answers.apiRequest = apiRequest;
  // Five seconds pass on the fake clock without a real wait; the list is then asked for again, and
  // the notice of the lost connection must go.
  vi.advanceTimersByTime(5000);
  await expect.element(page.getByText(/^Связь с сервером потеряна/)).not.toBeInTheDocument();

  // Going to another tab and back shows that the failure notice doesn't outlive the visit, while
  // the connector is still listed.
  await userEvent.click(button('Оформление'));
  await userEvent.click(button('Коннекторы'));
  await expect.element(button('Что ещё можно с «Склад»')).toBeVisible();
  await expect.element(page.getByText('Сервер ответил ошибкой 500')).not.toBeInTheDocument();
});

test('the person decides what the agent may do unasked, and a decision that isn’t kept isn’t shown', async () => {
  const tool = (name: string, group: 'read' | 'write', alwaysAsk = false) => ({
    ...{ name, group, alwaysAsk },
    description: null,
  });
  // The person's own request brings no decisions, so what is pressed at first comes from the
  // tool's group: a `write` tool starts at asking. The administrator's request answers with the
  // decision that the panel should then show.
  main.reset({
    answers: {
      apiRequest: () => reply({ decisions: [], presets: [] }),
      adminRequest: () => reply({ decisions: [{ connectorId: 'crm', tool: 'send', decision: 'block' }] }),
    },
  });
  const screen = await render(
    <ToolPermissionsPanel
      connectorId="crm"
      tools={[tool('find', 'read'), tool('send', 'write'), tool('move', 'write', true)]}
      emptyWords=""
    />,
  );
  const pressed = (name: string) => expect.element(button(name)).toHaveAttribute('aria-pressed', 'true');
  await pressed('send: Спрашивать');
  await userEvent.click(button('send: Запретить'));
  await pressed('send: Запретить');
  expect(main.received('adminRequest')).toEqual([
    { operation: 'connectorToolDecisionPut', params: { id: 'crm' }, body: { tool: 'send', decision: 'block' } },
  ]);
  // The delay keeps the first save unfinished while the second click comes. Both are refused in
  // the end, and the count of three is the earlier accepted request plus these two.
  main.answers.adminRequest = async () => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    return { outcome: 'response', status: 403, body: {} };
  };
  await userEvent.click(button('move: Запретить'));
  await userEvent.click(button('Группа «Чтение»: Запретить'));
  await expect.poll(() => main.received('adminRequest').length).toBe(3);
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось сохранить настройку: Недостаточно прав');
  // The refused choice is taken back: the reading group shows again what it had before the click.
  // `move` must always ask, so its permission to run unasked can't be picked at all.
  await pressed('Группа «Чтение»: Разрешать всегда');
  await expect.element(button('move: Разрешать всегда')).toBeDisabled();
  await expect.element(button('find: Спрашивать')).not.toBeInTheDocument();
  // The tools of the reading group aren't listed one by one until a search finds them. The
  // capitals show that the search ignores case.
  await userEvent.type(page.getByRole('searchbox', { name: 'Найти инструмент' }), 'FIN');
  await expect.element(button('find: Спрашивать')).toBeVisible();
  await expect.element(button('send: Запретить')).not.toBeInTheDocument();

  // Whoever has closed the settings meanwhile hears of it, too.
  let refuse = () => {};
  // The request hangs until the test calls `refuse`, which gets its real function only when the
  // request arrives.
  main.answers.adminRequest = () =>
    new Promise((resolve) => (refuse = () => resolve({ outcome: 'response', status: 403, body: {} })));
  await userEvent.click(button('find: Запретить'));
  // The panel is taken off the page before the refusal comes, so only the toaster is left to tell
  // of it. With the two lines swapped, the panel itself could still show the message.
  await screen.rerender(<Toaster />);
  refuse();
  await expect.element(page.getByText(/^Не удалось сохранить настройку/)).toBeVisible();
});
