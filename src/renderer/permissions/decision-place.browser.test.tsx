/*
 * Runs the whole app through one half-written answer while two permission requests arrive. The
 * first opens a dialog over the question, the second a card that has to wait for its place. The
 * text is typed in pieces between these events, so a lost focus or a lost draft shows up as a
 * wrong value in the field.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { success } from '../../shared/result.ts';
import { main } from '../testing/fake-bridge.ts';
import { openApp } from '../testing/open-app.tsx';
import { session } from '../testing/sample-chats.ts';

const sessionID = 'session-1';
const QUESTIONS = [{ question: 'Каким сделать отчёт?', header: 'Отчёт', custom: true }];
const OUTSIDE = {
  permission: 'write',
  metadata: { filepath: '/srv/a.md', resolvedPath: '/srv/a.md', resolvedArea: 'elsewhere', resolvedGuards: [] },
};
const FOUND_FILE = { permission: 'library_file', metadata: { fileId: 'fil_1', name: 'Договор.docx' } };

const ownAnswer = page.getByRole('textbox', { name: 'Свой ответ' });
/**
 * Finds the dialog for OUTSIDE as well as the card for FOUND_FILE; the steps below never have both
 * open.
 */
const request = page.getByRole('alertdialog');
const press = (name: string) => userEvent.click(request.getByRole('button', { name }));

test('whoever writes an answer goes on writing it, whatever else the agent asks', async () => {
  await openApp({
    signedIn: true,
    answers: { chatListSessions: () => success([session(sessionID)]), chatReplyPermission: () => success(null) },
  });
  await expect.element(page.getByRole('heading', { name: sessionID })).toBeVisible();
  main.event('question.asked', { id: 'que_1', sessionID, questions: QUESTIONS });
  await userEvent.click(ownAnswer);

  await userEvent.keyboard('as');
  main.event('permission.asked', { id: 'per_1', sessionID, ...OUTSIDE });
  await userEvent.keyboard(' in');
  // Whether the dialog has come by then or not.
  await expect.element(ownAnswer).toHaveValue('as in');
  await expect.element(request).toHaveTextContent('/srv/a.md');
  // Typed with the dialog open. The letters must still reach the answer, as the later "as in May"
  // proves.
  await userEvent.keyboard(' M');
  await press('Отклонить');
  await expect.element(ownAnswer).toHaveFocus();

  main.event('permission.asked', { id: 'per_2', sessionID, ...FOUND_FILE });
  await userEvent.keyboard('ay');
  await expect.element(ownAnswer).toHaveValue('as in May');
  // Leaving the question is what lets the waiting card take its place.
  await userEvent.click(page.getByRole('textbox', { name: 'Сообщение' }));
  await expect.element(request).toHaveTextContent('Договор.docx');
  await press('Да');
  // The card had replaced the panel, so the draft has to outlive the panel that showed it.
  await expect.element(ownAnswer).toHaveValue('as in May');
});
