import { AsyncDuckDB, VoidLogger } from '@duckdb/duckdb-wasm';
import { loadParquetTable, type ParquetTable } from './parquet-table.ts';
import { type EnginePort, engineQueryPort } from './query-port.ts';

/** Where the engine asks for its module. The worker answers from memory: no such address exists. */
const ENGINE_WASM_ADDRESS = 'https://orvanta.invalid/engine.wasm';

/** Runs in the worker before the engine's own code, and leaves that no way to load anything. */
const WORKER_SHIM = `{
  let wasm;
  const refuse = (what) => { throw new Error('The offline dashboard engine may not load ' + what); };
  addEventListener('message', (event) => {
    if (!event.data?.orvantaWasm) return;
    wasm = event.data.orvantaWasm;
    event.stopImmediatePropagation();
  });
  self.fetch = async (asked) => {
    const address = String(asked?.url ?? asked);
    if (wasm && address === ${JSON.stringify(ENGINE_WASM_ADDRESS)}) {
      return new Response(wasm, { headers: { 'content-type': 'application/wasm' } });
    }
    throw new TypeError('The offline dashboard engine may not fetch ' + address);
  };
  self.XMLHttpRequest = function () { refuse('over XMLHttpRequest'); };
  self.importScripts = () => refuse('scripts');
  self.WebSocket = function () { refuse('over WebSocket'); };
}
`;

/** In force before any data is there. The last one makes the others final. */
const ENGINE_LOCKDOWN = [
  'SET autoinstall_known_extensions = false',
  'SET autoload_known_extensions = false',
  'SET enable_external_access = false',
  'SET lock_configuration = true',
];

export interface EngineFiles {
  /** Its script. */
  readonly worker: BlobPart;
  /** Goes over to the worker: it is gone from here afterwards. */
  readonly wasm: ArrayBuffer;
}

/** An SQL engine with these tables, which can reach neither files nor a network. */
export async function startEngine({ worker, wasm }: EngineFiles, tables: readonly ParquetTable[]): Promise<EnginePort> {
  const script = URL.createObjectURL(new Blob([WORKER_SHIM, worker], { type: 'text/javascript' }));
  const running = new Worker(script);
  running.postMessage({ orvantaWasm: wasm }, [wasm]);
  const broken = new Promise<never>((_, reject) => {
    running.addEventListener('error', (event) => {
      event.preventDefault();
      // The engine's client would only write it to the console.
      event.stopImmediatePropagation();
      reject(new Error(`The engine has broken: ${event.message}`));
    });
  });
  /** A worker that has broken answers nobody. */
  const unlessBroken = <Answer>(answer: Promise<Answer>) => Promise.race([answer, broken]);
  const port = await unlessBroken(openTables(new AsyncDuckDB(new VoidLogger(), running), tables));
  return { query: (...asked) => unlessBroken(port.query(...asked)) };
}

async function openTables(engine: AsyncDuckDB, tables: readonly ParquetTable[]): Promise<EnginePort> {
  await engine.instantiate(ENGINE_WASM_ADDRESS, null);
  const connection = await engine.connect();
  for (const statement of ENGINE_LOCKDOWN) await connection.query(statement);
  for (const table of tables) await loadParquetTable(connection, table);
  return engineQueryPort(connection);
}
