/*
 * Fills the people table up to a wanted size with made-up names, giving each new person a hash
 * that no known password fits.
 */
import type { BoxParts } from '../box-parts.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { unknownPassword } from './password.ts';

const FIRST_NAMES = ['Алина', 'Борис', 'Вера', 'Глеб', 'Диана', 'Егор', 'Жанна', 'Захар', 'Ирина', 'Кирилл', 'Лидия'];
const LAST_NAMES = ['Шевчук', 'Бондаренко', 'Гринько', 'Дорош', 'Клименко', 'Мельник', 'Ткач', 'Черных', 'Седых'];

/** An organisation of so many, who can't sign in. */
export function addManyPeople({ database }: BoxParts, count: number): void {
  const { known } = database.first<{ known: number }>('SELECT count(*) AS known FROM people')!;
  // People already there count: with 4 known and a count of 6 it adds person-4 and person-5, and
  // with 6 or more known it adds nobody.
  for (let number = known; number < count; number++) {
    // The lists have 11 and 9 entries, which share no factor, so a full name comes round again
    // only after 99 numbers.
    const name = `${FIRST_NAMES[number % FIRST_NAMES.length]} ${LAST_NAMES[number % LAST_NAMES.length]}`;
    database.run(
      'INSERT OR IGNORE INTO people (id, email, name, password_hash, created_ms) VALUES (?, ?, ?, ?, ?)',
      newIdentifier(),
      `person-${number}@orvanta.test`,
      name,
      unknownPassword(),
      Date.now(),
    );
  }
}
