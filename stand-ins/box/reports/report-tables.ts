/**
 * Pairs a name with SQL for a table of people's reports.
 */
export const REPORT_TABLES = {
  name: 'reports',
  sql: 'CREATE TABLE bug_reports (id TEXT PRIMARY KEY, person_id TEXT NOT NULL REFERENCES people, record TEXT NOT NULL)',
};
