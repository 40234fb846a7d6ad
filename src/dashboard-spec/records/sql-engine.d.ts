// The package's own types bring Node's into every program that reads them.
declare module '@duckdb/duckdb-wasm/dist/duckdb-node-blocking' {
  interface Rows {
    /**
     * A row is iterated as pairs of name and cell, so Object.fromEntries can make a record of it.
     */
    toArray(): readonly Iterable<readonly [name: string, cell: unknown]>[];
  }
  interface Engine {
    instantiate(): Promise<unknown>;
    /**
     * query takes its values in the order of the ? marks; close frees the prepared statement.
     */
    connect(): { prepare(sql: string): { query(...params: readonly unknown[]): Rows; close(): void } };
  }
  interface Bundle {
    readonly mainModule: string;
    readonly mainWorker: null;
  }
  export const NODE_RUNTIME: object;
  export class VoidLogger {}
  export function createDuckDB(
    bundles: { readonly mvp: Bundle; readonly eh: Bundle },
    logger: VoidLogger,
    runtime: object,
  ): Promise<Engine>;
}
