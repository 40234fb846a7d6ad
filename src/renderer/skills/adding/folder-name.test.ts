/*
 * Checks how `folderCheck` judges a name for the personal scope against folders in several scopes.
 */
import { expect, test } from 'vitest';
import { folderCheck } from './folder-name.ts';

const FOLDERS = [
  { id: '1', name: 'Письма', scopeKey: 'personal' },
  { id: '2', name: 'ОТЧЁТЫ', scopeKey: 'box' },
  { id: '3', name: 'Отчёты', scopeKey: 'group:sales' },
  { id: '4', name: 'отчёты', scopeKey: 'group:press' },
  { id: '5', name: 'Договоры', scopeKey: 'box' },
];

// Case counts within one's own scope but not across scopes, so "письма" passes and "договоры"
// warns. Each "ﬃ" becomes three letters under NFKC: 100 of them make 300, over the limit of 200.
test.each([
  [' \u200B ', 'empty', null],
  ['Новая', 'ok', null],
  ['  Письма ', 'taken', 'Папка с таким именем в этой области уже есть.'],
  ['письма', 'ok', null],
  ['ﬃ'.repeat(100), 'taken', 'Название длиннее 200 символов сервер не примет.'],
  ['договоры', 'warn', 'Вам уже видна общая папка «Договоры». Эта будет отдельной, вашей.'],
  ['отчёты', 'warn', 'Вам уже видна папка отдела «Отчёты» и ещё в 2 областях. Эта будет отдельной, вашей.'],
])('a new folder of one’s own called %j: %s', (name, kind, message) => {
  expect(folderCheck(name, 'personal', FOLDERS)).toEqual({ kind, message });
});
