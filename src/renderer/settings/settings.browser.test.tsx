/*
 * Opens the whole app in a browser over a fake bridge and uses the settings by keyboard and mouse.
 * The answers are functions, so a test that changes its `role` variable changes what the next
 * request is told. Kept drafts are shared by the tests through the same person's id, so those that
 * put one there also clear it.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BoxReply } from '../../shared/box-reply.ts';
import { keepDraft, keptDraft } from '../state/kept-drafts.ts';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';

/**
 * Locators look for their element at each use, so they can be made before the app is open.
 */
const settings = page.getByRole('dialog', { name: 'Настройки' });
const tabs = settings.getByRole('navigation', { name: 'Разделы настроек' });
/**
 * Without `exact`, 'Навыки' would also match 'Навыки команды'.
 */
const tab = (name: string) => tabs.getByRole('button', { name, exact: true });

const ANNA = { id: 'anna', email: 'anna@example.org', name: 'Анна Петрова', role: 'member' };

/**
 * The answer about who is signed in, with the role that the test wants at that moment.
 */
const told = (role: string): BoxReply => ({
  outcome: 'response',
  status: 200,
  body: { user: { ...ANNA, role }, groups: [], presets: [] },
});

/**
 * A successful answer with empty lists, for tabs whose content doesn't matter to the test.
 */
const NOTHING: BoxReply = { outcome: 'response', status: 200, body: { connectors: [], presets: [] } };

