/*
 * Tests the question panel in a real browser, next to the message field it shares the keyboard
 * with. `ask` builds a request through the real parser, `Ask` shows it until it is answered, and
 * `sent` collects what the engine would get. `idle` decides whether the person seems to be
 * waiting, which must be set before the panel appears.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { QuestionReply } from '../../../shared/permission-reply.ts';
import { main } from '../../testing/fake-bridge.ts';
import { openThread } from '../../testing/open-thread.tsx';
import { answersFor, parseQuestionRequest, type QuestionRequest } from '../question-request.ts';
import { QuestionPanel } from './question-panel.tsx';

const options = (...labels: string[]) => labels.map((label) => ({ label, description: '' }));
const FORM = { question: 'Каким сделать отчёт?', header: 'Отчёт', options: options('Коротким', 'Подробным') };
/**
 * One option and no free answer: the parser leaves it out of `questions` but still counts it in
 * `total`.
 */
const UNREADABLE = { question: 'Продолжить?', header: 'Дальше', options: options('Да') };
const PARTS = {
  question: 'Какие отделы включить?',
  header: 'Отделы',
  options: options('Продажи', 'Закупки', 'Склад'),
  multiple: true,
  custom: true,
};

const panel = page.getByRole('region', { name: 'Вопрос ассистента' });
const button = (name: string) => panel.getByRole('button', { name });
const field = page.getByRole('textbox', { name: 'Сообщение' });
/**
 * The panel reads `isActive` to learn whether something was pressed lately; real key presses in a
 * test would set it.
 */
const idle = (isIdle: boolean) => vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(!isIdle);

let asks = 0;
let sent: QuestionReply[] = [];

beforeEach(() => {
  main.reset();
  sent = [];
  idle(false);
});
afterEach(() => {
  vi.restoreAllMocks();
  // The next file opens in the same window.
  sessionStorage.clear();
});

function ask(...questions: object[]): QuestionRequest {
  // A new id for each request, because progress is kept by id in a store that clearing
  // `sessionStorage` doesn't empty.
  asks += 1;
  const properties = { id: `que_${asks}`, sessionID: 'session-1', questions };
  return parseQuestionRequest({ type: 'question.asked', sessionID: null, directory: '/chat', properties })!;
}

let appear = () => {};

function Ask({ request, late = false }: { readonly request: QuestionRequest; readonly late?: boolean }) {
  const [shown, setShown] = useState(!late);
  // Lets a test bring up a `late` panel after it has prepared the field.
  appear = () => setShown(true);
  const answer = (answers: readonly (readonly string[])[]) => {
    sent.push(answersFor(request, answers, null));
    setShown(false);
  };
  return shown && <QuestionPanel request={request} busy={false} onAnswer={answer} />;
}
const show = (request: QuestionRequest) => openThread([], { decision: <Ask request={request} /> });

test('three questions are answered by keys alone, each in its place, also around one that cannot be read', async () => {
  const request = ask(FORM, UNREADABLE, PARTS);
  await show(request);
  await userEvent.keyboard('2024');
  await expect.element(field).toHaveValue('2024');
  // ↑ enters the panel only if it leaves the caret where it was, as it does at the very start of
  // the text.
  await userEvent.keyboard('{Home}{ArrowUp}');
  await expect.element(button('Коротким')).toHaveFocus();
  // Picks 'Подробным' and goes on. The count is 2/2, as the unreadable question isn't shown.
  await userEvent.keyboard('2');
  await expect.element(panel.getByText('2/2')).toBeVisible();
  // Nothing is answered yet.
  await userEvent.keyboard('{Enter}');
  expect(sent).toEqual([]);
  // '3' toggles 'Склад', ↓ goes to the free answer's row and the space opens it. From there '1' is
  // text and no longer a row, and Enter sends; the space at the end is gone from the answer.
  await userEvent.keyboard('3{ArrowDown} Бухгалтерия 1 {Enter}');
  expect(sent).toEqual([
    {
      sessionID: 'session-1',
      requestID: request.id,
      directory: '/chat',
      answers: [['Подробным'], [], ['Склад', 'Бухгалтерия 1']],
    },
  ]);
  await expect.element(field).toHaveFocus();
  await expect.element(field).toHaveValue('2024');
});

test('the keyboard is taken only from somebody who waits, and given back to who begins to write', async () => {
  idle(true);
  await openThread([], { decision: <Ask request={ask(FORM)} late /> });
  await expect.element(field).toHaveFocus();
  appear();
  await expect.element(button('Коротким')).toHaveFocus();
  // Typed within a second of the panel taking the keyboard, so the digits go to the field and pick
  // nothing.
  await userEvent.keyboard('2024');
  await expect.element(field).toHaveValue('2024');
  expect(sent).toEqual([]);
});

test.each([
  ['has written', 'Черновик', true],
  ['has just pressed a key', '', false],
])('who %s keeps the keyboard', async (_, written, isIdle) => {
  await openThread([], { decision: <Ask request={ask(FORM)} late /> });
  await field.fill(written);
  // Each case fails one condition: the first person is idle but has a draft, the second has an
  // empty field but was just active.
  idle(isIdle);
  appear();
  await expect.element(panel).toBeVisible();
  await expect.element(field).toHaveFocus();
});

test('a double click answers one question', async () => {
  await show(ask(FORM, { ...FORM, question: 'А приложение?' }));
  await button('Подробным').dblClick();
  await expect.element(panel.getByText('2/2')).toBeVisible();
  expect(sent).toEqual([]);
});

test('a half-written answer waits until its question is answered', async () => {
  const request = ask(FORM, PARTS);
  const first = await show(request);
  await button('Подробным').click();
  await button('Склад').click();
  await panel.getByRole('textbox').fill('Бухгалтерия');
  // The panel goes without an answer; what was picked must come back from the store under the same
  // request id.
  await first.unmount();

  await show(request);
  await expect.element(panel.getByText('2/2')).toBeVisible();
  await expect.element(button('Склад')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(panel.getByRole('textbox')).toHaveValue('Бухгалтерия');
  // Closing sends what there is so far, the free text included.
  await button('Закрыть').click();
  expect(sent[0]?.answers).toEqual([['Подробным'], ['Склад', 'Бухгалтерия']]);
});
