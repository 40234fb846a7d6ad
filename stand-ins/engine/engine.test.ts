import { appendFileSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { practiceWords } from '../box/model/practice-answer.ts';
import { createConversationStore } from './conversations/conversation-store.ts';

test.each([
  ['Привет', 0, /^Привет!/],
  ['добрый день!', 1, /^И снова/],
  ['Кто ты такой?', 0, /пробный движок/],
  ['Какая ты модель', 3, /пробный движок/],
  ['Большое спасибо, Анна!', 0, /^Пожалуйста/],
  ['Привет, как дела?', 0, /^Спасибо/],
  ['Привет! Составь письмо клиенту', 0, /^Понял вас/],
  ['Пока не знаю, что ответить клиенту', 0, /^Понял вас/],
  ['Составь письмо клиенту о $& переносе.', 0, /«Составь письмо клиенту о \$& переносе»/],
  ['Сколько стоит доставка?', 0, /пробный движок/],
  ['', 0, /^Файл/],
])('«%s» gets a fitting answer', (question, answersBefore, answer) => {
  expect(practiceWords(question, answersBefore).join('')).toMatch(answer);
});

test('a conversation whose last line was cut off loses that line only', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-engine-'));
  const time = { created: 1, updated: 1 };
  const session = { id: 's', projectID: 'p', directory: '/', title: '', version: '', metadata: {}, time };
  const message = (id: string) => {
    const model = { providerID: 'p', modelID: 'm' };
    return { id, sessionID: 's', role: 'user', time: { created: 1 }, model } as const;
  };
  const store = createConversationStore(folder);
  store.saveSession(session);
  store.saveMessage(message('first'));
  appendFileSync(join(folder, 's/messages.jsonl'), '{"message":{"id":"cu');

  createConversationStore(folder).entries('s');
  const reopened = createConversationStore(folder);
  reopened.saveMessage(message('second'));
  const ids = createConversationStore(folder)
    .entries('s')
    .map(({ info }) => info.id);
  expect(ids).toEqual(['first', 'second']);
});
