/*
 * Offers two read-only lookups over a fixed list of employees: a word search, and a rota of
 * absences worked out from the date alone. Nothing is stored, so the same query or day gives the
 * same answer again.
 */
import { success } from '../../src/shared/result.ts';
import { findByWords } from '../find-by-words.ts';
import { type PracticeService, readDay, textInputs } from './practice-service.ts';

const EMPLOYEES = [
  { name: 'Вера Климова', position: 'Бухгалтер', department: 'Финансы', phone: '201' },
  { name: 'Олег Самойлов', position: 'Юрист', department: 'Правовой отдел', phone: '214' },
  { name: 'Дарья Нечаева', position: 'Менеджер по продажам', department: 'Продажи', phone: '230' },
  { name: 'Тимур Ахметов', position: 'Руководитель продаж', department: 'Продажи', phone: '231' },
  { name: 'Инна Полякова', position: 'Специалист по кадрам', department: 'Кадры', phone: '242' },
  { name: 'Павел Гордеев', position: 'Системный администратор', department: 'Техподдержка', phone: '250' },
];
const REASONS = ['отпуск', 'командировка'];
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

export const DIRECTORY: PracticeService = {
  name: 'Справочник сотрудников',
  signIn: 'none',
  tools: [
    {
      name: 'find_employee',
      description: 'Находит сотрудника по имени, должности или отделу',
      inputSchema: textInputs({ query: 'Имя, должность или отдел' }),
      group: 'read',
      // The searched text joins all four values of an employee, so a phone number such as 214 is
      // part of it too.
      run: ({ query = '' }) => success(findByWords(EMPLOYEES, query, (employee) => Object.values(employee).join(' '))),
    },
    {
      name: 'list_absences',
      description: 'Показывает, кто в отпуске или в командировке в указанный день',
      inputSchema: textInputs({ date: 'День, ГГГГ-ММ-ДД' }),
      group: 'read',
      /** Each week it is somebody else's turn to be away. */
      run({ date = '' }) {
        const day = readDay(date);
        if (!day.ok) return day;
        // Counts whole weeks since 1970-01-01, a Thursday, so the turn passes on Thursdays. For
        // 2026-03-05 the week is 2931 and 2931 % 6 is 3: employee 3 is on leave and employee 5,
        // two further on, is travelling. The step of two keeps both reasons off the same person.
        const week = Math.floor(day.value.getTime() / WEEK_MS);
        return success(
          REASONS.map((reason, index) => ({ name: EMPLOYEES[(week + index * 2) % EMPLOYEES.length]!.name, reason })),
        );
      },
    },
  ],
};