test('the settings open by their key, know who is signed in, and give the focus back', async () => {
  await openApp({ signedIn: true, answers: { apiRequest: () => told('member') } });
  // The field has to have the focus before the dialog opens, or the last step couldn't tell that
  // it was given back.
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>},{/Control}');
  await expect.element(tab('Аккаунт')).toHaveFocus();
  await expect.element(settings.getByText('anna@example.org')).toBeVisible();
  // One step back from the first tab is the close button. From there two steps forward pass
  // 'Аккаунт' and reach 'Оформление', which Enter opens.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(settings.getByRole('button', { name: 'Закрыть' })).toHaveFocus();
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.element(settings.getByRole('heading', { name: 'Оформление' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(settings).not.toBeInTheDocument();
  await expect.element(messageField).toHaveFocus();
});

test('whoever has been made an administrator finds the administration without a restart', async () => {
  let role = 'member';
  await openApp({ signedIn: true, answers: { apiRequest: () => told(role), adminRequest: () => NOTHING } });
  await userEvent.click(page.getByRole('button', { name: 'Анна Петрова' }));
  // Changed after the app has started as a member, so the tab can appear only if the role is asked
  // for again.
  role = 'admin';
  await userEvent.click(page.getByRole('menuitem', { name: 'О программе' }));
  await expect.element(tab('Сотрудники')).toBeVisible();
  await expect.element(settings.getByRole('heading', { name: 'О программе' })).toBeVisible();
  await userEvent.click(tab('Сотрудники'));
  role = 'member';
  // Changing the variable tells the app nothing. This notice from the main process is what has to
  // make it find out, and the open tab then gives way to 'Аккаунт'.
  main.push('chatStateNotice', { kind: 'groups-left', title: 'Вас убрали из группы «Продажи»', body: '' });
  await expect.element(tab('Сотрудники')).not.toBeInTheDocument();
  await expect.element(settings.getByRole('heading', { name: 'Аккаунт' })).toBeVisible();
});

test('whoever is no administrator any more loses the administration as soon as the server refuses something', async () => {
  let role = 'admin';
  // Refuses with 403 as soon as the role is gone, as the only sign that the app gets of it.
  const adminRequest = (): BoxReply => (role === 'admin' ? NOTHING : { outcome: 'response', status: 403, body: null });
  await openApp({ signedIn: true, answers: { apiRequest: () => told(role), adminRequest } });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>},{/Control}');
  await userEvent.click(tab('Сотрудники'));
  role = 'member';
  // The tab still stands there, since nothing has been refused yet. Opening it brings the refusal,
  // and so the message names 'Отделы' and not 'Сотрудники'.
  await userEvent.click(tab('Отделы'));
  await expect.element(page.getByText('Раздел «Отделы» вам больше недоступен.')).toBeVisible();
  // Asked once without waiting: the message above has already shown that the new rights are in.
  expect(tab('Сотрудники').query()).toBeNull();
  await expect.element(settings.getByRole('heading', { name: 'Аккаунт' })).toBeVisible();
});

test('whoever lets go of a connector finds the preset that they were writing before', async () => {
  // Stands for a preset begun earlier; the rest of the test must leave it alone.
  keepDraft(ANNA.id, 'preset', { initial: {}, unsaved: {} });
  await openApp({
    signedIn: true,
    answers: {
      // Only the question about the person gets a person; the other kinds get the empty lists.
      apiRequest: (kind) => (kind === 'me' ? told('admin') : NOTHING),
      adminRequest: () => NOTHING,
    },
  });
  await userEvent.click(page.getByRole('button', { name: 'Анна Петрова' }));
  await userEvent.click(page.getByRole('menuitem', { name: 'Настройки' }));
  await userEvent.click(tab('Коннекторы'));
  await userEvent.click(settings.getByRole('button', { name: 'Добавить' }));
  // Types into whatever has the focus once the form is open, then tries to close the dialog with
  // the name unsaved.
  await userEvent.keyboard('Почта{Escape}');
  await userEvent.click(page.getByRole('button', { name: 'Уйти' }));
  await expect.element(settings).not.toBeInTheDocument();
  // Leaving drops the draft of the form that was left and no other.
  expect([keptDraft(ANNA.id, 'connector'), keptDraft(ANNA.id, 'preset')]).toEqual([null, { initial: {}, unsaved: {} }]);
  // Takes the draft away so that it doesn't reach the next test.
  keepDraft(ANNA.id, 'preset', null);
});

test('whoever is writing in a tab is asked before it is dropped', async () => {
  const adminRequest = (): BoxReply => ({ outcome: 'response', status: 200, body: { groups: [], users: [] } });
  await openApp({ signedIn: true, answers: { apiRequest: () => told('admin'), adminRequest } });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>},{/Control}');
  await userEvent.click(tab('Отделы'));
  const name = settings.getByRole('textbox', { name: 'Название нового отдела' });
  await userEvent.fill(name, 'Продажи');
  // With a name typed in, Escape has to bring the question instead of closing the settings.
  await userEvent.keyboard('{Escape}');
  const question = page.getByRole('dialog', { name: 'Уйти без сохранения?' });
  await userEvent.click(question.getByRole('button', { name: 'Остаться' }));
  await expect.element(name).toHaveFocus();
  await expect.element(name).toHaveValue('Продажи');
  // The draft is kept while the person is still typing, not only when they leave.
  expect(keptDraft(ANNA.id, 'department')).toEqual({ name: 'Продажи' });
  // Going to another tab asks the same question as closing. This time the answer is to go, which
  // must also clear the draft.
  await userEvent.click(tab('Аккаунт'));
  await userEvent.click(question.getByRole('button', { name: 'Уйти' }));
  await expect.element(settings.getByRole('heading', { name: 'Аккаунт' })).toBeVisible();
  expect(keptDraft(ANNA.id, 'department')).toBeNull();
  // Nothing is unsaved any more, so the same key now closes the dialog without a question.
  await userEvent.keyboard('{Escape}');
  await expect.element(settings).not.toBeInTheDocument();
});

test('whoever signs in again is led back to the preset that they were writing', async () => {
  // Leaves the preset as the draft to be led back to, whatever was kept for a connector before.
  keepDraft(ANNA.id, 'connector', null);
  keepDraft(ANNA.id, 'preset', { presetId: null });
  await openApp({ signedIn: true, answers: { apiRequest: () => told('admin'), adminRequest: () => NOTHING } });
  await userEvent.click(page.getByRole('button', { name: 'Открыть', exact: true }).first());
  await expect.element(settings.getByRole('heading', { name: 'Пресеты', exact: true }).first()).toBeVisible();
  keepDraft(ANNA.id, 'preset', null);
});
