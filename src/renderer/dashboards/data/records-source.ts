import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import type { RecordsOrder } from '../view-services.ts';

export interface TableColumn {
  /** Unique within the table. */
  readonly id: string;
  readonly title: string;
  readonly semantic: Semantic;
  /** For cells that aren't written as their kind usually is. */
  readonly write?: (cell: Exclude<Cell, null>) => string;
}

export interface TableRow {
  /** Stays with the row, however the table is sorted. */
  readonly key: number;
  /** One for each column. */
  readonly cells: readonly Cell[];
}

export interface Arrangement {
  readonly sort: RecordsOrder | null;
}

export interface PageQuery extends Arrangement {
  readonly offset: number;
  readonly limit: number;
}

export interface RecordsPage {
  readonly rows: readonly TableRow[];
  /** Of the whole source. */
  readonly total: number;
}

/** Where a table gets its rows, a page at a time. */
export interface RecordsSource {
  readonly columns: readonly TableColumn[];
  page(query: PageQuery): Promise<RecordsPage>;
  /** The place of a row in this arrangement; null when it isn't known. */
  position(key: number, arrangement: Arrangement): Promise<number | null>;
}

export const PAGE_SIZE = 50;

/** Where a page can't be had for a reason that is known. */
export class PageRefusal extends Error {
  readonly reason: string;
  constructor(reason: string) {
    super(`Records page failed: ${reason}`);
    this.reason = reason;
  }
}
