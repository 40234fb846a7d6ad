import { success } from '../../../../src/shared/result.ts';
import { findByWords } from '../find-by-words.ts';
import { readDay } from './read-day.ts';
import type { ServiceTool } from './service-records.ts';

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

export const DIRECTORY_TOOLS: Readonly<Record<string, ServiceTool>> = {
  find_employee: ({ query = '' }) =>
    success(findByWords(EMPLOYEES, query, (employee) => Object.values(employee).join(' '))),

  /** Each week it is somebody else's turn to be away. */
  list_absences({ date = '' }) {
    const day = readDay(date);
    if (!day.ok) return day;
    const week = Math.floor(day.value.getTime() / WEEK_MS);
    return success(
      REASONS.map((reason, index) => ({ name: EMPLOYEES[(week + index * 2) % EMPLOYEES.length]!.name, reason })),
    );
  },
};
