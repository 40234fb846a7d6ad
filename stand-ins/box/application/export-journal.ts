/*
 * Writes a row for each export, with its details as JSON, and reads the rows back joined to the
 * people who made them, so names and emails are those of the moment of reading.
 */
import type { ExportEvent } from '../../../src/contract/data-policy.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';

/** Notes that somebody has been given an organisation's records as a file. */
export function noteExport(
  database: BoxDatabase,
  personId: string,
  event: Omit<ExportEvent, 'id' | 'atMs' | 'user'>,
): void {
  database.run('INSERT INTO exports VALUES (?, ?, ?, ?)', newIdentifier(), Date.now(), personId, JSON.stringify(event));
}

/** The latest first. */
export function readExports(database: BoxDatabase, limit: number): ExportEvent[] {
  // Two exports of the same millisecond are told apart by their row ids, the later insert first.
  // The columns are spread after the JSON, so they win over members of the same name.
  return database
    .all<{ id: string; at_ms: number; person_id: string; email: string; name: string; event: string }>(
      `SELECT exports.id, at_ms, person_id, email, name, event FROM exports JOIN people ON people.id = person_id
       ORDER BY at_ms DESC, exports.rowid DESC LIMIT ?`,
      limit,
    )
    .map(({ id, at_ms, person_id, email, name, event }) => ({
      ...JSON.parse(event),
      id,
      atMs: at_ms,
      user: { id: person_id, email, name },
    }));
}
