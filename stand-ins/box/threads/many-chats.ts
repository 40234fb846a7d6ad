/*
 * Makes up any number of example chats with Russian titles. Everything follows from a chat's
 * number by division and remainder, so the same count gives the same chats each time.
 */
import type { ExampleChat } from './example-chats.ts';

const SUBJECTS = ['Отчёт', 'Смета', 'Письмо', 'Договор', 'План', 'Презентация', 'Расчёт', 'Протокол', 'Сводка'];
const CONCERNS = ['по продажам', 'для «Северного ветра»', 'по складу', 'отдела кадров', 'по аренде', 'для совещания'];
const MONTHS = [
  'январь',
  'февраль',
  'март',
  'апрель',
  'май',
  'июнь',
  'июль',
  'август',
  'сентябрь',
  'октябрь',
  'ноябрь',
];

export const MANY_CHATS_GROUPS = [
  { name: 'Клиенты', color: 'orange' },
  { name: 'Отдел кадров', color: 'purple' },
  { name: 'Склад и поставки', color: 'red' },
] as const;

/**
 * In minutes, as minutesAgo is.
 */
const HOUR = 60;
const DAY = 24 * HOUR;

/** What somebody has asked who uses the assistant every day, the latest first. */
export function manyChats(count: number): readonly ExampleChat[] {
  return Array.from({ length: count }, (_, number) => {
    // Moves to the next entry after every `step` chats and starts over at the end. Number 10 gets
    // the subject at 1, the month at 1 and the concern at 5: «Смета для совещания за февраль».
    const pick = (from: readonly string[], step: number) => from[Math.floor(number / step) % from.length];
    const subject = pick(SUBJECTS, 1);
    const month = pick(MONTHS, 9);
    const title = number % 3 === 0 ? `${subject} за ${month}` : `${subject} ${pick(CONCERNS, 2)} за ${month}`;
    // One chat in seven has a group: number 10 leaves 3 and takes the group at 1.
    const group = number % 7 === 3 ? MANY_CHATS_GROUPS[Math.floor(number / 7) % MANY_CHATS_GROUPS.length] : undefined;
    return {
      title,
      // Some a day at first, and then ever fewer.
      minutesAgo: 90 + number * 3 * HOUR + Math.floor(number ** 2 / count) * DAY,
      ...(group && { group: group.name }),
      edit: {
        read: number % 10 !== 0,
        ...(number % 60 === 5 && { pinned: true }),
        ...(number % 12 === 11 && { archived: true }),
      },
      turns: [
        {
          question: `${title}: с чего начать?`,
          answer: `Начните с того, что уже есть за ${month}. Запись № ${number + 1} лежит в общей папке.`,
        },
      ],
    };
  });
}
