/*
 * Gives the example member four text files that between them show a saved file, one in the trash
 * and an attachment held by a chat. Each is stored as an upload would be, then read back and moved
 * into its state.
 */
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { createStoredFiles } from './stored-files.ts';

const RULES = `# Правила командировок

1. Заявку подают не позже чем за пять рабочих дней, срочную согласует руководитель отдела.
2. Билеты покупает секретариат. Поезд выбирают, если дорога занимает до шести часов.
3. Гостиница — до 6 000 ₽ за ночь, в Москве и Санкт-Петербурге до 9 000 ₽.
4. Суточные — 1 000 ₽ за каждый день, включая дни в дороге.
5. Отчёт с чеками сдают за три рабочих дня после возвращения.

Вопросы: Ирина Котова, внутренний номер 214.
`;

const AGENDA = `Встреча с «Северным ветром», 14:00

— сроки поставки: обещали две недели, прошло три
— скидка за объём от 500 штук
— кто подписывает акт, пока Олег Дмитриевич в отпуске
`;

const FLOOR_PLAN = `<svg xmlns="http://www.w3.org/2000/svg" width="360" height="200" font-family="sans-serif" font-size="14">
  <rect width="360" height="200" fill="#fff"/>
  <g fill="#f3ede2" stroke="#444" stroke-width="2">
    <rect x="10" y="10" width="150" height="100"/><rect x="160" y="10" width="190" height="100"/>
    <rect x="10" y="110" width="90" height="80"/><rect x="230" y="110" width="120" height="80"/>
  </g>
  <text x="30" y="65">Переговорная</text><text x="210" y="65">Бухгалтерия</text>
  <text x="28" y="155">Кухня</text><text x="255" y="155">Секретариат</text>
</svg>
`;

export function addFileExamples(parts: BoxParts, { member }: ExamplePeople): void {
  const files = createStoredFiles(parts);
  // Adding returns only ids and sizes, while keep, trash and link take the stored row, so it is
  // looked up again. It must exist, having just been inserted for the same person.
  const add = (name: string, text: string) =>
    files.find(member.id, files.add(member.id, name, Buffer.from(text)).fileId)!;
  files.keep(add('Правила командировок.md', RULES));
  files.keep(add('План этажа.svg', FLOOR_PLAN));
  // The text of the agenda is stored twice, as two files with ids of their own; only this one goes
  // to the trash.
  files.trash(add('Повестка встречи (копия).txt', AGENDA));

  // The member's most recently updated chat that has no parent. Without one the agenda remains an
  // attachment that no chat holds.
  const chat = parts.database.first<{ id: string }>(
    'SELECT id FROM threads WHERE person_id = ? AND parent_thread_id IS NULL ORDER BY updated_ms DESC LIMIT 1',
    member.id,
  );
  const agenda = add('Повестка встречи.txt', AGENDA);
  if (chat) files.link(agenda, chat.id, 'user');
}
