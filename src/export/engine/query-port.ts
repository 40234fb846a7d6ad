/*
 * Turns a database connection into a port that answers SQL with rows of plain cells. A call
 * prepares a statement, runs it with its parameters, picks a reader for each column by the type in
 * the result, and closes the statement. Numbers, texts and nulls are what leaves it, whatever
 * Arrow holds.
 */
import type { AsyncDuckDBConnection } from '@duckdb/duckdb-wasm';
import { DataType } from 'apache-arrow';
import type { QueryPort } from '../../dashboard-spec/records/records-sql.ts';
import type { Cell } from '../../dashboard-spec/slices/slice-results.ts';
import { utcDateText, utcTimestampText } from './utc-texts.ts';

export interface EnginePort extends QueryPort<AbortSignal> {
  query(sql: string, params: readonly unknown[], signal?: AbortSignal): Promise<Cell[][]>;
}

/** The engine can't stop a statement that runs: whoever withdraws one only gets no answer. */
export function engineQueryPort(connection: Pick<AsyncDuckDBConnection, 'prepare'>): EnginePort {
  return {
    async query(sql, params, signal) {
      signal?.throwIfAborted();
      const statement = await connection.prepare(sql);
      try {
        const result = await statement.query(...params);
        // The signal may have been aborted while the statement ran: the answer is then dropped,
        // and the statement is still closed below.
        signal?.throwIfAborted();
        const columns = result.schema.fields.map(({ type }, place) => {
          const cells = result.getChildAt(place);
          return (row: number) => plainCell(cells?.get(row), type);
        });
        return Array.from({ length: result.numRows }, (_, row) => columns.map((cellAt) => cellAt(row)));
      } finally {
        await statement.close();
      }
    },
  };
}

function plainCell(cell: unknown, type: DataType): Cell {
  if (cell === null || cell === undefined) return null;
  if (DataType.isDecimal(type)) return decimalNumber(cell as Uint32Array, type.scale);
  // Both come as milliseconds, whatever their unit is.
  if (DataType.isDate(type)) return utcDateText(Number(cell));
  if (DataType.isTimestamp(type)) return utcTimestampText(Number(cell));
  // The answer of count(*) comes this way.
  if (typeof cell === 'bigint') return Number(cell);
  return typeof cell === 'number' ? cell : String(cell);
}

/** Of 32-bit words, the lowest first. */
function decimalNumber(words: Uint32Array, scale: number): number {
  const unsigned = words.reduceRight((high, word) => (high << 32n) | BigInt(word), 0n);
  // Example: -12.50 with scale 2 is kept as -1250 in two's complement. Read as signed it is -1250
  // again, and divided by 100 it gives -12.5.
  return Number(BigInt.asIntN(32 * words.length, unsigned)) / 10 ** scale;
}
