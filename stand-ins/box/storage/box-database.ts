import { existsSync, renameSync } from 'node:fs';
import Database from 'libsql';

const LOCK_PATIENCE_MS = 5000;

export interface Migration {
  readonly name: string;
  readonly sql: string;
}

export type SqlValue = string | number | null | Uint8Array;

/** The box's tables. Every call is immediate, and what it has written is on the disk when it returns. */
export interface BoxDatabase {
  all<Row>(sql: string, ...values: SqlValue[]): Row[];
  first<Row>(sql: string, ...values: SqlValue[]): Row | undefined;
  /** How many rows it changed. */
  run(sql: string, ...values: SqlValue[]): number;
  /** All of the work, or nothing when it fails. May stand within another. */
  atomically<Result>(work: () => Result): Result;
  close(): void;
}

/** Applies the migrations that the file hasn't had, once each and in their order. */
export function openBoxDatabase(file: string, migrations: readonly Migration[]): BoxDatabase {
  let connection: Database.Database;
  try {
    connection = connect(file, migrations);
  } catch (error) {
    if (!isDamaged(error)) throw error;
    const aside = `${file}.damaged-${Date.now()}`;
    console.error(`${file} can't be read and is kept as ${aside}:`, error);
    // The newest changes lie beside the file.
    for (const part of ['', '-wal']) if (existsSync(file + part)) renameSync(file + part, aside + part);
    connection = connect(file, migrations);
  }

  const statements = new Map<string, Database.Statement>();
  const prepared = (sql: string) => {
    const known = statements.get(sql) ?? connection.prepare(sql);
    statements.set(sql, known);
    return known;
  };
  return {
    all: <Row>(sql: string, ...values: SqlValue[]) => prepared(sql).all(...values) as Row[],
    first: <Row>(sql: string, ...values: SqlValue[]) => prepared(sql).all(...values)[0] as Row | undefined,
    run: (sql, ...values) => prepared(sql).run(...values).changes,
    atomically(work) {
      if (connection.inTransaction) return work();
      connection.exec('BEGIN IMMEDIATE');
      try {
        const result = work();
        connection.exec('COMMIT');
        return result;
      } catch (error) {
        connection.exec('ROLLBACK');
        throw error;
      }
    },
    close() {
      connection.close();
    },
  };
}

function connect(file: string, migrations: readonly Migration[]): Database.Database {
  const connection = new Database(file);
  connection.exec(`PRAGMA busy_timeout = ${LOCK_PATIENCE_MS}`);
  connection.exec('PRAGMA journal_mode = WAL');
  connection.exec('PRAGMA foreign_keys = ON');
  connection.exec('BEGIN IMMEDIATE');
  connection.exec('CREATE TABLE IF NOT EXISTS migrations (name TEXT PRIMARY KEY)');
  const applied = new Set(connection.prepare('SELECT name FROM migrations').pluck().all());
  for (const { name, sql } of migrations) {
    if (applied.has(name)) continue;
    connection.exec(sql);
    connection.prepare('INSERT INTO migrations VALUES (?)').run(name);
  }
  connection.exec('COMMIT');
  return connection;
}

const isDamaged = (error: unknown) => /not a database|malformed/.test(String(error));
