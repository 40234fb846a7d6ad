/*
 * Checks which sentence a refused request gets from its status and body. The rows go from known
 * codes with and without details, through malformed details and codes of another source, down to
 * bodies that leave only the status to go by.
 */
import { expect, test } from 'vitest';
import { reason } from './catalogue-refusals.ts';

const REJECTED = 'Сервер не принял запрос';
/**
 * Used twice in one row, where the same fault must still come out as a single sentence.
 */
const brokenName = { reason: 'name_not_slug' };
/**
 * Takes unknown so that a row can pass something that isn't a list.
 */
const archive = (rejected: unknown) => ({ error: 'invalid_archive', details: { rejected } });
const failed = { at: 'report/SKILL.md', code: 'empty' };

// Rows with broken details matter as much as the good ones: a 5 among the skill names is dropped,
// and an empty list gives the general sentence. 'toString' and 'constructor' make sure that names
// inherited from Object.prototype aren't taken for known codes.
test.each<[status: number, body: unknown, sentence: string | RegExp]>([
  [409, { error: 'conflict' }, 'Такая запись уже есть'],
  [409, { error: 'group_not_empty', details: { records: 3 } }, /^В отделе осталось записей: 3 — /],
  [409, { error: 'group_not_empty' }, 'В отделе остались записи — сначала перенесите или удалите их'],
  [409, { error: 'names_taken', details: { skills: ['a', 5, 'b'] } }, /^Уже есть в каталоге: a, b\. /],
  [409, { error: 'names_taken', details: { skills: [] } }, 'Навыки с такими именами уже есть в каталоге'],
  [422, { error: 'capability_refused', capability: 'image' }, 'Провайдер не подтвердил возможность: image'],
  [400, { error: 'invalid_request', details: { rejected: [] } }, REJECTED],
  [400, { error: 'invalid_request', details: { rejected: [brokenName, brokenName] } }, /^Имя навыка [^.]+$/],
  [400, { error: 'invalid_request', details: { rejected: [brokenName, 'empty'] } }, REJECTED],
  [400, archive([failed, {}, {}]), /из-за записи report\/SKILL\.md: Файл SKILL\.md пустой — .+\. Ещё 2 с ошибками\.$/],
  [400, archive([{ at: 'a' }]), /из-за записи a — исправьте её и попробуйте снова\.$/],
  [400, archive('?'), /^Архив не разобрать/],
  [400, { code: 'YOU_CANNOT_BAN_YOURSELF' }, 'Себя заблокировать нельзя'],
  [422, { error: 'of_a_newer_server', code: 'USER_ALREADY_EXISTS' }, 'Этот адрес почты уже занят'],
  [400, { error: 'toString', code: 'constructor' }, REJECTED],
  [403, { error: 'of_a_newer_server' }, 'Недостаточно прав'],
  [422, null, REJECTED],
  [502, null, 'Сервер ответил ошибкой'],
])('%i %j is told in one sentence', (status, body, sentence) => {
  // Whole sentences must match exactly, patterns in part. toEqual is needed here since toBe
  // wouldn't honour the stringMatching matcher.
  expect(reason(status, body)).toEqual(typeof sentence === 'string' ? sentence : expect.stringMatching(sentence));
});
