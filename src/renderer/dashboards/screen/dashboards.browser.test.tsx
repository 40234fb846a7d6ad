/*
 * Runs the dashboards screen inside the whole app in a browser, against a fake bridge whose
 * answers a test can replace. Before each test storage is cleared, three dashboards are served and
 * the screen is opened with its search field in focus, so a test can begin by typing. A replaced
 * answer shows up only after an event is pushed, which makes the screen ask again.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import { refusal, success } from '../../../shared/result.ts';
import { openDashboards } from '../../cover/cover-store.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';
import { session } from '../../testing/sample-chats.ts';

const HOUR_MS = 3_600_000;
/**
 * Taken once, so all samples are dated from the same moment: 2 hours ago is 7 200 000 ms before
 * it.
 */
const BEGUN_AT = Date.now();
/**
 * The title doubles as the id, and the screen uses ids as keys, so titles within one list must
 * differ.
 */
const dashboard = (title: string, hoursAgo: number): ArtifactSummary => ({
  id: title,
  kind: 'dashboard',
  title,
  headVersion: 1,
  sourceThreadId: 'Отчёт',
  createdAtMs: 0,
  updatedAtMs: BEGUN_AT - hoursAgo * HOUR_MS,
});

const screen = page.getByRole('main', { name: 'Дашборды' });
const search = screen.getByRole('searchbox');
/**
 * A function, so that each poll reads the page anew. It gives document order and therefore checks
 * the sorting too.
 */
const titles = () => [...document.querySelectorAll('[data-dashboard-title]')].map(({ textContent }) => textContent);

beforeEach(async () => {
  localStorage.clear();
  // The newest stands in the middle, so the expected order can't come about by leaving the answer
  // as it is.
  const items = [dashboard('Елка', 30), dashboard('Продажи за май', 2), dashboard('Склад', 30)];
  await openApp({
    signedIn: true,
    answers: { chatArtifacts: () => success(items), chatListSessions: () => success([session('Отчёт')]) },
    sessionStatus: success('idle'),
  });
  // Waits until the app has placed its first focus. Were the screen opened earlier, the message
  // field could take the focus back and receive the typed search.
  await expect.element(messageField).toHaveFocus();
  openDashboards();
  await expect.element(search).toHaveFocus();
});

test('dashboards stand by their last change, are found by title, and open beside their chat', async () => {
  await expect.poll(titles).toEqual(['Продажи за май', 'Елка', 'Склад']);
  expect(main.received('chatArtifacts')).toEqual([200]);
  const sales = screen.getByRole('button', { name: 'Продажи за май' });
  await expect.element(sales).toHaveTextContent('Изменён 2 часа назад');

  await userEvent.keyboard(' продажи ');
  await expect.poll(titles).toEqual(['Продажи за май']);
  // Escape in a filled search field empties it and leaves the screen open, so the new word isn't
  // appended to the old one.
  await userEvent.keyboard('{Escape}ёлка ');
  await expect.element(screen.getByText('Ничего не найдено по «ёлка»')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await userEvent.click(sales);
  await expect.element(screen).not.toBeInTheDocument();
  await expect.element(page.getByRole('heading', { name: 'Отчёт' })).toBeVisible();
  const panel = page.getByRole('complementary', { name: 'Дашборд', exact: true });
  await expect.element(panel.getByRole('button', { name: 'Дашборд «Продажи за май»', exact: true })).toBeVisible();
});

test('the chosen layout is there again next time', async () => {
  await expect.element(screen.getByRole('radio', { name: 'Плиткой' })).toBeChecked();
  await userEvent.click(screen.getByRole('radio', { name: 'Списком' }));
  // With no search text, Escape closes the whole screen. Opening it again mounts it anew, so the
  // layout has to come from storage.
  await userEvent.keyboard('{Escape}');
  await expect.element(screen).not.toBeInTheDocument();
  openDashboards();
  await expect.element(screen.getByRole('radio', { name: 'Списком' })).toBeChecked();
});

test('the list follows the server, and says when it can’t', async () => {
  await expect.poll(titles).toHaveLength(3);
  main.answers.chatArtifacts = () => refusal('unreachable');
  main.push('chatArtifactSaved');
  const notice = screen.getByRole('status');
  await expect.element(notice).toHaveTextContent('Нет связи с сервером');
  // A refused reload doesn't throw away what was read before.
  expect(titles()).toHaveLength(3);

  main.answers.chatArtifacts = () => ({ ...success([dashboard('Склад', 1)]), offline: true });
  main.push('chatArtifactSaved');
  await expect.poll(titles).toEqual(['Склад']);
  await expect.element(notice).toHaveTextContent(/^Нет связи — показан последний сохранённый вид/);

  main.answers.chatArtifacts = () => success([]);
  main.push('chatStateNotice', { kind: 'box-back', title: '', body: '' });
  await expect.element(screen.getByText(/^Дашбордов пока нет/)).toBeVisible();
  // The status element stays on the page and only loses its text.
  await expect.element(notice).toBeEmptyDOMElement();
});
