/**
 * Holds one JSON list for each person, deleted with that person.
 */
export const SKILL_TABLES = {
  name: 'skills',
  sql: `
    CREATE TABLE skill_choices (
      person_id TEXT PRIMARY KEY REFERENCES people ON DELETE CASCADE,
      disabled TEXT NOT NULL
    );
  `,
};
